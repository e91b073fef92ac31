// Formulas as the engine takes them: without tables, without names that stand for more than cells, and without ranges of sheets.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import type { ValueWriting } from '../../../main/xlsx/number-format'
import {
  formatSheetQualifier,
  formulaWords,
  parseFormula,
  toA1Address,
  withoutFutureFunctionMarkers,
  type ParsedFormula,
} from '../../../main/xlsx/package'
import { REFUSED, withEachValue } from './formulas/each-value'
import { withoutGaps } from './formulas/engine-gaps'
import { withoutNames, type CalculationName } from './formulas/formula-names'
import { rewriteCalls } from './formulas/function-calls'
import { withQuickLookups } from './formulas/lookups'
import { withNumbersInTexts } from './formulas/numbers-in-texts'
import { withoutTableReferences, type CalculationTable } from './formulas/table-references'
import { withUsedRows, type UsedRows } from './formulas/whole-columns'
import { withReadConditions, withWrittenValues } from './formulas/written-values'
import { withListCalls } from './own-calls/list-calls'
import type { OwnCalls } from './own-calls/own-calls'
import type { TextCalls } from './own-calls/text-calls'

export interface FormulaContext {
  /** In the order of the workbook. */
  sheets: readonly string[]
  tables: readonly CalculationTable[]
  names: readonly CalculationName[]
  /** Those that the engine has, in small letters, with the cells that they stand for. */
  cellNames: ReadonlyMap<string, string>
  /** By name. */
  filteredSheets: ReadonlySet<string>
  hasSubtotals: boolean
  /** The text of all worksheets, in characters: some functions take the longer, the more there is. */
  size: number
  usedRows: UsedRows
  /** How the user writes numbers and dates, also into formulas. */
  writing: ValueWriting
  /** A format code for amounts, in which "0" stands for the number. */
  money: string
  /** Calls that the engine does not calculate, or not soon enough. */
  calls?: OwnCalls
  texts?: TextCalls
}

/** Other programs take 8,192 characters. Much longer ones would keep all others waiting. */
const LONGEST = 32_768
/** Not after a value, where the first one subtracts, nor after signs that bind more than a product. */
const TWO_MINUSES = /(^|[=(,;+*&<>{]\s*)--/g
/** Where older programs want one value, these take many, also from functions inside of them. */
const TAKES_ARRAYS = /\b(?:SUMPRODUCT|MMULT|FREQUENCY|LOOKUP|INDEX|AGGREGATE)\(/i
const DECLARES_NAMES = /\b(?:LET|LAMBDA)\(/i
const QUOTED_NAME = /^\s*"([\p{L}_][\p{L}\p{N}_.]*(?:\[[^"]*\])?)"\s*$/u
const BY_NUMBER = /^\s*"((?:'[^'"]+'|[\p{L}\p{N}_.]+)!)?R(\[-?\d+\]|\d+)?C(\[-?\d+\]|\d+)?(:R(\[-?\d+\]|\d+)?C(\[-?\d+\]|\d+)?)?"\s*$/iu
const WHOLE_LINES = /(?<![\p{L}\p{N}_.])\$?(?:[A-Z]{1,3}:\$?[A-Z]{1,3}|\d+:\$?\d+)(?![\p{L}\p{N}_.(])/iu
const SHEET_BEFORE = /(?:'((?:[^']|'')+)'|([^\s'!(),;+\-*/^&=<>{}"]+))!$/u

/** `formula` comes without its "=" and goes with it. */
export function prepareFormula(
  formula: string,
  { sheets, tables, names, cellNames, filteredSheets, hasSubtotals, size, usedRows, writing, money, calls, texts }: FormulaContext,
  sheet: string,
  row: number,
  column: number,
  { isSingle = false, patience = { left: Infinity } } = {},
): string {
  if (formula.length > LONGEST) return `=${REFUSED}`
  const named = withoutFutureFunctionMarkers(withoutNames(withoutQuotedNames(formula, row, column), names, sheet, row, column))
  const ranged = withoutSheetRanges(withoutTableReferences(named, tables, sheet, row, column), sheets)
  const text = isSingle && WHOLE_LINES.test(ranged) ? withIntersections(ranged, row, column, false) : ranged
  const short = withUsedRows(withoutCrossings(text), usedRows)
  const plain = withDecimalRounding(withNumbersForTruth(withoutLinks(withSheetCount(short, sheets.length))))
  const read = withWrittenValues(plain, writing)
  // Names of its own mean something within the formula alone.
  const hasNames = DECLARES_NAMES.test(plain)
  const complete = (part: string): string => {
    const filled = withoutGaps(part, {
      isFiltered: filteredSheets.has(sheet),
      hasSubtotals,
      writing,
      money,
      referToText: (value, code) => (hasNames ? undefined : texts?.refer(value, code, sheet)),
    })
    const known = withReadConditions(withNumbersInTexts(filled, writing.separators), writing.separators.decimal)
    const oneOf = isSingle && !TAKES_ARRAYS.test(known) ? (range: string) => withIntersections(range, row, column, true) : undefined
    return withQuickLookups(withEachValue(known, size, patience, oneOf))
  }
  return `=${complete(calls && !hasNames ? withListCalls(read, { sheet, column, sheets, cellNames, writing, calls, complete }) : read)}`
}

