export { resolveEffects } from './effects'
export { resolveFill, type MediaResolver } from './fills'
export { resolveArrowEnd, resolveStroke } from './strokes'
