export { bandLinesOf, type BandLine } from './band-lines'
export { entriesOf, findRunningLines, removeRunningLines, type RunningLine } from './running-lines'
