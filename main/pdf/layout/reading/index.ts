export { stripTrailingStyleWords } from './font-names'
export { extractPage, readEdgeText, type ExtractOptions } from './extract-page'
export { readDocMetadata } from './metadata'
export { renderPageByIndex } from './renders'
