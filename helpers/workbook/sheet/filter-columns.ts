// What the filter of a sheet or a table shows, column by column.

import { DAYS_TO_1904, serialOfTime } from '../../../common'
import { LAST_COLUMN, LONGEST_FILTER_VALUE, MOST_FILTER_VALUES, type FilterColumnState } from '../../../main/xlsx/contract'
import { child, children, flagAttribute, indexOf, type Element } from '../package'

type Comparison = NonNullable<FilterColumnState['customs']>['filters'][number]

const OPERATORS = ['notEqual', 'greaterThan', 'greaterThanOrEqual', 'lessThan', 'lessThanOrEqual'] as const

/** Of columns that are filtered in ways which no edit knows, as by colours and ranks, only that they are filtered. */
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
  const values = children(chosen, 'filter').map(({ attributes }) => (attributes['val'] ?? '').slice(0, LONGEST_FILTER_VALUE))
  const dates = children(chosen, 'dateGroupItem')
  if (dates.length > 0) {
    const period = values.length === 0 && !flagAttribute(chosen, 'blank') ? periodOf(dates, date1904) : undefined
    return period ? { customs: { and: true, filters: period } } : {}
  }
  if (chosen && values.length <= MOST_FILTER_VALUES) return { values, blank: flagAttribute(chosen, 'blank') }
  const conditions = child(column, 'customFilters')
  const filters = children(conditions, 'customFilter').map(({ attributes: { val = '', operator } }): Comparison => {
    const known = OPERATORS.find(one => one === operator)
    return { val, ...(known && { operator: known }) }
  })
  const isKnown = ({ val }: Comparison): boolean => String(val).trim() !== '' && String(val).length <= LONGEST_FILTER_VALUE
  const areKnown = filters.length > 0 && filters.length <= 2 && filters.every(isKnown)
  return areKnown ? { customs: { and: flagAttribute(conditions, 'and'), filters } } : {}
}

/** Years, months and days without a gap between them, as an edit tells them. */
function periodOf(dates: readonly Element[], date1904: boolean): Comparison[] | undefined {
  const spans = dates
    .flatMap(({ attributes: { year, month = '1', day = '1', dateTimeGrouping = '' } }) => {
      const [y, m, d] = [Number(year), Number(month), Number(day)]
      const next = { year: [y + 1, 1, 1], month: [y, m + 1, 1], day: [y, m, d + 1] }[dateTimeGrouping]
      return next ? [{ from: Date.UTC(y, m - 1, d), to: Date.UTC(next[0]!, next[1]! - 1, next[2]) }] : []
    })
    .toSorted((a, b) => a.from - b.from)
  // Of a day that is none, both ends are NaN.
  const isWhole = spans.length === dates.length && spans.every(({ from, to }, at) => from < to && (at === 0 || from === spans[at - 1]!.to))
  if (!isWhole) return undefined
  const serial = (time: number): number => serialOfTime(time) - (date1904 ? DAYS_TO_1904 : 0)
  return [
    { val: serial(spans[0]!.from), operator: 'greaterThanOrEqual' },
    { val: serial(spans.at(-1)!.to), operator: 'lessThan' },
  ]
}
