export { normalizeShapes } from './normalize-shapes'
export { AXIS_TOL, isNear, rectOfSubpath } from './rectangles'
