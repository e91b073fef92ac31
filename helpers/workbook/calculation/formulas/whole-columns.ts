// Calculations with whole columns, such as "SUMPRODUCT((A:A=1)*B:B)". The engine would work through every row that a sheet could have.
// Below the last one that is filled all are alike, so two of them stand for the rest.

import { LAST_ROW } from '../../../../main/xlsx/contract'
import { columnToLetters, parseFormula, type ParsedFormula } from '../../../../main/xlsx/package'
import { ONE_EACH } from './each-value'
import { rewriteCalls, wordsInCalls } from './function-calls'
import { readReference } from './given'

export interface UsedRows {
  /** All that are filled, and some in which the user may write. */
  count: number
  /** Whether a formula relies on it. */
  isAsked: boolean
}

/** What a function is given: all of it, with the used rows alone, and with the last two. */
interface Cut {
  name: string
  whole: string
  used: string
  rest: readonly string[]
  /** How often the rest has two rows. */
  pairs: number
}

interface Writing {
  write: (cut: Cut) => string
  /** Which arguments are gone through row by row; all, where nothing is said. */
  places?: readonly number[]
  /** What it does with cells as they are: pass over empty rows by itself, or want nothing else. */
  cells?: 'quick' | 'only'
}

const added: Writing['write'] = ({ name, used, rest, pairs }) => `(${name}(${used})+${pairs}*${name}(${rest.join(',')}))`
const together: Writing['write'] = ({ name, used, rest }) => `${name}(${used},${rest.join(',')})`
const withoutRest: Writing['write'] = ({ name, used }) => `${name}(${used})`
/** Of the two calls only the one that is wanted is calculated. */
const unless =
  (restCounts: (rest: readonly string[]) => string): Writing['write'] =>
  ({ name, whole, used, rest }) =>
    `IF(${restCounts(rest)},${name}(${whole}),${name}(${used}))`
const unlessNumbers = unless(([values]) => `COUNT(${values})>0`)
const WRITINGS: Record<string, Writing> = {
  SUMPRODUCT: { write: added },
  SUM: { write: added, cells: 'quick' },
  COUNT: { write: added, cells: 'quick' },
  MAX: { write: together, cells: 'quick' },
  MIN: { write: together, cells: 'quick' },
  AND: { write: together },
  OR: { write: together },
  AVERAGE: { write: unlessNumbers, cells: 'quick' },
  MEDIAN: { write: unlessNumbers, cells: 'quick' },
  LARGE: { write: unlessNumbers, places: [0], cells: 'quick' },
  SMALL: { write: unlessNumbers, places: [0], cells: 'quick' },
  TEXTJOIN: { write: unless(([separator, skipsEmpty, texts]) => `TEXTJOIN(${separator},${skipsEmpty},${texts})<>""`), cells: 'quick' },
  FILTER: { write: unless(([, isWanted]) => `OR(${isWanted})`), places: [0, 1] },
  // Some empty rows are among the used ones: that is enough to find one, and a list that was sorted ends with them.
  LOOKUP: { write: withoutRest, places: [1, 2], cells: 'quick' },
  MATCH: { write: withoutRest, places: [1], cells: 'quick' },
  XMATCH: { write: withoutRest, places: [1], cells: 'quick' },
  XLOOKUP: { write: withoutRest, places: [1], cells: 'quick' },
  UNIQUE: { write: withoutRest },
  SORT: { write: withoutRest, places: [0], cells: 'only' },
  SORTBY: { write: withoutRest, places: [0, 1, 3, 5], cells: 'only' },
  SUMXMY2: { write: withoutRest, cells: 'only' },
  SUMX2MY2: { write: withoutRest, cells: 'only' },
  SUMX2PY2: { write: withoutRest, cells: 'only' },
}
const NAMES = new Set(Object.keys(WRITINGS))
/** One result, whatever they are given. */
const ONE_FOR_ALL = new Set(
  'SUMPRODUCT SUM COUNT COUNTA COUNTBLANK MAX MIN AND OR AVERAGE MEDIAN LARGE SMALL TEXTJOIN SUMXMY2 SUMX2MY2 SUMX2PY2'.split(' '),
)
const WHOLE_COLUMNS = /(?<![\p{L}\p{N}_.])\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![\p{L}\p{N}_.(!])/iu

export function withUsedRows(formula: string, used: UsedRows): string {
  // Two empty rows must be left.
  if (!WHOLE_COLUMNS.test(formula) || used.count > LAST_ROW - 1) return formula
  return rewriteCalls(formula, NAMES, ({ name, given }) => {
    const { write, cells, places } = WRITINGS[name]!
    const gone = given.filter((_, at) => places?.includes(at) ?? true)
    if (cells && (cells === 'only') !== gone.every(readReference)) return undefined
    if (columnsInStep(gone.join(',')).length === 0) return undefined
    used.isAsked = true
    const between = (first: number, last: number): string[] =>
      given.map((text, at) => ((places?.includes(at) ?? true) ? withRows(text, first, last) : text))
    return write({
      name,
      whole: given.join(','),
      used: between(1, used.count).join(','),
      rest: between(LAST_ROW, LAST_ROW + 1),
      pairs: (LAST_ROW + 1 - used.count) / 2,
    })
  })
}

/** Whole columns from the first of these rows to the last. */
function withRows(text: string, first: number, last: number): string {
  let out = ''
  let copiedTo = 0
  for (const { from, to, corners } of columnsInStep(text)) {
    const [start, end] = corners.map(({ column }) => columnToLetters(column!))
    out += `${text.slice(copiedTo, from)}$${start}$${first}:$${end}$${last}`
    copiedTo = to
  }
  return out + text.slice(copiedTo)
}

/** The whole columns that are gone through row by row. None when something else is gone through with them. */
function columnsInStep(text: string): ParsedFormula['references'] {
  const references = new Map(parseFormula(text).references.map(reference => [reference.from, reference]))
  const columns: ParsedFormula['references'][number][] = []
  for (const { from, around } of wordsInCalls(text)) {
    const reference = references.get(from)
    if (reference?.corners.length === 2 && !around.some(name => ONE_FOR_ALL.has(name))) {
      const [start, end] = reference.corners
      const isWhole = start!.row === undefined && end!.row === undefined
      if ((!isWhole && start!.row !== end!.row) || !around.every(name => name === '' || name === 'ROW' || ONE_EACH.has(name))) return []
      if (isWhole) columns.push(reference)
    }
  }
  return columns
}
