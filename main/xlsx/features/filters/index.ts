export { applyFilterNames } from './filter-names'
export { applyFilterState } from './filter-state'
export { applyTableFilter } from './table-filter'
