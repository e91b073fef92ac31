// The cells that a formula names, for their coloured frames, and the text by which a formula names cells.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { columnToLetters, formatSheetQualifier, parseFormula, translateSharedFormula } from '../../../main/xlsx/package'
import type { Place } from '../model/steps'
import { isOneCell, isWholeColumns, isWholeRows } from '../model/selection'

export interface NamedCells {
  /** In the text, with the name of the sheet. */
  from: number
  to: number
  /** Missing for the formula's own sheet. */
  sheetName?: string
  area: CellArea
  /** Cells that are named twice have one colour. */
  color: number
}

/** `text` begins with "="; anything else names nothing. */
export function namedCells(text: string): NamedCells[] {
  if (!text.startsWith('=')) return []
  const colors = new Map<string, number>()
  return parseFormula(text).references.map(({ from, to, sheet, corners }) => {
    const start = sheet === undefined ? from : qualifierStart(text, from)
    const [first, last = first] = corners
    const rows = [first!.row ?? 0, last!.row ?? LAST_ROW].toSorted((a, b) => a - b)
    const columns = [first!.column ?? 0, last!.column ?? LAST_COLUMN].toSorted((a, b) => a - b)
    const area = { startRow: rows[0]!, endRow: rows[1]!, startColumn: columns[0]!, endColumn: columns[1]! }
    const key = text.slice(start, to).replaceAll('$', '').toUpperCase()
    if (!colors.has(key)) colors.set(key, colors.size)
    return { from: start, to, ...(sheet !== undefined && { sheetName: sheet }), area, color: colors.get(key)! }
  })
}

/** The formula of a cell, begun without "=", with other texts where it names cells. */
export function withReferences(formula: string, write: (named: NamedCells, written: string) => string): string {
  const text = `=${formula}`
  const next = namedCells(text).reduceRight((left, named) => {
    const { from, to } = named
    return left.slice(0, from) + write(named, text.slice(from, to)) + left.slice(to)
  }, text)
  return next.slice(1)
}

/** How an area is written; "$" stays where the old text has it. */
export function referenceText(area: CellArea, sheetName?: string, marks = ''): string {
  const [column, row] = [marks.includes('c') ? '$' : '', marks.includes('r') ? '$' : '']
  const cell = (atRow: number, atColumn: number): string => `${column}${columnToLetters(atColumn)}${row}${atRow + 1}`
  const { startRow, endRow, startColumn, endColumn } = area
  const cells = isWholeColumns(area)
    ? `${column}${columnToLetters(startColumn)}:${column}${columnToLetters(endColumn)}`
    : isWholeRows(area)
      ? `${row}${startRow + 1}:${row}${endRow + 1}`
      : isOneCell(area)
        ? cell(startRow, startColumn)
        : `${cell(startRow, startColumn)}:${cell(endRow, endColumn)}`
  return sheetName === undefined ? cells : `${formatSheetQualifier(sheetName)}!${cells}`
}

/** Which of row and column a reference holds fast. */
export function marksOf(reference: string): string {
  return `${/\$[A-Z]/i.test(reference) ? 'c' : ''}${/\$\d/.test(reference) ? 'r' : ''}`
}

const CYCLE = ['', 'cr', 'r', 'c']

/** The next of "A1", "$A$1", "A$1" and "$A1". */
export function withNextMarks(text: string, named: NamedCells): string {
  const next = CYCLE[(CYCLE.indexOf(marksOf(text.slice(named.from, named.to))) + 1) % CYCLE.length]!
  return referenceText(named.area, named.sheetName, next)
}

/** The formula of one cell as it reads in another: references without "$" move along. What would leave the sheet is lost. */
export function movedFormula(formula: string, from: Place, to: Place): string {
  return translateSharedFormula(formula, to.row - from.row, to.column - from.column) ?? '#REF!'
}

/** The same for a row that gets another place in its list: what it reads on other sheets stays what belongs to it. */
export function reorderedFormula(formula: string, from: Place, to: Place, sheetName: string): string {
  const isHere = (named?: string): boolean => named === undefined || named.toLowerCase() === sheetName.toLowerCase()
  return withReferences(formula, (named, written) => (isHere(named.sheetName) ? movedFormula(written, from, to) : written))
}

/** The same where rows have become columns: what lay to the right lies below. Cells that "$" holds fast stay. */
export function transposedFormula(formula: string, from: Place, to: Place): string {
  return withReferences(formula, ({ sheetName, area }, written) => {
    const isFree = marksOf(written) === '' && !isWholeRows(area) && !isWholeColumns(area)
    const next = {
      startRow: to.row + area.startColumn - from.column,
      endRow: to.row + area.endColumn - from.column,
      startColumn: to.column + area.startRow - from.row,
      endColumn: to.column + area.endRow - from.row,
    }
    const isOnSheet = next.startRow >= 0 && next.startColumn >= 0 && next.endRow <= LAST_ROW && next.endColumn <= LAST_COLUMN
    return !isFree ? movedFormula(written, from, to) : isOnSheet ? referenceText(next, sheetName) : '#REF!'
  })
}

function qualifierStart(text: string, from: number): number {
  const before = text.slice(0, from)
  return /(?:'(?:[^']|'')*'|[^\s'(),;+\-*/^&=<>{}"]+)!$/u.exec(before)?.index ?? from
}
