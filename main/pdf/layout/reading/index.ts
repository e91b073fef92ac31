export { stripTrailingStyleWords } from './font-names'
export { extractPage, readPageText, type ExtractOptions } from './extract-page'
export { readDocMetadata } from './metadata'
export { renderPageByIndex } from './renders'
