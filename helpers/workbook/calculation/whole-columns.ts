// Calculations with whole columns, such as "SUMPRODUCT((A:A=1)*B:B)". The engine would work through every row that a sheet could have.
// Below the last one that is filled all are alike, so two of them stand for the rest.

import { LAST_ROW } from '../../../main/xlsx/contract'
import { columnToLetters, formulaWords, parseFormula, type ParsedFormula } from '../../../main/xlsx/package'
import { ONE_EACH } from './each-value'
import { rewriteCalls } from './function-calls'
import { readReference } from './given'

export interface UsedRows {
  /** All that are filled, and some in which the user may write. */
  count: number
  /** Whether a formula relies on it. */
  isAsked: boolean
}

interface Writing {
  /** `pairs`: how often the rest has two rows. */
  write: (name: string, used: string, rest: string, pairs: number) => string
  /** What it does with cells as they are: pass over empty rows by itself, or want nothing else. */
  cells?: 'quick' | 'only'
}

const added: Writing['write'] = (name, used, rest, pairs) => `(${name}(${used})+${pairs}*${name}(${rest}))`
const together: Writing['write'] = (name, used, rest) => `${name}(${used},${rest})`
const withoutRest: Writing['write'] = (name, used) => `${name}(${used})`
const WRITINGS: Record<string, Writing> = {
  SUMPRODUCT: { write: added },
  SUM: { write: added, cells: 'quick' },
  COUNT: { write: added, cells: 'quick' },
  MAX: { write: together, cells: 'quick' },
  MIN: { write: together, cells: 'quick' },
  AND: { write: together },
  OR: { write: together },
  LOOKUP: { write: withoutRest, cells: 'quick' },
  // Some empty rows are among the used ones.
  UNIQUE: { write: withoutRest },
  SUMXMY2: { write: withoutRest, cells: 'only' },
  SUMX2MY2: { write: withoutRest, cells: 'only' },
  SUMX2PY2: { write: withoutRest, cells: 'only' },
}
const NAMES = new Set(Object.keys(WRITINGS))
/** One result, whatever they are given. */
const ONE_FOR_ALL = new Set([...NAMES, 'COUNTA', 'AVERAGE', 'MEDIAN', 'COUNTBLANK'])
for (const name of ['LOOKUP', 'UNIQUE']) ONE_FOR_ALL.delete(name)
const WHOLE_COLUMNS = /(?<![\p{L}\p{N}_.])\$?[A-Z]{1,3}:\$?[A-Z]{1,3}(?![\p{L}\p{N}_.(!])/iu

export function withUsedRows(formula: string, used: UsedRows): string {
  // Two empty rows must be left.
  if (!WHOLE_COLUMNS.test(formula) || used.count > LAST_ROW - 1) return formula
  return rewriteCalls(formula, NAMES, ({ name, given }) => {
    const { write, cells } = WRITINGS[name]!
    if (cells && (cells === 'only') !== given.every(readReference)) return undefined
    const text = given.join(',')
    const columns = columnsInStep(text)
    if (columns.length === 0) return undefined
    used.isAsked = true
    const between = (first: number, last: number): string => {
      let out = ''
      let copiedTo = 0
      for (const { from, to, corners } of columns) {
        const [start, end] = corners.map(({ column }) => columnToLetters(column!))
        out += `${text.slice(copiedTo, from)}$${start}$${first}:$${end}$${last}`
        copiedTo = to
      }
      return out + text.slice(copiedTo)
    }
    return write(name, between(1, used.count), between(LAST_ROW, LAST_ROW + 1), (LAST_ROW + 1 - used.count) / 2)
  })
}

/** The whole columns that are gone through row by row. None when something else is gone through with them. */
function columnsInStep(text: string): ParsedFormula['references'] {
  const references = new Map(parseFormula(text).references.map(reference => [reference.from, reference]))
  const columns: ParsedFormula['references'][number][] = []
  const around: string[] = []
  let before = { from: 0, to: -1 }
  for (const { from, to, kind } of formulaWords(text)) {
    const reference = references.get(from)
    if (kind === 'mark') {
      if ('({'.includes(text[from]!)) around.push(before.to === from ? text.slice(before.from, from).toUpperCase() : '')
      else if (text[from] !== ',') around.pop()
    } else if (reference?.corners.length === 2 && !around.some(name => ONE_FOR_ALL.has(name))) {
      const [start, end] = reference.corners
      const isWhole = start!.row === undefined && end!.row === undefined
      if ((!isWhole && start!.row !== end!.row) || !around.every(name => name === '' || name === 'ROW' || ONE_EACH.has(name))) return []
      if (isWhole) columns.push(reference)
    }
    before = { from, to }
  }
  return columns
}
