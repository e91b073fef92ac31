export { detectListBlocks, type ListCounter } from './detect-lists'
export { joinNumberings } from './join-numberings'
