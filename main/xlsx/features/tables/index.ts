export { applyTableAdditions, refuseTableNames } from './table-additions'
export { tablePaths } from './table-paths'
