export { TableAddError } from './errors'
export { applyTableAdditions, refuseTableNames } from './table-additions'
export { tablePaths } from './table-paths'
