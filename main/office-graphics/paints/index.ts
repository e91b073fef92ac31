export {
  resolveFill,
  resolveGradient,
  type GradientRenderFill,
  type ImageAdjustments,
  type ImageRenderFill,
  type MediaResolver,
  type PatternRenderFill,
  type RenderFill,
  type RenderGradient,
  type RenderSides,
} from './drawn-fills'
export { DASHES, readDash } from './dashes'
export { readFill, readGradient, sidesOf } from './read-fill'
export type {
  ArrowEnd,
  ArrowSize,
  Fill,
  GradientFill,
  GradientStop,
  ImageFill,
  PictureAdjustments,
  Sides,
  SolidFill,
  Stroke,
} from './paints'
