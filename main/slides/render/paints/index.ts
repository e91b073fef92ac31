export { resolveEffects } from './effects'
export { resolveFill, resolveGradient, type MediaResolver } from './fills'
export { resolveArrowEnd, resolveStroke } from './strokes'
