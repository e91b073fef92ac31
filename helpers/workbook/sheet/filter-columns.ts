// What the filter of a sheet or a table shows, column by column.

import { DAYS_TO_1904, serialOfTime } from '../../../common'
import { LAST_COLUMN, LONGEST_FILTER_VALUE, MOST_FILTER_VALUES, type FilterColumnState } from '../../../main/xlsx/contract'
import { child, children, flagAttribute, indexOf, numberAttribute, type Element } from '../package'

type Comparison = NonNullable<FilterColumnState['customs']>['filters'][number]

const OPERATORS = ['notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual'] as const

/** Columns that are filtered by what their values do not tell, as by colours, say only that they are filtered. */
export function readFilterColumns(filter: Element | undefined, date1904: boolean): FilterColumnState[] {
  return children(filter, 'filterColumn').flatMap((column): FilterColumnState[] => {
    const colId = indexOf(column.attributes['colId'], LAST_COLUMN)
    // Without criteria, it only tells of the column's button.
    if (colId === undefined || column.children.length === 0) return []
    return [{ colId, ...criteriaOf(column, date1904), isStored: true }]
  })
}

function criteriaOf(column: Element, date1904: boolean): Omit<FilterColumnState, 'colId'> {
  const chosen = child(column, 'filters')
  if (chosen) return chosenIn(chosen, date1904)
  const conditions = child(column, 'customFilters')
  const color = child(column, 'colorFilter')
  if (color) return { color: flagAttribute(color, 'cellColor', true) ? 'fillColor' : 'fontColor' }
  if (!conditions) return boundsOf(column)
  const and = flagAttribute(conditions, 'and')
  const filters = children(conditions, 'customFilter').map(({ attributes: { val = '', operator } }): Comparison => {
    const known = OPERATORS.find(one => one === operator)
    return { val, ...(known && { operator: known }) }
  })
  if (filters.length === 0 || filters.length > 2 || filters.some(({ val }) => String(val).length > LONGEST_FILTER_VALUE)) return {}
  const empty = filters.filter(({ val }) => String(val).trim() === '')
  if (empty.length === 0) return { customs: { and, filters } }
  // "Not a space" stands for all cells that hold something.
  const refusesEmpty = empty.every(({ operator }) => operator === 'notEqual') && (and || filters.length === 1)
  return refusesEmpty ? { blank: false, customs: { and, filters } } : {}
}

function chosenIn(chosen: Element, date1904: boolean): Omit<FilterColumnState, 'colId'> {
  const values = children(chosen, 'filter').map(({ attributes }) => (attributes['val'] ?? '').slice(0, LONGEST_FILTER_VALUE))
  const blank = flagAttribute(chosen, 'blank')
  const dates = children(chosen, 'dateGroupItem')
  if (values.length > MOST_FILTER_VALUES || dates.length > MOST_FILTER_VALUES) return {}
  if (dates.length === 0) return { values, blank }
  const periods = periodsOf(dates, date1904)
  const [only] = periods ?? []
  if (!periods || !only) return {}
  if (periods.length > 1 || values.length > 0 || blank) return { values, blank, periods }
  return { customs: { and: true, filters: between(only.from, only.to) } }
}

/** Ranks, averages and the days around today: beside them stands which values they came to when the rows were hidden. */
function boundsOf(column: Element): Omit<FilterColumnState, 'colId'> {
  const rank = child(column, 'top10')
  const bound = numberAttribute(rank, 'filterVal')
  const told = (filters: Comparison[]): Omit<FilterColumnState, 'colId'> => ({ customs: { and: true, filters } })
  if (bound !== undefined)
    return told([{ val: bound, operator: flagAttribute(rank, 'top', true) ? 'greaterThanOrEqual' : 'lessThanOrEqual' }])
  const dynamic = child(column, 'dynamicFilter')
  const [val, maxVal] = [numberAttribute(dynamic, 'val'), numberAttribute(dynamic, 'maxVal')]
  if (val === undefined) return {}
  if (dynamic?.attributes['type'] === 'aboveAverage') return told([{ val, operator: 'greaterThan' }])
  if (dynamic?.attributes['type'] === 'belowAverage') return told([{ val, operator: 'lessThan' }])
  return maxVal === undefined ? {} : told(between(val, maxVal))
}

function between(from: number, to: number): Comparison[] {
  return [
    { val: from, operator: 'greaterThanOrEqual' },
    { val: to, operator: 'lessThan' },
  ]
}

/** Years, months and days, joined where there is no gap. Undefined when one of them is none. */
function periodsOf(dates: readonly Element[], date1904: boolean): { from: number; to: number }[] | undefined {
  const serial = (time: number): number => serialOfTime(time) - (date1904 ? DAYS_TO_1904 : 0)
  const spans = dates
    .flatMap(({ attributes: { year, month = '1', day = '1', dateTimeGrouping = '' } }) => {
      const [y, m, d] = [Number(year), Number(month), Number(day)]
      const next = { year: [y + 1, 1, 1], month: [y, m + 1, 1], day: [y, m, d + 1] }[dateTimeGrouping]
      return next ? [{ from: Date.UTC(y, m - 1, d), to: Date.UTC(next[0]!, next[1]! - 1, next[2]) }] : []
    })
    .toSorted((a, b) => a.from - b.from)
  // A day that is none has NaN at both ends.
  if (spans.length < dates.length || !spans.every(({ from, to }) => from < to)) return undefined
  const joined: { from: number; to: number }[] = []
  for (const { from, to } of spans) {
    const before = joined.at(-1)
    if (before && from <= before.to) before.to = Math.max(before.to, to)
    else joined.push({ from, to })
  }
  return joined.map(({ from, to }) => ({ from: serial(from), to: serial(to) }))
}
