export { withBlanks } from './blanks'
export { withDrawnMarks } from './drawn-marks'
