export { Definitions } from './definitions'
export { adjustmentFilter, fillPaint, linearPaint, patternDots, type Size } from './fills'
export { element, fontList, moved, pointList, short, type Attributes } from './markup'
