// Functions that look through long lists, calculated here (`lists.ts` tells why).

import { LAST_ROW, type CellScalar } from '../../../../main/xlsx/contract'
import type { ValueWriting } from '../../../../main/xlsx/number-format'
import { ANY_WILDCARD, matchesPattern, readPattern } from '../../../../main/xlsx/package'
import { orderOf, readCondition, type Condition } from './conditions'
import type { EngineValue } from '../engine'
import { rewriteCalls, type Call } from '../formulas/function-calls'
import { isBound, readReference } from '../formulas/given'
import { isError, type List, type ListColumn } from './lists'
import { CALLS_SHEET, type OwnCalls } from './own-calls'

/** The formula that has the calls, and what they need. */
export interface ListUser {
  sheet: string
  column: number
  /** In the order of the workbook. */
  sheets: readonly string[]
  /** Names of cells, in small letters, with what they stand for. */
  cellNames: ReadonlyMap<string, string>
  writing: ValueWriting
  calls: OwnCalls
  /** Writes a part of the formula as the engine knows it. */
  complete: (formula: string) => string
}

/** Where a list has something, counted from its first row. */
type Find = (wanted: EngineValue, list: List, column: ListColumn) => number | undefined

/** Shorter lists cost the engine less than calculating once more does. LOOKUP it gets wrong where texts and numbers are mixed. */
const FEWEST_ROWS = 100
const EXACT = /^\s*(?:0|FALSE)?\s*$/i
const NEAREST = /^\s*(?:1|TRUE)\s*$/i
const WHOLE_NUMBER = /^\s*[1-9]\d*\s*$/
const SIGN_JOINED = /^\s*"(<>|[<>]=?|=)"\s*&([^&<>=]+)$/s
const CALCULATED = new RegExp(`^\\s*'${CALLS_SHEET}'!`)
const TOTALS = 'COUNTIF SUMIF AVERAGEIF COUNTIFS SUMIFS AVERAGEIFS MAXIFS MINIFS'

