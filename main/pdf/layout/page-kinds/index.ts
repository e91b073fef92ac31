export { classifyPages } from './classify-pages'
export { pageCharCount } from './page-measures'
export type { DocMetadata } from './page-sizes'
