export { emuToPx, makeViewport } from './placing'
export { layoutText, type TextLayoutInput } from './text'
export { buildRenderSlide, type RenderSlideOptions } from './tree/render-slide'
export { displayMime, sniffImageMime, type MediaResolver } from './paints'
