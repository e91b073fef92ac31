export { detectListBlocks } from './detect-lists'
export { joinLists } from './join-lists'
export { readLabels, type Label } from './labels'
