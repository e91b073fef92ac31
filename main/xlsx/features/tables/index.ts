export { TableAddError } from './errors'
export { applyTableAdditions, refuseTableNames } from './table-additions'
