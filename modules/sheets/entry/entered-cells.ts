// What an entry writes into its cell, or into all that are selected.

import { LAST_COLUMN, type CellArea, type RichRun } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import { filteredOut } from '../book/filters-now'
import { isFinerFormat } from '../book/styles'
import { readRanges } from '../formula/cell-ranges'
import { cellsOfName } from '../formula/defined-names'
import { addressIn, linkStyle } from '../formula/links'
import { movedFormula } from '../formula/references'
import { resultFormat } from '../formula/result-format'
import type { CellEdit } from '../model/edits/cells'
import { coveredIn, type Selection } from '../model/selection'
import type { Place } from '../model/steps'
import { formatAfterEntry, readTyped, type TypedValue, type TypingRules } from './typed-value'

interface Entered {
  text: string
  /** The parts of a text that have looks of their own. */
  runs: RichRun[] | undefined
  rules: TypingRules
  /**
   * When true, the used part of each selected range is written; when false, only the active cell.
   */
  isForAll: boolean
}

/**
 * The text is first read without a number format, which settles whether it is a formula. Each
 * place then gets its content by the format of its own cell. Nothing is written here: the edits
 * are returned for the caller to apply.
 */
export function enteredCells(
  book: Book,
  { sheetId, selection }: { sheetId: string; selection: Selection },
  { text, runs, rules, isForAll }: Entered,
): CellEdit[] {
  const sheet = book.sheet(sheetId)
  const isCovered = coveredIn(book.feature(sheet, 'merges'))
  const typed = readTyped(text, rules)
  // One reading for each number format, so that a column of thousands of cells with the same
  // format reads the text once. The key undefined stands for cells without a format.
  const readings = new Map<string | undefined, TypedValue>()
  const readingFor = (code: string | undefined): TypedValue => {
    const reading = readings.get(code) ?? readTyped(text, rules, code)
    readings.set(code, reading)
    return reading
  }
  // Runs belong to a text only. When the entry is read as a number or a formula, they are dropped.
  const rich = typed.formula === undefined && typeof typed.value === 'string' ? runs : undefined
  /** The same formula in several columns takes different cells. */
  const formats = new Map<number, string | undefined>()
  // For a formula, a format that the cell already has stays as it is; only a cell without one
  // takes the format of the result.
  const formatIn = (column: number, code: string | undefined): string | undefined => {
    if (typed.formula === undefined) return formatAfterEntry(readingFor(code), code)
    if (code !== undefined) return undefined
    // Negative to the left of the active cell: with C active (2), column A (0) gives -2.
    const across = column - selection.active.column
    // Asked with has, because undefined is a result worth keeping as well: the formula may have no
    // format to pass on.
    if (!formats.has(column)) formats.set(column, formatOfResult(book, sheetId, typed.formula, { ...rules, across }))
    return formats.get(column)
  }
  const linkLook = typed.formula === undefined || addressIn(typed.formula) === undefined ? undefined : linkStyle(book)
  const isHidden = isForAll ? filteredOut(book, sheet) : undefined
  const selected = isForAll ? selection.ranges.flatMap(range => placesOf(book.usedPart(sheet, range))) : [selection.active]
  // A single place is written even if a filter hides its row. Among several, the hidden rows are
  // left out.
  const places = selected.length > 1 && isHidden ? selected.filter(({ row }) => !isHidden(row)) : selected
  return places
    .filter(place => !isCovered(place))
    .map(place => {
      const { style } = book.cell(sheet, place)
      const numberFormat = formatIn(place.column, style.numberFormat)
      // Holds only what has to change. Spreading false or undefined adds no key, so an entry
      // without special looks leaves this empty and the edit carries no style.
      const look = {
        ...(numberFormat && { numberFormat }),
        ...(typeof typed.value === 'string' && typed.value.includes('\n') && !style.wrapText && { wrapText: true }),
        ...(style.fontColor === book.usualStyle.fontColor && linkLook),
      }
      const content = contentFor(readingFor(style.numberFormat), selection.active, place, book.workbook.steps.length, rich)
      return { ...place, content, ...(Object.keys(look).length > 0 && { style: look }) }
    })
}

/** For the decimals of a sum. */
const MOST_ROWS_ASKED = 500

interface ResultRules extends Pick<TypingRules, 'shortDate'> {
  /** How many columns further the formula stands than it was typed. */
  across?: number
  /** Of cells on the same sheet that are written together with the formula. */
  newFormat?: (place: Place) => string | undefined
}

/** For a cell that has no number format of its own. */
export function formatOfResult(
  book: Book,
  sheetId: string,
  formula: string,
  { shortDate, across = 0, newFormat }: ResultRules,
): string | undefined {
  return resultFormat(formula, shortDate, reference => {
    const [named] = readRanges(book, sheetId, reference) ?? []
    const first = named ?? cellsOfName(book, reference, sheetId)
    if (!first) return undefined
    const { startRow: row, startColumn } = first.area
    // Only a plain relative reference moves along with the formula: B5 typed one column further
    // right is looked up in A. A defined name, or a reference with a "$", keeps its column.
    const place = { row, column: !named || reference.includes('$') ? startColumn : startColumn + across }
    // The cells before the one where it was typed may have nothing before them.
    if (place.column < 0 || place.column > LAST_COLUMN) return undefined
    // Cells written in the same go still have their old format in the book, so the new one is
    // asked for first.
    const own = first.sheetId === sheetId ? newFormat?.(place) : undefined
    if (own !== undefined) return own
    const sheet = book.sheet(first.sheetId)
    const formatAt = (at: number): string | undefined => book.cell(sheet, { ...place, row: at }).style.numberFormat
    const format = formatAt(row)
    // Without a format there is nothing to refine, and one with decimals is taken at once. Only a
    // format without a point goes on to the rows below.
    if (format === undefined || format.includes('.')) return format
    // Counts the rows after the first: if A1:A1000 is all in use, 999 remain and 500 are asked. It
    // can be negative when the used part ends above the first row, hence the Math.max below.
    const rows = Math.min(book.usedPart(sheet, first.area).endRow - row, MOST_ROWS_ASKED)
    const finer = Array.from({ length: Math.max(0, rows) }, (_, at) => formatAt(row + at + 1)).find(one => isFinerFormat(one, format))
    return finer ?? format
  })
}

/** A formula that goes into many cells counts from each of them. */
function contentFor(
  { value, formula }: TypedValue,
  from: Place,
  to: Place,
  steps: number,
  rich: RichRun[] | undefined,
): NonNullable<CellEdit['content']> {
  if (formula === undefined) return { value, ...(rich && { rich }) }
  // References shift by the way from the active cell to this one, so B5*2 typed in C1 becomes A5*2
  // in B1. The value stays null, as no result is known yet.
  return { value: null, formula: { text: movedFormula(formula, from, to), steps } }
}

/**
 * Goes row by row, from left to right within each row, which is also the order of the edits.
 */
function placesOf({ startRow, endRow, startColumn, endColumn }: CellArea): Place[] {
  const places: Place[] = []
  for (let row = startRow; row <= endRow; row++) for (let column = startColumn; column <= endColumn; column++) places.push({ row, column })
  return places
}
