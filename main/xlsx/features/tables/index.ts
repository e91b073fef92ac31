export { applyTableAdditions, refuseTableNames } from './table-additions'
export { pathOfTable } from './table-paths'
export { applyTableRange } from './table-range'
