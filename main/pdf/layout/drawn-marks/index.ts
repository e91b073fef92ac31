export { withBlanks, withDrawnMarks } from './drawn-marks'