const WRITINGS: Record<string, (call: Call, user: ListUser) => string | undefined> = {
  MATCH: (call, user) => placeOf(call, user, findLike(call.given[2])),
  XMATCH: (call, user) => placeOf(call, user, findFirst(call.given.slice(2))),
  VLOOKUP: (call, user) => {
    const [wanted = '', table, number = '', kind] = call.given
    const lists = listsIn(table, user)
    return lists && cellOf(call, user, wanted, lists[0]!, findLike(kind), lists, number)
  },
  XLOOKUP: (call, user) => {
    const [wanted = '', list = '', results, otherwise = '', ...how] = call.given
    const [searched, found] = [listsIn(list, user), listsIn(results, user)]
    if (searched?.length !== 1 || found?.length !== 1 || sizeOf(searched[0]!) !== sizeOf(found[0]!)) return undefined
    const cell = cellOf(call, user, wanted, searched[0]!, findFirst(how), found, '1')
    if (cell === undefined || otherwise.trim() === '') return cell
    const place = placeOf({ ...call, name: 'XMATCH', given: [wanted, list, ...how] }, user, findFirst(how))
    return `IF(ISNA(${place}),${otherwise},${cell})`
  },
  /** Sorted, as it wants them to be. The results may be in the last column of the same table. */
  LOOKUP: (call, user) => {
    const [wanted = '', table, results] = call.given
    const [lists, found] = [listsIn(table, user), listsIn(results?.trim() ? results : table, user)]
    if (!lists || !found || lists.length > sizeOf(lists[0]!) || (results !== undefined && found.length > 1)) return undefined
    return cellOf(call, user, wanted, lists[0]!, lastNotLarger, found, String(found.length))
  },
  /** With the place that another call has found. */
  INDEX: (call, user) => {
    const [table, place = '', number = '1'] = call.given
    const lists = CALCULATED.test(place) && !call.isCorner ? listsIn(table, user) : undefined
    return lists && cellOf(call, user, place, lists[0]!, at => (typeof at === 'number' && at >= 1 ? at - 1 : undefined), lists, number)
  },
  ...Object.fromEntries(TOTALS.split(' ').map(name => [name, totalOf])),
}
const NAMES = new Set(Object.keys(WRITINGS))
const ANY_OF_THEM = /(?:MATCH|LOOKUP|IFS?)\(/i

export function withListCalls(formula: string, user: ListUser): string {
  return ANY_OF_THEM.test(formula) ? rewriteCalls(formula, NAMES, call => WRITINGS[call.name]!(call, user)) : formula
}

function placeOf(call: Call, user: ListUser, find: Find | undefined): string | undefined {
  const lists = listsIn(call.given[1], user)
  if (lists?.length !== 1 || !find) return undefined
  const { lists: columns } = user.calls
  return refer(call, user, [call.given[0]!], lists, ([wanted = '']) => {
    if (isError(wanted)) return wanted
    const at = find(wanted, lists[0]!, columns.column(lists[0]!))
    return at === undefined ? '#N/A' : at + 1
  })
}

/** `number`: which of the lists has the result. */
function cellOf(
  call: Call,
  user: ListUser,
  wanted: string,
  searched: List,
  find: Find | undefined,
  lists: readonly List[],
  number: string,
): string | undefined {
  if (!find) return undefined
  const { lists: columns } = user.calls
  const fixed = WHOLE_NUMBER.test(number) ? Number(number) : undefined
  const read = [searched, ...(fixed === undefined ? lists : lists.slice(fixed - 1, fixed))]
  return refer(call, user, fixed === undefined ? [wanted, number] : [wanted], read, ([value = '', given = fixed!]) => {
    const error = [value, given].find(isError)
    if (error !== undefined) return error
    if (typeof given !== 'number' || given < 1) return '#VALUE!'
    const list = lists[Math.floor(given) - 1]
    const at = find(value, searched, columns.column(searched))
    if (at === undefined) return '#N/A'
    if (!list || at >= sizeOf(list)) return '#REF!'
    return columns.column(list).values[list.startRow + at] ?? null
  })
}

function totalOf(call: Call, user: ListUser): string | undefined {
  const { name, given } = call
  const [isCount, takesMany] = [name.startsWith('COUNT'), name.endsWith('S')]
  const pairs = takesMany ? given.slice(isCount ? 0 : 1) : given.slice(0, 2)
  const lists = pairs.filter((_, at) => at % 2 === 0).map(text => listsIn(text, user))
  const criteria = pairs.filter((_, at) => at % 2 === 1).map(text => SIGN_JOINED.exec(text)?.slice(1) ?? ['', text])
  const searched = lists.flatMap(columns => (columns?.length === 1 ? columns : []))
  const [first] = searched
  if (!first || searched.length !== criteria.length || searched.some(list => sizeOf(list) !== sizeOf(first))) return undefined
  const total = isCount ? searched : listsIn(takesMany ? given[0] : given[2]?.trim() || given[0], user)
  if (!total || (takesMany && (total.length > 1 || sizeOf(total[0]!) !== sizeOf(first)))) return undefined
  // What SUMIF adds up begins where it says, but is as large as what is searched.
  const values = { ...total[0]!, endRow: total[0]!.startRow + sizeOf(first) - 1 }
  const texts = criteria.map(([sign, text]) => (sign ? joined(text!) : text!))
  return refer(call, user, texts, [...searched, values], wanted => {
    const conditions = searched.map((list, at) => {
      const column = user.calls.lists.column(list)
      return { list, column, ...readCondition(wanted[at]!, criteria[at]![0]!, column, user.writing) }
    })
    const { places, empty } = placesMeeting(conditions, sizeOf(first))
    if (isCount) return places.length + empty
    const column = user.calls.lists.column(values)
    const cells = places.map(at => column.values[values.startRow + at])
    return cells.find(isError) ?? TOTAL[name.replace(/IFS?$/, '')]!(cells.filter(cell => typeof cell === 'number'))
  })
}

/** Nothing is joined to the sign where a cell is empty. */
function joined(text: string): string {
  return readReference(text)?.corners.length === 1 ? `IF(ISBLANK(${text}),"",${text})` : text
}

const sum = (numbers: readonly number[]): number => numbers.reduce((total, number) => total + number, 0)
const TOTAL: Record<string, (numbers: readonly number[]) => CellScalar> = {
  SUM: sum,
  AVERAGE: numbers => (numbers.length > 0 ? sum(numbers) / numbers.length : '#DIV/0!'),
  MAX: numbers => numbers.reduce((most, number) => Math.max(most, number), numbers[0] ?? 0),
  MIN: numbers => numbers.reduce((least, number) => Math.min(least, number), numbers[0] ?? 0),
}

type ListCondition = Condition & { list: List; column: ListColumn }

/** Counted from the first row of each list. `empty`: how many more there are below all that is filled. */
function placesMeeting(conditions: readonly ListCondition[], size: number): { places: number[]; empty: number } {
  const isMet = (at: number): boolean => conditions.every(({ list, isMetAt }) => isMetAt(list.startRow + at))
  const [quickest] = conditions.filter(({ found }) => found).toSorted((a, b) => a.found!.count - b.found!.count)
  if (quickest) {
    const places = Array.from(quickest.found!.rows(), row => row - quickest.list.startRow)
    return { places: places.filter(at => at >= 0 && at < size && isMet(at)), empty: 0 }
  }
  const filled = Math.min(size, Math.max(...conditions.map(({ list, column }) => column.values.length - list.startRow), 0))
  const places: number[] = []
  for (let at = 0; at < filled; at++) if (isMet(at)) places.push(at)
  return { places, empty: conditions.every(({ isMetByEmpty }) => isMetByEmpty) ? size - filled : 0 }
}

/** The reference that stands for a call. Undefined where only the engine can calculate it. */
function refer(
  { name, given }: Call,
  { sheet, calls, complete }: ListUser,
  wanted: readonly string[],
  lists: readonly List[],
  calculate: (values: readonly EngineValue[]) => CellScalar,
): string | undefined {
  if (sizeOf(lists[0]!) < (name === 'LOOKUP' ? 1 : FEWEST_ROWS) || wanted.some(isBound)) return undefined
  const source = `${name}(${given.join(',')})`
  return calls.refer(
    {
      source,
      given: wanted.map(complete),
      calculate,
      state: () => lists.map(list => calls.lists.column(list).version).join(),
      forEngine: () => complete(source),
    },
    sheet,
  )
}

/** MATCH and the older look-ups. The nearest one is looked for as other programs do, which take the list for a sorted one. */
function findLike(kind: string | undefined): Find | undefined {
  if (kind === undefined || NEAREST.test(kind)) return lastNotLarger
  return EXACT.test(kind) ? firstLike : undefined
}

/** The younger look-ups, which know wildcards only where they are asked for. */
function findFirst([otherwise = '', order = '']: readonly string[]): Find | undefined {
  if (!/^\s*1?\s*$/.test(order)) return undefined
  return EXACT.test(otherwise) ? firstWith : /^\s*2\s*$/.test(otherwise) ? firstLike : undefined
}

const inAnyCase = (value: EngineValue): EngineValue => (typeof value === 'string' ? value.toLowerCase() : value)

const firstWith: Find = (wanted, { startRow, endRow }, column) => {
  for (const row of column.indexBy(inAnyCase).rows(inAnyCase(wanted)))
    if (row >= startRow) return row <= endRow ? row - startRow : undefined
  return undefined
}

const firstLike: Find = (wanted, list, column) => {
  if (typeof wanted !== 'string' || !ANY_WILDCARD.test(wanted)) return firstWith(wanted, list, column)
  const pattern = readPattern(wanted)
  const at = column.values
    .slice(list.startRow, list.endRow + 1)
    .findIndex(value => typeof value === 'string' && !isError(value) && matchesPattern(value, pattern))
  return at < 0 ? undefined : at
}

const lastNotLarger: Find = (wanted, { startRow, endRow }, { values }) => {
  let [low, high] = [startRow, Math.min(endRow, values.length - 1)]
  let found: number | undefined
  while (low <= high) {
    const middle = Math.floor((low + high) / 2)
    let row = middle
    // Numbers are among texts, and empty cells among both.
    while (row <= high && Number.isNaN(orderOf(values[row], wanted))) row++
    if (row <= high && orderOf(values[row], wanted) <= 0) {
      found = row
      low = row + 1
    } else high = middle - 1
  }
  return found === undefined ? undefined : found - startRow
}

/** The columns of a range, whole ones included. None of them may have the formula itself: it would need its own result. */
function listsIn(text = '', { sheets, cellNames, sheet: own, column: ownColumn }: ListUser): List[] | undefined {
  const cells = text.trim().replace(/^\((.*)\)$/s, '$1')
  const reference = readReference(cellNames.get(cells.toLowerCase()) ?? cells)
  if (!reference) return undefined
  const { corners, sheet: name = own } = reference
  const [start, end = start] = corners
  const sheet = sheets.findIndex(one => one.toLowerCase() === name.toLowerCase())
  if (sheet < 0 || start?.column === undefined || end?.column === undefined) return undefined
  const rows = [start.row ?? 0, end.row ?? LAST_ROW]
  const [first, last] = [Math.min(start.column, end.column), Math.max(start.column, end.column)]
  if (name === own && ownColumn >= first && ownColumn <= last) return undefined
  return Array.from({ length: last - first + 1 }, (_, at) => ({
    sheet,
    column: first + at,
    startRow: Math.min(...rows),
    endRow: Math.max(...rows),
  }))
}

function sizeOf({ startRow, endRow }: List): number {
  return endRow - startRow + 1
}
