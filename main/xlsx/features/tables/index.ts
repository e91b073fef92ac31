export { applyTableAdditions, refuseTableNames } from './table-additions'
export { planTableHeaders } from './renamed-headers'
export { pathOfTable } from './table-paths'
export { applyTableRange } from './table-range'
