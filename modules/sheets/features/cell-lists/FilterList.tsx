// Sorting, conditions and values of one column of a filter.

import { ArrowDownAZ, ArrowUpAZ } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { FilterColumnState } from '../../../../main/xlsx/contract'
import { useStrings } from '../../../../page/strings'
import { Button, Checkbox, Dropdown, Loading, TextField } from '../../../../page/ui'
import { isDateFormat } from '../../book/styles'
import { sortArea } from '../../editing/sort'
import type { Place } from '../../model/steps'
import { SHEETS_STRINGS, type SheetsKey } from '../../strings'
import type { Desk } from '../../desk/desk'
import { filterAt, filteredColumns } from '../../book/filters-now'
import { byMonths } from '../filters/by-months'
import { filterColumn, isUnderstood, matcherOf, valuesOfColumn, type Comparison } from '../filters/filtering'
import { comparedText, comparedValue } from '../operands'
import { orClose } from '../or-close'
import { SearchedList, valuesWith } from './SearchedList'

/**
 * Lets the user sort by a filtered column, narrow it by conditions or tick the values that stay
 * visible. The stored state of the column is turned into condition rows and ticks when the list
 * opens, and stateOf turns these back into a state on apply. Conditions and ticks exclude each
 * other: as soon as the first row has a condition the values are no longer shown, and the ticks no
 * longer count. Changes to the sheet go through the desk's turns, and the list closes after them.
 */
type Condition = 'none' | 'contains' | 'notContains' | 'begins' | 'ends' | NonNullable<Comparison['operator']>

/**
 * A full Record, so a new condition without a text does not compile. The order here is the order
 * in the dropdown.
 */
const CONDITIONS: Record<Condition, SheetsKey> = {
  none: 'conditionNone',
  equal: 'conditionEqual',
  notEqual: 'conditionNotEqual',
  contains: 'conditionContains',
  notContains: 'conditionNotContains',
  begins: 'conditionBegins',
  ends: 'conditionEnds',
  greaterThan: 'conditionGreater',
  greaterThanOrEqual: 'conditionGreaterEqual',
  lessThan: 'conditionLess',
  lessThanOrEqual: 'conditionLessEqual',
}

interface ConditionRow {
  condition: Condition
  text: string
}

const SORTED = {
  texts: ['sortUp', 'sortDown'],
  numbers: ['smallestFirst', 'largestFirst'],
  dates: ['oldestFirst', 'newestFirst'],
} as const
/** More are shown by their months. */
const MOST_DAYS = 31
const NO_CONDITION: ConditionRow = { condition: 'none', text: '' }

