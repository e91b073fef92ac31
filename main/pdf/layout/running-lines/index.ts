export { EDGE_TEXT_DEPTH_PT, bandLinesOf, type BandLine } from './band-lines'
export { entriesOf, findRunningLines, removeRunningLines, type RunningLine } from './running-lines'
export { removeFromScan } from './scanned-pages'
