// The filter of a worksheet, and the rows that it hides.

import { element } from '../../../office-graphics/markup'
import type { FilterColumnState, WorkbookFilterState } from '../../contract'
import { editWorksheetChild, showRowsBut, toRef, RefusedError } from '../../package'

/** As the file format knows them. */
const CUSTOM_OPERATORS = ['equal', 'notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual']

export class FilterEditError extends RefusedError {}

export function applyFilterState(worksheetXml: string, state: Omit<WorkbookFilterState, 'sheetId'>): string {
  const { tableName, filter, visibilityRange, hiddenRows } = state
  const filtered =
    tableName === undefined
      ? editWorksheetChild(worksheetXml, 'autoFilter', () => (filter ? serializeAutoFilter(filter) : undefined))
      : worksheetXml
  // The first row holds the headers.
  return showRowsBut(filtered, visibilityRange.startRow + 1, visibilityRange.endRow, hiddenRows)
}

export function serializeAutoFilter({ range, columns }: NonNullable<WorkbookFilterState['filter']>): string {
  const written = columns.toSorted((a, b) => a.colId - b.colId).map(serializeFilterColumn)
  return element('autoFilter', { ref: toRef(range) }, written.join(''))
}

/** A column has one kind of criteria in the file, so chosen values count before conditions. Empty without either. */
function serializeFilterColumn({ colId, values, blank, customs }: FilterColumnState): string {
  if (values || blank) {
    const chosen = (values ?? []).map(val => element('filter', { val })).join('')
    return `<filterColumn colId="${colId}"><filters${blank ? ' blank="1"' : ''}>${chosen}</filters></filterColumn>`
  }
  if (!customs) return ''
  const conditions = customs.filters.map(({ operator = 'equal', val }) => {
    if (!CUSTOM_OPERATORS.includes(operator)) throw new FilterEditError(`Filter condition "${operator}" cannot be saved as XLSX yet.`)
    return element('customFilter', { operator: operator === 'equal' ? undefined : operator, val })
  })
  return element('filterColumn', { colId }, element('customFilters', { and: customs.and ? 1 : undefined }, conditions.join('')))
}
