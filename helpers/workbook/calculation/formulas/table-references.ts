// References to tables, such as "Sales[Price]", as the ranges that they mean. The engine knows no tables.

import type { CellArea } from '../../../../main/xlsx/contract'
import { bracketEnd, columnToLetters, formatSheetQualifier } from '../../../../main/xlsx/package'

/**
 * Row and column positions in `range` count from zero, as do `row` and `column` of the formula's
 * cell, and `columns` runs from left to right, so an index in it is an offset from `startColumn`.
 */
export interface CalculationTable {
  name: string
  sheet: string
  /** With headers and totals. */
  range: CellArea
  headerRows: number
  totalsRows: number
  columns: readonly string[]
}

/**
 * Bound to the end of the text, so of "SUM(Sales" before a bracket only "Sales" is taken.
 */
const NAME_BEFORE = /[\p{L}_\\][\p{L}\p{N}_.\\]*$/u
/**
 * In small letters, because items are lowered before they are compared; "@" is turned into it,
 * too.
 */
const THIS_ROW = '#this row'

/** References that cannot be told stay: the engine then fails on them, and the stored result counts. */
export function withoutTableReferences(
  formula: string,
  tables: readonly CalculationTable[],
  sheet: string,
  row: number,
  column: number,
): string {
  if (!formula.includes('[')) return formula
  let out = ''
  let copiedTo = 0
  // Quoted texts and quoted sheet names are jumped over, so a bracket inside them starts no
  // reference.
  for (let at = nextMark(formula, 0); at < formula.length; at = nextMark(formula, at)) {
    if (formula[at] !== '[') {
      at = textEnd(formula, at)
      continue
    }
    const end = bracketEnd(formula, at)
    // A workbook's number in brackets stands before the name of a sheet.
    if (/[\p{L}\p{N}_'!]/u.test(formula[end] ?? '')) {
      at = end
      continue
    }
    const name = NAME_BEFORE.exec(formula.slice(copiedTo, at))?.[0] ?? ''
    const table = name ? tables.find(one => one.name.toLowerCase() === name.toLowerCase()) : tableAround(tables, sheet, row, column)
    const reference = table && rangeText(table, formula.slice(at + 1, end - 1), row)
    // Otherwise `copiedTo` stays behind, and the reference is copied unchanged with whatever
    // follows it.
    if (reference) {
      out += formula.slice(copiedTo, at - name.length) + reference
      copiedTo = end
    }
    at = end
  }
  return out + formula.slice(copiedTo)
}

/** The text between a table's brackets: one column, or items and columns in brackets of their own. */
function rangeText(table: CalculationTable, text: string, row: number): string | undefined {
  const content = text.trim()
  const isThisRow = content.startsWith('@')
  const inner = isThisRow ? content.slice(1).trim() : content
  const pieces = inner.startsWith('[')
    ? Array.from(inner.matchAll(/\[((?:'.|[^'\]])*)\]/g), ([, piece]) => piece!.trim())
    : inner
      ? [inner]
      : []
  const items = pieces.filter(piece => piece.startsWith('#')).map(piece => piece.toLowerCase())
  // An apostrophe escapes the sign after it. It goes only after items are told apart, so "'#1" is
  // the column "#1" and no item.
  const names = pieces.filter(piece => !piece.startsWith('#')).map(piece => piece.replace(/'(.)/g, '$1').toLowerCase())
  const columns = names.map(name =>
    table.columns.findIndex(column => column.replaceAll('\n', ' ').toLowerCase() === name.replaceAll('\n', ' ')),
  )
  const rows = rowsOf(table, isThisRow ? [THIS_ROW] : items, row)
  if (!rows || columns.includes(-1) || columns.length > 2) return undefined
  // No column named means the full width; two named columns take in those between them.
  const first = table.range.startColumn + (columns[0] ?? 0)
  const last = table.range.startColumn + (columns.at(-1) ?? table.columns.length - 1)
  const cell = (at: number, column: number): string => `$${columnToLetters(column)}$${at + 1}`
  const start = cell(rows[0], first)
  const end = cell(rows[1], last)
  return `${formatSheetQualifier(table.sheet)}!${start === end ? start : `${start}:${end}`}`
}

function rowsOf(
  { range, headerRows, totalsRows }: CalculationTable,
  items: readonly string[],
  row: number,
): [first: number, last: number] | undefined {
  // With range rows 0 to 10, one header and one totals row, the body is 1 to 9.
  const body: [number, number] = [range.startRow + headerRows, range.endRow - totalsRows]
  if (items.length === 0) return body
  const found = items.map((item): [number, number] | undefined => {
    if (item === '#data') return body
    if (item === '#all') return [range.startRow, range.endRow]
    if (item === '#headers') return headerRows > 0 ? [range.startRow, body[0] - 1] : undefined
    if (item === '#totals') return totalsRows > 0 ? [body[1] + 1, range.endRow] : undefined
    // A formula above or below the body has no row of its own there, so its reference stays.
    return item === THIS_ROW && row >= body[0] && row <= body[1] ? [row, row] : undefined
  })
  if (found.includes(undefined)) return undefined
  // Several items become one span: headers (0 to 0) with data (1 to 9) give 0 to 9.
  return [Math.min(...found.map(rows => rows![0])), Math.max(...found.map(rows => rows![1]))]
}

function tableAround(tables: readonly CalculationTable[], sheet: string, row: number, column: number): CalculationTable | undefined {
  return tables.find(
    ({ sheet: own, range }) =>
      own === sheet && row >= range.startRow && row <= range.endRow && column >= range.startColumn && column <= range.endColumn,
  )
}

function nextMark(formula: string, from: number): number {
  for (let at = from; at < formula.length; at++) if ('["\''.includes(formula[at]!)) return at
  return formula.length
}

/**
 * A doubled quote ends one text and at once begins the next, so it needs no case of its own. An
 * unclosed one runs to the end, which stops the loop.
 */
function textEnd(formula: string, from: number): number {
  const end = formula.indexOf(formula[from]!, from + 1)
  return end < 0 ? formula.length : end + 1
}