/**
 * Older programs take the one cell of a range that stands in the formula's own row or column, where a single value is wanted.
 * Here ranges become these cells: all of them, or those outside of functions.
 */
export function withIntersections(formula: string, row: number, column: number, alsoInFunctions: boolean): string {
  const ranges = parseFormula(formula).references.filter(({ corners }) => corners.length === 2)
  let out = ''
  let copiedTo = 0
  let depth = 0
  for (const { from, kind } of formulaWords(formula)) {
    if (kind === 'mark') depth += '({'.includes(formula[from]!) ? 1 : formula[from] === ',' ? 0 : -1
    const range = kind === 'word' && (depth === 0 || alsoInFunctions) ? ranges.find(one => one.from === from) : undefined
    if (!range) continue
    const [before, cell] = [formula.slice(copiedTo, from), cellOf(range.corners, row, column)]
    out += cell === undefined ? `${before.replace(SHEET_BEFORE, '')}#VALUE!` : before + cell
    copiedTo = range.to
  }
  return out + formula.slice(copiedTo)
}

/** The row and column of a whole column or row are those of the formula. Undefined when no cell stands beside it. */
function cellOf(corners: ParsedFormula['references'][number]['corners'], row: number, column: number): string | undefined {
  const [start, end] = [corners[0]!, corners[1]!]
  const place = (first: number | undefined, last: number | undefined, own: number): number | undefined => {
    if (first === undefined || last === undefined) return own
    if (first === last) return first
    return own >= Math.min(first, last) && own <= Math.max(first, last) ? own : undefined
  }
  const isLine = start.row === undefined || start.column === undefined || start.row === end.row || start.column === end.column
  const [atRow, atColumn] = [place(start.row, end.row, row), place(start.column, end.column, column)]
  return isLine && atRow !== undefined && atColumn !== undefined ? toA1Address(atRow, atColumn) : undefined
}

/** INDIRECT of a name or of a table's column is the same as those themselves. Of texts the engine knows addresses alone. */
function withoutQuotedNames(formula: string, row: number, column: number): string {
  return rewriteCalls(formula, 'INDIRECT', ({ given: [text = '', ...more] }) => {
    if (/^\s*(?:TRUE|1)\s*$/i.test(more[0] ?? '')) return `INDIRECT(${text})`
    if (/^\s*(?:FALSE|0)?\s*$/i.test(more[0] ?? 'x')) return cellsByNumber(text, row, column)
    const name = QUOTED_NAME.exec(text)?.[1]
    return name !== undefined && more.length === 0 && parseFormula(name).references.length === 0 ? name : undefined
  })
}

/** "R[-1]C" and "R1C2:R9C2", as some write addresses. */
function cellsByNumber(text: string, row: number, column: number): string | undefined {
  const corners = BY_NUMBER.exec(text)
  if (!corners) return undefined
  const [sheet = '', ...places] = corners.slice(1)
  const place = (written: string | undefined, own: number): number =>
    written ? (written.startsWith('[') ? own + Number(written.slice(1, -1)) : Number(written) - 1) : own
  const cells = [places.slice(0, 2), ...(places[2] === undefined ? [] : [places.slice(3)])]
  const addresses = cells.map(([down, across]) => [place(down, row), place(across, column)] as const)
  return addresses.flat().some(at => at < 0) ? '#REF!' : sheet + addresses.map(([down, across]) => toA1Address(down, across)).join(':')
}

