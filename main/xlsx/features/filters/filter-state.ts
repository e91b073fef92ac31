// The filter of a worksheet, and the rows that it hides.

import { element, flagAttr, indexAttr, rawAttr, setAttrs, startTagOf, startTags } from '../../../office-graphics/markup'
import type { FilterColumnState, WorkbookFilterState } from '../../contract'
import { editWorksheetChild, showRowsBut, toRef, RefusedError } from '../../package'

/** As the file format knows them. */
const CUSTOM_OPERATORS = ['equal', 'notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual']

export class FilterEditError extends RefusedError {}

export function applyFilterState(worksheetXml: string, state: Omit<WorkbookFilterState, 'sheetId'>): string {
  const { tableName, filter, visibilityRange, hiddenRows } = state
  const filtered =
    tableName === undefined
      ? editWorksheetChild(worksheetXml, 'autoFilter', old => (filter ? serializeAutoFilter(filter, old) : undefined))
      : worksheetXml
  // The first row holds the headers.
  return showRowsBut(filtered, visibilityRange.startRow + 1, visibilityRange.endRow, hiddenRows)
}

/** Columns whose buttons the `old` filter of the same cells hides go on without them. */
export function serializeAutoFilter({ range, columns }: NonNullable<WorkbookFilterState['filter']>, old = ''): string {
  const ref = toRef(range)
  const tags = rawAttr(startTagOf(old), 'ref') === ref ? startTags(old, 'filterColumn') : []
  const hidden = tags.filter(tag => flagAttr(tag, 'hiddenButton') || !flagAttr(tag, 'showButton', true))
  const buttons = new Map(hidden.map(tag => [indexAttr(tag, 'colId'), tag]))
  const left = new Set(columns.map(({ colId }) => colId))
  const all = [...columns, ...Array.from(buttons.keys()).flatMap(colId => (colId === undefined || left.has(colId) ? [] : { colId }))]
  const written = all
    .toSorted((a, b) => a.colId - b.colId)
    .map(column => {
      const [criteria, tag] = [serializeFilterColumn(column), buttons.get(column.colId)]
      if (!tag) return criteria
      const attributes = { hiddenButton: rawAttr(tag, 'hiddenButton'), showButton: rawAttr(tag, 'showButton') }
      return setAttrs(criteria || element('filterColumn', { colId: column.colId }), attributes)
    })
  return element('autoFilter', { ref }, written.join(''))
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
