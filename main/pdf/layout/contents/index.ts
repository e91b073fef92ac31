export { detectTocBlocks, hasDotLeaderRun } from './leaders'
export { detectTocRows } from './toc-rows'