/** The engine takes "--" for nothing, though it makes numbers of truth values. Where it stands, multiplying by one does the same. */
function withNumbersForTruth(formula: string): string {
  if (!formula.includes('--')) return formula
  const pieces = formula.split(/("(?:[^"]|"")*"|'(?:[^']|'')*')/)
  return pieces.map((piece, at) => (at % 2 === 0 ? piece.replace(TWO_MINUSES, '$11*') : piece)).join('')
}

/** The engine knows no HYPERLINK. Its result is the text that it shows, or the address without one. */
function withoutLinks(formula: string): string {
  return rewriteCalls(formula, 'HYPERLINK', ({ given }) => `(${given.at(-1)})`)
}

/** The engine counts the sheet on which formulas are tried, too. */
function withSheetCount(formula: string, count: number): string {
  return rewriteCalls(formula, 'SHEETS', ({ given }) => (given.join('').trim() === '' ? String(count) : undefined))
}

/** 1.005 rounds to 1.01, though its last binary digits say a little less. The engine looks at fifteen digits, so it is told by the next. */
function withDecimalRounding(formula: string): string {
  return rewriteCalls(formula, 'ROUND', ({ given: [number, ...places] }) => `ROUND((${number})*(1+1E-14),${places.join(',')})`)
}

/** "A1:B9 B2:C3" are the cells that both ranges have. The engine takes the first. */
function withoutCrossings(formula: string): string {
  if (!/\w\s+[$']?\w/.test(formula)) return formula
  let out = ''
  let copiedTo = 0
  /** The last range, or what is left of it; nothing when they have no cell in common. */
  let last: { from: number; to: number; sheet: string | undefined; area: CellArea | undefined; isCrossed: boolean } | undefined
  const write = (): void => {
    if (!last?.isCrossed) return
    out += formula.slice(copiedTo, last.from) + (last.area ? rangeText(last.area) : '#NULL!')
    copiedTo = last.to
  }
  for (const { from, to, sheet, corners } of parseFormula(formula).references) {
    const area = areaOf(corners)
    if (last && sheet === last.sheet && /^\s+$/.test(formula.slice(last.to, from).replace(SHEET_BEFORE, ''))) {
      last = { ...last, to, area: last.area && commonArea(last.area, area), isCrossed: true }
    } else {
      write()
      last = { from, to, sheet, area, isCrossed: false }
    }
  }
  write()
  return out + formula.slice(copiedTo)
}

function commonArea(one: CellArea, other: CellArea): CellArea | undefined {
  const [startRow, startColumn] = [Math.max(one.startRow, other.startRow), Math.max(one.startColumn, other.startColumn)]
  const [endRow, endColumn] = [Math.min(one.endRow, other.endRow), Math.min(one.endColumn, other.endColumn)]
  return startRow > endRow || startColumn > endColumn ? undefined : { startRow, startColumn, endRow, endColumn }
}

function rangeText({ startRow, startColumn, endRow, endColumn }: CellArea): string {
  return `${toA1Address(startRow, startColumn)}:${toA1Address(endRow, endColumn)}`
}

function areaOf([start, end = start]: ParsedFormula['references'][number]['corners']): CellArea {
  const rows = [start?.row ?? 0, end?.row ?? LAST_ROW]
  const columns = [start?.column ?? 0, end?.column ?? LAST_COLUMN]
  return { startRow: Math.min(...rows), endRow: Math.max(...rows), startColumn: Math.min(...columns), endColumn: Math.max(...columns) }
}

/** "Jan:Mar!A1" becomes a list of cells, which is the same to the functions that take it. */
function withoutSheetRanges(formula: string, sheets: readonly string[]): string {
  if (!formula.includes(':') || !formula.includes('!')) return formula
  let out = ''
  let copiedTo = 0
  for (const { from, to, sheet } of parseFormula(formula).references) {
    if (!sheet?.includes(':')) continue
    const [first, last] = sheet.split(':').map(name => sheets.findIndex(one => one.toLowerCase() === name.toLowerCase()))
    const qualifier = SHEET_BEFORE.exec(formula.slice(copiedTo, from))
    if (first === undefined || last === undefined || first < 0 || last < 0 || !qualifier) continue
    const between = sheets.slice(Math.min(first, last), Math.max(first, last) + 1)
    const cells = formula.slice(from, to)
    out += formula.slice(copiedTo, copiedTo + qualifier.index) + between.map(name => `${formatSheetQualifier(name)}!${cells}`).join(',')
    copiedTo = to
  }
  return out + formula.slice(copiedTo)
}
