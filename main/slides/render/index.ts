export { emuToPx, makeViewport } from './placing'
export { layoutText, type TextLayoutInput } from './text'
export { layoutShapeText } from './tree/shapes'
export { buildRenderSlide, type RenderSlideOptions } from './tree/render-slide'
export { displayMime, sniffImageMime, type MediaResolver } from './paints'
export {
  buildPagePptx,
  growTextBoxesToContent,
  parsePageSpec,
  type PageBuildDeps,
  type PageBuildResult,
  type PageSpec,
  type PageSpecResult,
} from './page-spec'
