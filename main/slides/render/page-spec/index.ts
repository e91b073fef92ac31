export { buildPagePptx } from './build-page'
export { parsePageSpec, type PageSpec } from './page-spec'
