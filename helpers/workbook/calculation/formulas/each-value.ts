// Functions of single values that are given many: "LEN(A1:A9)" is one result for each cell. The engine does this for some functions,
// refuses it for most, and for a few answers a wrong single value. With MAP it does it for all.

import { SINGLE_VALUE_FUNCTIONS, answersEachValue, parseFormula, takesSingleValue } from '../../../../main/xlsx/package'
import { rewriteCalls, wordsInCalls, type Call } from './function-calls'

const words = (text: string): string[] => text.trim().split(/\s+/)

const NAMES = new Set([...SINGLE_VALUE_FUNCTIONS, 'ROW', 'COLUMN'])
/** These answer as many values as they are given. */
const TRANSPARENT = new Set(
  words('MAP SEQUENCE IF IFERROR IFNA ABS INT YEAR MONTH DAY WEEKDAY LEFT RIGHT MID UPPER LOWER SQRT SIGN EXP LN'),
)
/** Whatever they are given many of, they answer one for each. */
export const ONE_EACH: ReadonlySet<string> = new Set(
  [...SINGLE_VALUE_FUNCTIONS].filter(answersEachValue).concat([...TRANSPARENT].filter(name => !/^(?:MAP|SEQUENCE)$/.test(name))),
)
const MANY = /[:{]|\bSEQUENCE\(/i
/** Of whole columns, which end with their last filled cell. */
const USUAL_ROWS = 20_000
/** Two seconds for one call. */
const MOST_AT_ONCE = 200_000
/** What the engine does not do, and says so: better than a wrong result. */
export const REFUSED = 'LEN(A1:A2)'
/** "1:9", or the same put together: older formulas count so. */
const ROWS_BY_TEXT = /^\s*INDIRECT\((?:"(\d+):(\d+)"|"(\d+):"\s*&(.+)|(.+?)&\s*":"\s*&(.+))\)\s*$/is
const PLACEHOLDERS = ['each_a', 'each_b', 'each_c', 'each_d', 'each_e']

export interface Patience {
  /** For all formulas of a workbook together, in hundredths of a millisecond. */
  left: number
}

/**
 * `workbookSize`: the text of all worksheets, in characters. `oneOf`: in older formulas, what stands for a range where a single value
 * is wanted. There, only arrays that are written out have a result for each value.
 */
export function withEachValue(formula: string, workbookSize: number, patience: Patience, oneOf?: (range: string) => string): string {
  if (!MANY.test(formula)) return formula
  return rewriteCalls(formula, NAMES, call => rewritten(call, workbookSize, patience, oneOf))
}

function rewritten({ name, given }: Call, workbookSize: number, patience: Patience, oneOf?: (range: string) => string): string | undefined {
  if (!given.some(text => MANY.test(text))) return undefined
  if (name === 'ROW' || name === 'COLUMN') return oneOf ? undefined : numbersOf(name, given[0]!)
  const arrays: string[] = []
  const single = given.map((text, at) => {
    if (!takesSingleValue(name, at) || !isMany(text)) return text
    if (oneOf && !/^\s*\{/.test(text)) return oneOf(text)
    arrays.push(text)
    return PLACEHOLDERS[arrays.length - 1] ?? text
  })
  if (arrays.length === 0) return single.some((text, at) => text !== given[at]) ? `${name}(${single.join(',')})` : undefined
  if (arrays.length > PLACEHOLDERS.length) return undefined
  const cost = costOf(name, Math.max(...arrays.map(cellsNamed)), Math.max(...given.map(cellsNamed)), workbookSize)
  if (cost > Math.min(patience.left, MOST_AT_ONCE)) return REFUSED
  patience.left -= cost
  return `MAP(${arrays.join(',')},LAMBDA(${PLACEHOLDERS.slice(0, arrays.length).join(',')},${name}(${single.join(',')})))`
}

/** In hundredths of a millisecond. Counting goes through the whole workbook for each value, finding through its list. */
function costOf(name: string, values: number, listed: number, workbookSize: number): number {
  if (name.startsWith('COUNTIF')) return values * (1 + workbookSize / 16_000)
  return answersEachValue(name) ? values : values * (1 + listed / 20)
}

function cellsNamed(text: string): number {
  const sizes = parseFormula(text).references.map(({ corners: [start, end = start] }) => {
    const rows = Math.abs((end?.row ?? USUAL_ROWS) - (start?.row ?? 0)) + 1
    return rows * (Math.abs((end?.column ?? 0) - (start?.column ?? 0)) + 1)
  })
  return Math.max(1, ...sizes)
}

/** The engine gives the first row alone. */
function numbersOf(name: string, text: string): string | undefined {
  const [first, last] = ROWS_BY_TEXT.exec(text)?.slice(1).filter(Boolean) ?? []
  if (first && last && name === 'ROW') return `SEQUENCE((${last})-(${first})+1,1,${first})`
  const [range, ...more] = parseFormula(text).references
  const axis = name === 'ROW' ? 'row' : 'column'
  const [from, to] = [range?.corners[0]?.[axis], range?.corners[1]?.[axis]]
  if (more.length > 0 || from === undefined || to === undefined || from === to) return undefined
  const count = Math.abs(to - from) + 1
  return `SEQUENCE(${axis === 'row' ? `${count},1` : `1,${count}`},${Math.min(from, to) + 1})`
}

/** Whole columns only where they are asked for: nobody would wait for a million results. */
export function isMany(text: string, orWholeLines = false): boolean {
  if (!MANY.test(text)) return false
  const ranges = new Set(
    parseFormula(text).references.flatMap(({ from, corners: [start, end] }) => {
      const isWhole = start?.row === undefined || start.column === undefined
      return !end || (isWhole ? !orWholeLines : start.row === end.row && start.column === end.column) ? [] : from
    }),
  )
  for (const { from, to, around } of wordsInCalls(text)) {
    if (!around.every(name => name === '' || TRANSPARENT.has(name))) continue
    if (text[from] === '{' || ranges.has(from) || text.slice(from, to + 1).toUpperCase() === 'SEQUENCE(') return true
  }
  return false
}
