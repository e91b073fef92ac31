export { detectListBlocks, type ListCounter } from './detect-lists'
