export { applyTableAdditions, refuseTableNames } from './table-additions'
export { pathOfTable, tablePaths } from './table-paths'
export { applyTableRange } from './table-range'
