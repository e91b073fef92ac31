export { classifyPages } from './classify-pages'
export { allTextBlocksOf, pageCharCount } from './page-measures'
export type { DocMetadata } from './page-sizes'
