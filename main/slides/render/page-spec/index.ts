export { buildPagePptx, type FetchedImage, type PageBuildDeps, type PageBuildResult } from './build-page'
export { parsePageSpec, type PageSpec, type PageSpecResult } from './page-spec'
