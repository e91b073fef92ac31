export { buildPagePptx, growTextBoxesToContent, type FetchedImage, type PageBuildDeps, type PageBuildResult } from './build-page'
export { coverCropFractions } from './cover-crop'
export { parsePageSpec, type PageSpec, type PageSpecResult } from './page-spec'
