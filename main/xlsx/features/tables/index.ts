export { TableAddError } from './errors'
export { applyTableAdditions } from './table-additions'
