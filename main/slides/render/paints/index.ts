export { resolveEffects } from './effects'
export { resolveFill, resolveGradient, type MediaResolver } from '../../../office-graphics/paints'
export { displayMime } from './picture-types'
export { resolveArrowEnd, resolveStroke } from './strokes'
