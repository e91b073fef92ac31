export { normalizeShapes } from './normalize-shapes'
export { AXIS_TOL, rectOfSubpath } from './rectangles'
