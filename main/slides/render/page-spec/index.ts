export { buildPagePptx } from './build-page'
export { SPEC_CANVAS_W, parsePageSpec, type PageSpec } from './page-spec'
