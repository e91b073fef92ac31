export { applyFilterNames } from './filter-names'
export { FilterEditError, applyFilterState } from './filter-state'
export { applyTableFilter } from './table-filter'
