// What the filter of a sheet or a table shows, column by column.

import type { FilterColumnState } from '../../../main/xlsx/contract'
import { child, children, flagAttribute, indexOf, type Element } from '../package'

type Comparison = NonNullable<FilterColumnState['customs']>['filters'][number]

const OPERATORS = ['notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual'] as const
const LAST_COLUMN_ID = 16_383
const LONGEST_VALUE = 255
const MOST_VALUES = 10_000
/** Chosen amounts are written as the language of whoever chose them shows them, which nobody can tell afterwards. */
const AMOUNT = /^\D*\d+(?:[.,\s]\d+)+\D*$/

/** Without columns that are filtered in ways which no edit knows: by colours, periods and ranks. */
export function readFilterColumns(filter: Element | undefined): FilterColumnState[] {
  return children(filter, 'filterColumn').flatMap((column): FilterColumnState[] => {
    const colId = indexOf(column.attributes['colId'], LAST_COLUMN_ID)
    if (colId === undefined) return []
    const chosen = child(column, 'filters')
    const values = children(chosen, 'filter').map(({ attributes }) => (attributes['val'] ?? '').slice(0, LONGEST_VALUE))
    if (chosen && !child(chosen, 'dateGroupItem') && !values.some(value => AMOUNT.test(value)) && values.length <= MOST_VALUES) {
      return [{ colId, values, blank: flagAttribute(chosen, 'blank') }]
    }
    const conditions = child(column, 'customFilters')
    const filters = children(conditions, 'customFilter').map(({ attributes: { val = '', operator } }): Comparison => {
      const known = OPERATORS.find(one => one === operator)
      return { val, ...(known && { operator: known }) }
    })
    const areKnown = filters.length > 0 && filters.length <= 2 && filters.every(({ val }) => String(val).trim() !== '')
    return areKnown ? [{ colId, customs: { and: flagAttribute(conditions, 'and'), filters } }] : []
  })
}
