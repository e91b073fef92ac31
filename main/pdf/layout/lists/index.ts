export { detectListBlocks } from './detect-lists'
export { joinLists } from './join-lists'
