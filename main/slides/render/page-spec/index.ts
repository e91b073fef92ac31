export { buildPagePptx } from './build-page'
export { SPEC_CANVAS_W } from './channels'
export { parsePageSpec, type PageSpec } from './page-spec'
