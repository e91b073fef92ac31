export { resolveEffects } from './effects'
export { resolveFill, resolveGradient, type MediaResolver } from './fills'
export { displayMime } from './picture-types'
export { resolveArrowEnd, resolveStroke } from './strokes'
