export {
  approxEq,
  growRect,
  holdsCenterOf,
  intersectArea,
  intersectRects,
  overlapRatio,
  rectArea,
  rectAround,
  rectCenterX,
  rectCenterY,
  rectHeight,
  rectHolds,
  rectUnion,
  rectUnionAll,
  rectWidth,
  touches,
  verticalOverlapRatio,
  type Point,
  type Rect,
} from './rect'
export { complementIntervals, intersectIntervals, mergeIntervals, type Interval } from './interval'
export { coverageRatio, median, sum, upperMedian } from './statistics'
export { romanValue } from './roman'
export { isCombiningMark, isEastAsianScript, isNoSpaceScript, isRtlScript, scriptOf, type Script } from './script'
export { IDENTITY, composeMatrix, isIdentity, mapPoint, mapRect, type Matrix } from './matrix'
export { touchingGroups } from './groups'
export { isSlantOf, normalizeAngle } from './angle'
