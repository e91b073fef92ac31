// The filter of a worksheet, and the rows that it hides.

import { element, flagAttr, indexAttr, rawAttr, readRoot, setAttrs, startTagOf } from '../../../office-graphics/markup'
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

/**
 * Columns that are still `isStored` stay as the `old` filter has them, whatever kind of criteria that is. Where it has the same cells,
 * columns whose buttons it hides go on without them, and how it is sorted stays as well.
 */
export function serializeAutoFilter({ range, columns }: NonNullable<WorkbookFilterState['filter']>, old = ''): string {
  const ref = toRef(range)
  const hasSameCells = rawAttr(startTagOf(old), 'ref') === ref
  const children = (readRoot(old)?.children ?? []).map(({ name, from, contentFrom, to }) => {
    const tag = old.slice(from, contentFrom)
    return { name, tag, xml: old.slice(from, to), colId: name === 'filterColumn' ? indexAttr(tag, 'colId') : undefined }
  })
  const stored = new Map(children.flatMap(({ colId, tag, xml }) => (colId === undefined ? [] : [[colId, { tag, xml }]])))
  const buttons = new Map(hasSameCells ? [...stored].filter(([, { tag }]) => hidesButton(tag)) : [])
  const left = new Set(columns.map(({ colId }) => colId))
  const all: FilterColumnState[] = [...columns, ...[...buttons.keys()].flatMap(colId => (left.has(colId) ? [] : { colId }))]
  const written = all
    .toSorted((a, b) => a.colId - b.colId)
    .map(column => {
      const inFile = column.isStored && stored.get(column.colId)
      if (inFile) return inFile.xml
      const [criteria, button] = [serializeFilterColumn(column), buttons.get(column.colId)]
      if (!button) return criteria
      const attributes = { hiddenButton: rawAttr(button.tag, 'hiddenButton'), showButton: rawAttr(button.tag, 'showButton') }
      return setAttrs(criteria || element('filterColumn', { colId: column.colId }), attributes)
    })
  const others = children.filter(({ name }) => hasSameCells && name !== 'filterColumn').map(({ xml }) => xml)
  return element('autoFilter', { ref }, [...written, ...others].join(''))
}

function hidesButton(tag: string): boolean {
  return flagAttr(tag, 'hiddenButton') || !flagAttr(tag, 'showButton', true)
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
