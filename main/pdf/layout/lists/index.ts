export { detectListBlocks } from './detect-lists'
export { joinNumberings } from './join-numberings'
