export { resolveEffects } from './effects'
export { resolveFill, resolveGradient, type MediaResolver } from '../../../office-graphics/paints'
export { resolveArrowEnd, resolveStroke } from './strokes'
