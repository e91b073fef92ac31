export { EDGE_TEXT_DEPTH_PT, bandLinesOf } from './band-lines'
export { entriesOf, findRunningLines, removeRunningLines, type RunningLine } from './running-lines'