export function FilterList({ desk, place, onClose }: { desk: Desk; place: Place; onClose: () => void }) {
  const t = useStrings(SHEETS_STRINGS)
  const { editor, turns } = desk
  const filter = filterAt(editor.book, editor.sheet, place)
  const range = filter?.range
  // Counted from the left edge of the filter: in a range that starts at column 2, column 4 has the
  // colId 2.
  const colId = place.column - (range?.startColumn ?? 0)
  const old = filter && filteredColumns(filter).find(column => column.colId === colId)
  /** The first cell tells for all whether they are dates, numbers or texts. */
  const first = editor.book.cell(editor.sheet, { row: place.row + 1, column: place.column })
  const format = first.style.numberFormat
  // Anything but a number in the first cell, an empty one too, gets the labels for texts.
  const [sortUp, sortDown] = typeof first.value !== 'number' ? SORTED.texts : isDateFormat(format) ? SORTED.dates : SORTED.numbers
  const [values, setValues] = useState<readonly string[]>()
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set())
  const [search, setSearch] = useState('')
  const [rows, setRows] = useState<readonly ConditionRow[]>(() => conditionsOf(old, text => comparedText(text, desk.rules(), format)))
  const [isAnd, setAnd] = useState(old?.customs?.and ?? true)
  /** As they were when the list had come. */
  const [opened, setOpened] = useState({ rows, isAnd, ticked })

  useEffect(() => {
    if (!filter) return
    // The ticks follow the stored state only if it has no custom conditions and can be matched
    // against the values; otherwise each value starts ticked. The same Set goes into ticked and
    // opened, because apply tells by identity whether the user has changed anything.
    const showValues = valuesOfColumn(editor, filter, colId).then(found => {
      setValues([...found.keys()])
      const isShown = old && !old.customs && (filter.conditions || isUnderstood(old, found.keys())) ? matcherOf(old) : () => true
      const shown = new Set(Array.from(found).flatMap(([text, value]) => (isShown(value, text) ? text : [])))
      setTicked(shown)
      setOpened(before => ({ ...before, ticked: shown }))
    })
    void orClose(showValues, onClose)
    // The list is made once: nothing changes beneath it while it is open.
    // oxlint-disable-next-line exhaustive-deps
  }, [])

  // This stands below the hooks because React needs them to run in the same order at each render.
  if (!filter || !range) return null
  const found = valuesWith(values ?? [], search)
  const isTicked = (some: readonly string[]): boolean => some.every(value => ticked.has(value))
  const areAllTicked = isTicked(found)
  /** The months of a long list of days, until one of them is looked for. */
  const months =
    isDateFormat(format) && search === '' && found.length > MOST_DAYS ? byMonths(found, desk.rules(), editor.format) : undefined
  // Copies the set instead of changing it: React would not render again for the same object, and
  // apply would take the ticks for untouched.
  const tick = (changed: readonly string[], isOn: boolean): void => {
    const next = new Set(ticked)
    for (const value of changed)
      if (isOn) next.add(value)
      else next.delete(value)
    setTicked(next)
  }
  // Stops a filter that would leave no row. It also holds when the search finds nothing, since
  // every is true of an empty list. With a condition set, the ticks do not matter.
  const hidesAll = rows[0]!.condition === 'none' && found.every(value => !ticked.has(value))
  /** "3/4" may be a clause among texts, and is a day among dates. */
  const withCompared = (row: ConditionRow): ConditionRow & { compared: string } => {
    const isSaid = typeof first.value === 'string' && /^(?:equal|notEqual)$/.test(row.condition)
    return { ...row, compared: isSaid ? row.text : comparedValue(row.text, desk.rules()) }
  }
  const apply = (): void => {
    if (!values || hidesAll) return
    // What the file says of the column may be more than the list can show.
    const isUntouched = search === '' && rows === opened.rows && isAnd === opened.isAnd && ticked === opened.ticked
    // Compared by identity, so ticking a value off and on again counts as a change. A state that
    // is not stored is written even when untouched.
    if (old?.isStored && isUntouched) return onClose()
    // A search narrows the result to what it finds: with ten values ticked and three of them
    // found, only those three stay, and ticks outside the search are dropped.
    const wanted = search ? found.filter(value => ticked.has(value)) : [...ticked]
    turns.take(() => filterColumn(editor, filter, colId, stateOf(colId, rows.map(withCompared), isAnd, wanted, values)))
    onClose()
  }
  const sort = (isDescending: boolean): void => {
    // The header row keeps its place: a filter that starts at row 0 is sorted from row 1.
    turns.take(() => sortArea(editor, { ...range, startRow: range.startRow + 1 }, [{ column: place.column, isDescending }]))
    onClose()
  }
  return (
    <form
      className="filter-list"
      onSubmit={event => {
        event.preventDefault()
        apply()
      }}
    >
      <div className="filter-list-row">
        <Button type="button" size="small" onClick={() => sort(false)}>
          <ArrowDownAZ aria-hidden /> {t(sortUp)}
        </Button>
        <Button type="button" size="small" onClick={() => sort(true)}>
          <ArrowUpAZ aria-hidden /> {t(sortDown)}
        </Button>
      </div>
      <ConditionRows rows={rows} isAnd={isAnd} onRows={setRows} onAnd={setAnd} />
      {rows[0]!.condition === 'none' &&
        (values ? (
          <SearchedList
            label={t('value')}
            values={months ? [...months.keys()] : values}
            search={search}
            onSearch={setSearch}
            onPick={apply}
            ticked={months ? new Set([...months].flatMap(([month, days]) => (isTicked(days) ? month : []))) : ticked}
            onTick={value => {
              // In a long list of days the value is a month, which stands for all its days. One
              // click ticks them all, or clears them if all were ticked already.
              const days = months?.get(value) ?? [value]
              tick(days, !isTicked(days))
            }}
          >
            <label className="filter-list-all">
              <Checkbox checked={areAllTicked} onChange={() => tick(found, !areAllTicked)} /> {t('allValues')}
            </label>
          </SearchedList>
        ) : (
          <Loading />
        ))}
      <div className="filter-list-row filter-list-end">
        <Button
          type="button"
          size="small"
          onClick={() => {
            // The same undefined that stateOf gives when nothing is left out.
            turns.take(() => filterColumn(editor, filter, colId, undefined))
            onClose()
          }}
        >
          {t('showAllRows')}
        </Button>
        <Button type="submit" size="small" look="primary" disabled={!values || hidesAll}>
          {t('apply')}
        </Button>
      </div>
    </form>
  )
}

interface ConditionRowsProps {
  rows: readonly ConditionRow[]
  isAnd: boolean
  onRows: (rows: readonly ConditionRow[]) => void
  onAnd: (isAnd: boolean) => void
}

/**
 * Shows the conditions and hands each change up, keeping no state of its own. The choice between
 * "and" and "or" stands before the second row, and a second row is offered once the first has a
 * condition.
 */
function ConditionRows({ rows, isAnd, onRows, onAnd }: ConditionRowsProps) {
  const t = useStrings(SHEETS_STRINGS)
  const setRow = (index: number, change: Partial<ConditionRow>): void =>
    onRows(rows.map((row, at) => (at === index ? { ...row, ...change } : row)))
  return (
    <>
      {rows.map(({ condition, text }, index) => (
        <div key={index} className="filter-list-row">
          {index === 1 && (
            <Dropdown
              ariaLabel={t('joinedBy')}
              value={isAnd ? 'and' : 'or'}
              options={[
                { value: 'and', label: t('and') },
                { value: 'or', label: t('or') },
              ]}
              onPick={join => onAnd(join === 'and')}
            />
          )}
          <Dropdown
            ariaLabel={t('condition')}
            value={condition}
            options={Object.entries(CONDITIONS).map(([value, key]) => ({ value, label: t(key) }))}
            onPick={picked => setRow(index, { condition: picked as Condition })}
          />
          {condition !== 'none' && (
            // A new condition waits for its value.
            <TextField
              key={condition}
              autoFocus
              aria-label={t('value')}
              value={text}
              onChange={event => setRow(index, { text: event.target.value })}
            />
          )}
        </div>
      ))}
      {rows.length === 1 && rows[0]!.condition !== 'none' && (
        <Button type="button" size="small" look="quiet" onClick={() => onRows([...rows, NO_CONDITION])}>
          {t('addCondition')}
        </Button>
      )}
    </>
  )
}

/**
 * The way back from stateOf: "*ab*" becomes "contains ab", or "does not contain" with notEqual,
 * "ab*" becomes "begins with ab", and "*ab" becomes "ends with ab". A comparison without an
 * operator counts as equal. There is at least one row in the result, which the uses of rows[0]
 * rely on.
 */
function conditionsOf(state: FilterColumnState | undefined, shown: (value: string) => string): ConditionRow[] {
  const rows = (state?.customs?.filters ?? []).map(({ val, operator = 'equal' }): ConditionRow => {
    const [text, isEqual] = [shown(String(val)), operator === 'equal']
    const inner = text.replaceAll(/^\*|\*$/g, '')
    // Tested before the two below, since "*ab*" also begins and ends with a star.
    if (/^\*.*\*$/s.test(text)) return { condition: isEqual ? 'contains' : 'notContains', text: inner }
    if (isEqual && text.endsWith('*')) return { condition: 'begins', text: inner }
    if (isEqual && text.startsWith('*')) return { condition: 'ends', text: inner }
    return { condition: operator, text }
  })
  return rows.length > 0 ? rows : [NO_CONDITION]
}

/** Undefined when nothing is left out. */
function stateOf(
  colId: number,
  rows: readonly (ConditionRow & { compared: string })[],
  isAnd: boolean,
  ticked: readonly string[],
  values: readonly string[],
): FilterColumnState | undefined {
  // A row without a condition adds no comparison. The four text conditions are written as patterns
  // around the text as typed; the others compare with the converted value.
  const filters = rows.flatMap(({ condition, text, compared }): Comparison[] => {
    if (condition === 'none') return []
    const patterns: Partial<Record<Condition, Comparison>> = {
      contains: { val: `*${text}*` },
      notContains: { val: `*${text}*`, operator: 'notEqual' },
      begins: { val: `${text}*` },
      ends: { val: `*${text}` },
    }
    return [patterns[condition] ?? { val: compared, operator: condition as NonNullable<Comparison['operator']> }]
  })
  // Conditions win over ticks: with one comparison the ticked values are not stored.
  if (filters.length > 0) return { colId, customs: { and: isAnd, filters } }
  // The ticks come from the list's own values, so equal counts mean that all are ticked.
  if (ticked.length === values.length) return undefined
  // The empty text stands for empty cells and is kept apart: ticking "" and "a" gives the values
  // ["a"] with blank true.
  return { colId, values: ticked.filter(value => value !== ''), blank: ticked.includes('') }
}
