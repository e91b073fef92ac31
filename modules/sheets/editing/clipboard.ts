// Cells on the clipboard: as a table for other programs, and with their formulas and formats for this one.

import type { CellArea, CellStyle } from '../../../main/xlsx/contract'
import { areaAround, overlaps } from '../../../main/xlsx/package'
import { formatValue, writingIn } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import { isDateFormat, styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut, shownRowsFrom } from '../book/filters-now'
import { transposedFormula } from '../formula/references'
import { withCellsOfOwnRow } from '../formula/table-cells'
import { readFormula } from '../formula/written-formula'
import { formatOfResult } from '../entry/entered-cells'
import { formatAfterEntry, isCode, readTyped, type TypedValue, type TypingRules } from '../entry/typed-value'
import { editCells, type CellEdit } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import type { Note } from '../model/features/notes'
import { followerOf, formulaNow, type Place } from '../model/steps'
import type { Workbook } from '../model/workbook'
import {
  areaOf,
  cellCount,
  contains,
  containsArea,
  coveredIn,
  isOnlyCell,
  lastRange,
  placesIn,
  stretchesOf,
  type Selection,
} from '../model/selection'
import { styleWithLook, type CellLooks } from '../grid/scene'
import { sheetLines } from '../grid/sheet-lines'
import { copiedNote, linksIn, placeKey, withCopiedNotes, type Links } from './at-cells'
import { withCarriedRules } from './carried-rules'
import { carriedCell, countedFrom, readCarriedCell, shiftedFormula, type CarriedCell } from './carried-cell'
import { writeHtmlTable, type ShownCell } from './copied-table'
import { mergeable } from './contents'
import { copiedContent } from './fill'
import { isTooLong, refusalOf, type Refusal } from './guard'
import { moveCells } from './move-cells'
import { readHtmlTable, type PastedCell } from './pasted-table'

export interface CopiedCells {
  sheetId: string
  area: CellArea
  /** The parts of the area that were selected. */
  parts: readonly CellArea[]
  isCut: boolean
  isFramed: boolean
  /** By which a paste recognises what it gets from the system's clipboard. */
  text: string
  /** By row and column. */
  cells: readonly (readonly (Cell | undefined)[])[]
  merges: readonly CellArea[]
  links: Links
  notes: readonly Note[]
  /** The places of rows and columns, where some of the area are left out: by a filter, or between selected parts. */
  rows?: readonly number[]
  columns?: readonly number[]
  /** How many the workbook had then: rows may have been inserted since. */
  steps: number
}

export const PASTE_WAYS = ['all', 'values', 'formulas', 'formats', 'transposed'] as const
export type PasteWhat = (typeof PASTE_WAYS)[number]

/** More would take the system's clipboard too long. */
const MOST_CELLS = 500_000
/** Day, month and year, in any order. */
const DATE_IN_NUMBERS = /^(?:d{1,2}|m{1,2}|y{2,4})([-/.])(?:d{1,2}|m{1,2})\1(?:d{1,2}|m{1,2}|y{2,4})$/i
/** Other programs have other letters: what counts is which column is the wider one. */
const USUAL_WIDTH = { digitPx: 7 }

/** `looks` are those of tables and the like, which other programs get as the cells' own. */
export async function copyCells(
  editor: SheetsEditor,
  isCut: boolean,
  looks: readonly CellLooks[] = [],
): Promise<{ copied: CopiedCells; html: string } | undefined> {
  const { book, sheet, snapshot, format } = editor
  const parts = isCut ? [lastRange(snapshot.selection)] : copiedParts(snapshot.selection)
  const area = book.usedPart(sheet, areaAround(parts))
  if (cellCount(area) > MOST_CELLS) return undefined
  const isHidden = isCut ? undefined : filteredOut(book, sheet)
  const chosen = placesIn(area.startRow, area.endRow).filter(row => parts.some(({ startRow, endRow }) => row >= startRow && row <= endRow))
  const left = isHidden ? chosen.filter(row => !isHidden(row)) : chosen
  // Who has gone to a hidden row by its address means that.
  const places = left.length > 0 ? left : chosen
  const across = placesIn(area.startColumn, area.endColumn).filter(column =>
    parts.some(({ startColumn, endColumn }) => column >= startColumn && column <= endColumn),
  )
  const cells = places.map(() => Array.from<Cell | undefined>({ length: across.length }))
  const steps = book.workbook.steps.length
  const orderOf = (list: readonly number[]): Map<number, number> => new Map(list.map((place, at) => [place, at]))
  const [rowAt, columnAt] = [orderOf(places), orderOf(across)]
  for await (const { row, cells: ofRow } of readRows(editor, sheet, area)) {
    const copiedRow = cells[rowAt.get(row) ?? -1]
    for (const { column, cell } of copiedRow ? ofRow : []) {
      const at = columnAt.get(column)
      if (at === undefined) continue
      const { formula, ...result } = cell
      // As it reads in this place: it may have another one when it is pasted. Parts that close up leave their formulas' cells behind.
      const isKept = formula && parts.length === 1
      copiedRow![at] = isKept ? { ...result, formula: { text: book.formula(sheet, formula), steps } } : result
    }
  }
  const isWhole = places.length === heightOf(area) && across.length === widthOf(area)
  const styleOf = (cell: Cell | undefined, row: number, column: number): CellStyle | undefined =>
    looks.reduce((style, { at }) => {
      const look = at(row, column)
      return look ? styleWithLook(style ?? book.usualStyle, look, book.usualStyle) : style
    }, cell?.style)
  // Others get what is seen. Here, hidden rows and columns come along.
  const lines = sheetLines(book, sheet, USUAL_WIDTH)
  const seen = {
    rows: places.filter(row => lines.rows.sizeOf(row) > 0),
    columns: across.filter(column => lines.columns.sizeOf(column) > 0),
  }
  const isAllSeen = isWhole && seen.rows.length === places.length && seen.columns.length === across.length
  const shown = seen.rows.map(row =>
    seen.columns.map((column): ShownCell => {
      const cell = cells[rowAt.get(row)!]![columnAt.get(column)!]
      const style = styleOf(cell, row, column)
      if (!cell) return { style, text: '' }
      const formula = isAllSeen ? cell.formula?.text : undefined
      const text = formatValue(cell.value, cell.style.numberFormat, format).trim()
      return { value: cell.value, style, text, carried: carriedCell(cell, formula, area, book.file.record.date1904 ?? false) }
    }),
  )
  const written = shown.map(row => row.map(({ text }) => (/["\t\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text)).join('\t'))
  const merges = isWhole ? book.feature(sheet, 'merges').filter(one => containsArea(area, one)) : []
  const text = written.join('\n')
  const widthsPx = seen.columns.map(column => lines.columns.sizeOf(column))
  return {
    copied: {
      sheetId: sheet.id,
      area,
      parts,
      isCut,
      isFramed: true,
      text,
      cells,
      merges,
      links: linksIn(book, sheet, area),
      notes: book.feature(sheet, 'notes').filter(note => contains(area, note)),
      ...(!isWhole && { rows: places, columns: across }),
      steps,
    },
    html: writeHtmlTable(shown, widthsPx, seen, merges),
  }
}

/** All that is selected, where it makes one table: parts of the same rows, or of the same columns. Else the last part. */
function copiedParts({ ranges }: Selection): readonly CellArea[] {
  const [first] = ranges as [CellArea]
  const haveSameRows = ranges.every(({ startRow, endRow }) => startRow === first.startRow && endRow === first.endRow)
  const haveSameColumns = ranges.every(({ startColumn, endColumn }) => startColumn === first.startColumn && endColumn === first.endColumn)
  return haveSameRows || haveSameColumns ? ranges : ranges.slice(-1)
}

function heightOf({ startRow, endRow }: CellArea): number {
  return endRow - startRow + 1
}

function widthOf({ startColumn, endColumn }: CellArea): number {
  return endColumn - startColumn + 1
}

/** What this program has copied, with all that belongs to it. Answers why not, where cells must not be changed. */
export async function pasteCopied(editor: SheetsEditor, copied: CopiedCells, what: PasteWhat = 'all'): Promise<Refusal | undefined> {
  const { selection } = editor.snapshot
  const selected = lastRange(selection)
  const target = editor.book.usedPart(editor.sheet, selected)
  if (copied.isCut) {
    const to = { row: target.startRow, column: target.startColumn }
    return moveCells(editor, copied, to, { isCopying: false, isInserting: false })
  }
  const turn = turnOf(what)
  const isHidden = filteredOut(editor.book, editor.sheet)
  const rowAt = shownRowsFrom(target.startRow, isHidden)
  const seen = (range: CellArea): number =>
    isHidden ? placesIn(target.startRow, target.endRow).filter(row => !isHidden(row)).length : heightOf(range)
  const [height, width] = turn(copied.cells.length, copied.columns?.length ?? widthOf(copied.area))
  const isAlone = isOnlyCell(selection, editor.book.feature(editor.sheet, 'merges'))
  // A selection that the copied cells fit into several times is filled with them. Of rows, their first cells are enough, and of columns.
  const rowsSeen = seen(selected)
  const fitsInto = (selectedLines: number, lines: number): boolean => selectedLines === 1 || selectedLines % lines === 0
  const size = Math.max(heightOf(target), height) * Math.max(widthOf(target), width)
  const fits = rowsSeen > 0 && fitsInto(rowsSeen, height) && fitsInto(widthOf(selected), width) && size <= MOST_CELLS
  const isFilled = fits && !isAlone
  const [timesDown, timesAcross] = isFilled ? [Math.ceil(seen(target) / height), Math.ceil(widthOf(target) / width)] : [1, 1]
  const pasted = areaOf(
    { row: target.startRow, column: target.startColumn },
    { row: rowAt(timesDown * height - 1), column: target.startColumn + timesAcross * width - 1 },
  )
  const refusal = refusalOf(editor, [pasted])
  if (refusal) return refusal
  const blocks: CellEdit[][] = []
  const notes: Note[] = []
  for (let down = 0; down < timesDown; down++) {
    for (let across = 0; across < timesAcross; across++) {
      const placeAt = (row: number, column: number): Place => ({
        row: rowAt(down * height + row),
        column: target.startColumn + across * width + column,
      })
      blocks.push(pastedAt(editor, copied, placeAt, what, pasted))
      if (what === 'all' || what === 'transposed') notes.push(...notesAt(copied, (row, column) => placeAt(...turn(row, column))))
    }
  }
  const placed = (atRow: number, atColumn: number): Place => {
    const [row, column] = turn(atRow - copied.area.startRow, atColumn - copied.area.startColumn)
    return { row: rowAt(row), column: target.startColumn + column }
  }
  const moved = copied.merges.map(({ startRow, endRow, startColumn, endColumn }) =>
    areaOf(placed(startRow, startColumn), placed(endRow, endColumn)),
  )
  const joined = what === 'all' || what === 'transposed' ? mergeable(editor.book, editor.sheet, moved) : []
  const isOne = height === 1 && width === 1
  const land = landingOf(editor.book.workbook, copied, {
    rows: placesIn(0, timesDown * height - 1).map(rowAt),
    columns: placesIn(target.startColumn, pasted.endColumn),
  })
  editor.edit(
    workbook => {
      const cells = withPasted(editor, workbook, blocks.flat(), { pasted, isOne, joined })
      const isCovered = coveredIn(isOne ? editor.book.feature(editor.sheet, 'merges') : [])
      const filled = withCopiedNotes(
        editor.book,
        cells,
        editor.sheet,
        notes.filter(note => !isCovered(note)),
      )
      const source = editor.book.workbook.sheets.find(({ id }) => id === copied.sheetId)
      if (!source || (what !== 'all' && what !== 'formats')) return filled
      return withCarriedRules(editor.book, filled, { source, target: editor.sheet, land, isOfFormats: what === 'formats' })
    },
    { selection: { active: { row: pasted.startRow, column: pasted.startColumn }, ranges: [pasted] } },
  )
  return undefined
}

/** Where copied cells come to lie, which may be there several times. Rows may have come between them since they were copied. */
function landingOf(
  workbook: Workbook,
  { sheetId, area, rows, columns, steps }: CopiedCells,
  to: { rows: readonly number[]; columns: readonly number[] },
): (area: CellArea) => CellArea[] {
  const { place } = followerOf(workbook.steps.slice(steps), sheetId)
  const rowsNow = (rows ?? placesIn(area.startRow, area.endRow)).map(row => place({ row, column: area.startColumn })?.row)
  const columnsNow = (columns ?? placesIn(area.startColumn, area.endColumn)).map(column => place({ row: area.startRow, column })?.column)
  const landed = (targets: readonly number[], sources: readonly (number | undefined)[], from: number, last: number): number[] =>
    targets.filter((_, at) => {
      const source = sources[at % sources.length]
      return source !== undefined && source >= from && source <= last
    })
  return ({ startRow, endRow, startColumn, endColumn }) =>
    stretchesOf(landed(to.rows, rowsNow, startRow, endRow)).flatMap(([top, bottom]) =>
      stretchesOf(landed(to.columns, columnsNow, startColumn, endColumn)).map(([left, right]) =>
        areaOf({ row: top, column: left }, { row: bottom, column: right }),
      ),
    )
}

/**
 * Nothing that is pasted hides behind merged cells, where sums would count it. One value goes into each of them as a whole; of several
 * they come apart. `joined` are merged cells that are pasted.
 */
function withPasted(
  { book, sheet }: SheetsEditor,
  workbook: Workbook,
  edits: readonly CellEdit[],
  { pasted, isOne = edits.length === 1, joined = [] }: { pasted: CellArea; isOne?: boolean; joined?: readonly CellArea[] },
): Workbook {
  const merged = book.feature(sheet, 'merges')
  const isCovered = coveredIn(merged.filter(area => overlaps(area, pasted)))
  if (isOne) {
    return editCells(
      workbook,
      sheet.id,
      edits.filter(edit => !isCovered(edit)),
    )
  }
  const hidden = edits.filter(edit => (edit.content?.formula ?? edit.content?.value ?? null) !== null && isCovered(edit))
  const left = merged.filter(area => !joined.some(one => overlaps(one, area)) && !hidden.some(place => contains(area, place)))
  const filled = editCells(workbook, sheet.id, edits)
  return left.length === merged.length && joined.length === 0 ? filled : withFeature(filled, sheet.id, 'merges', [...left, ...joined])
}

/**
 * What another program has copied, in the same way. A table brings its formats, a text its lines and tabs. `isAnywhere`: also into rows that
 * a filter hides.
 */
export function pasteForeign(
  editor: SheetsEditor,
  { html, text }: { html: string; text: string },
  usual: TypingRules,
  { what = 'all', isAnywhere = false }: { what?: PasteWhat; isAnywhere?: boolean } = {},
): Refusal | undefined {
  const { startRow, startColumn } = lastRange(editor.snapshot.selection)
  const rowAt = shownRowsFrom(startRow, isAnywhere ? undefined : filteredOut(editor.book, editor.sheet))
  const start = { row: startRow, column: startColumn }
  const isStyled = what !== 'values' && what !== 'formulas'
  const table = readHtmlTable(html)
  // A picture, say, or nothing at all.
  if (!table && text === '') return undefined
  const rows: PastedCell[][] = table ?? readLines(text).map(line => line.map(field => ({ text: field, style: undefined })))
  if (rows.length === 0) return undefined
  const rules = writingIn(
    rows.flat().map(cell => cell.text),
    usual,
  )
  const turn = turnOf(what)
  const formats = new Map<string, string>()
  const newFormat = (place: Place): string | undefined => formats.get(placeKey(place))
  const edits = rows.flatMap((cells, row) =>
    cells.map((cell, column): CellEdit => {
      const [down, across] = turn(row, column)
      const place = { row: rowAt(down), column: startColumn + across }
      const carried = cell.carried === undefined ? exactCell(cell, rules) : readCarriedCell(cell.carried, rules.date1904)
      const code = (isStyled && cell.style?.numberFormat) || editor.book.cell(editor.sheet, place).style.numberFormat
      const { value, formula, numberFormat } = carried
        ? carriedContent(carried, { row: place.row - down, column: startColumn }, what)
        : readPasted(cell.text, rules, editor, place, { code, newFormat })
      if (numberFormat) formats.set(placeKey(place), numberFormat)
      // As when they are typed: else the lines would run into one.
      const hasLines = typeof value === 'string' && value.includes('\n')
      const style = { ...(isStyled && cell.style), ...(numberFormat && { numberFormat }), ...(hasLines && { wrapText: true }) }
      const content =
        formula === undefined ? { value } : { value: null, formula: { text: formula, steps: editor.book.workbook.steps.length } }
      return { ...place, ...(!(table && what === 'formats') && { content }), ...(Object.keys(style).length > 0 && { style }) }
    }),
  )
  const [height, width] = turn(
    rows.length,
    rows.reduce((most, { length }) => Math.max(most, length), 0),
  )
  const pasted = { startRow, startColumn, endRow: rowAt(height - 1), endColumn: startColumn + width - 1 }
  const spans = rows.flatMap((cells, row) =>
    cells.flatMap(({ span }, column) => {
      if (!span || !isStyled) return []
      const [[top, left], [bottom, right]] = [turn(row, column), turn(row + span[0] - 1, column + span[1] - 1)]
      return areaOf({ row: rowAt(top), column: startColumn + left }, { row: rowAt(bottom), column: startColumn + right })
    }),
  )
  const joined = what === 'formats' ? [] : mergeable(editor.book, editor.sheet, spans)
  const refusal = refusalOf(editor, [pasted]) ?? (edits.some(({ content }) => isTooLong(content?.value)) ? 'too-long' : undefined)
  if (!refusal)
    editor.edit(workbook => withPasted(editor, workbook, edits, { pasted, joined }), { selection: { active: start, ranges: [pasted] } })
  return refusal
}

/** What only looks like a formula is a text: a file with it could not be calculated anywhere. `code` is the format that the cell has. */
function readPasted(
  text: string,
  rules: TypingRules,
  { book, sheet }: SheetsEditor,
  place: Place,
  { code, newFormat }: { code: string | undefined; newFormat: (place: Place) => string | undefined },
): TypedValue {
  if (isCode(text, rules)) return { value: text }
  const typed = readTyped(text, rules, code)
  if (typed.formula === undefined) {
    // A date among dates looks as they do: other countries would read "1/2" beside "03/01".
    const isUsual = code !== undefined && typed.numberFormat !== undefined && kindOf(code) === kindOf(typed.numberFormat)
    return isUsual ? { ...typed, numberFormat: formatAfterEntry(typed, code) ?? code } : typed
  }
  const { formula, fault } = readFormula(`=${typed.formula}`, book, sheet, place)
  if (fault) return { value: text }
  const numberFormat = code === undefined ? formatOfResult(book, sheet.id, formula.slice(1), { ...rules, newFormat }) : undefined
  return { ...typed, formula: formula.slice(1), ...(numberFormat && { numberFormat }) }
}

function kindOf(code: string): 'date' | 'share' | 'number' {
  return isDateFormat(code) ? 'date' : code.includes('%') ? 'share' : 'number'
}

/** Some programs tell the number without its format. */
function exactCell({ exact, text }: PastedCell, rules: TypingRules): CarriedCell | undefined {
  if (!exact) return undefined
  const told = exact.numberFormat ?? (typeof exact.value === 'number' ? readTyped(text, rules).numberFormat : undefined)
  // In the order that he knows: "03/04/2026" is another day to others.
  const numberFormat = told !== undefined && DATE_IN_NUMBERS.test(told) ? rules.shortDate : told
  return countedFrom({ ...exact, ...(numberFormat && { numberFormat }) }, rules.date1904)
}

function carriedContent({ value, formula, numberFormat = 'General' }: CarriedCell, { row, column }: Place, what: PasteWhat): TypedValue {
  const isCounted = formula !== undefined && (what === 'all' || what === 'formulas')
  const isFormatted = what !== 'values' && what !== 'formulas'
  return { value, ...(isFormatted && { numberFormat }), ...(isCounted && { formula: shiftedFormula(formula, row, column) }) }
}

function pastedAt(
  editor: SheetsEditor,
  copied: CopiedCells,
  placeAt: (row: number, column: number) => Place,
  what: PasteWhat,
  pasted: CellArea,
): CellEdit[] {
  const { workbook } = editor.book
  const { sheetId, area, cells, links, rows, columns, steps } = copied
  const outside = outsideTables(editor, copied, pasted)
  const follower = followerOf(workbook.steps.slice(steps), sheetId)
  const edits: CellEdit[] = []
  const turn = turnOf(what)
  for (const [row, ofRow] of cells.entries()) {
    for (const [column, cell] of ofRow.entries()) {
      const to = placeAt(...turn(row, column))
      const from = { row: rows?.[row] ?? area.startRow + row, column: columns?.[column] ?? area.startColumn + column }
      const now = follower.place(from) ?? from
      const content = what === 'formats' ? undefined : contentOf(workbook, sheetId, cell && outside(cell, now, to), now, to, what)
      const isStyled = cell && what !== 'values' && what !== 'formulas'
      const link = isStyled && what !== 'formats' ? links.get(placeKey(from)) : undefined
      edits.push({ ...to, content, ...(isStyled && { isStyleReset: true, style: styleEditOf(cell.style) }), ...(link && { link }) })
    }
  }
  return edits
}

function notesAt({ area, notes, rows, columns }: CopiedCells, placeAt: (row: number, column: number) => Place): Note[] {
  return notes.flatMap(note => {
    const row = rows ? rows.indexOf(note.row) : note.row - area.startRow
    const column = columns ? columns.indexOf(note.column) : note.column - area.startColumn
    return row < 0 || column < 0 ? [] : copiedNote(note, placeAt(row, column))
  })
}

/**
 * What a formula reads of its own row of a table, it goes on reading of its row among the pasted cells. Where that was not copied, its result
 * comes. Rows that are pasted below a table will be its own.
 */
function outsideTables(
  { book, sheet }: SheetsEditor,
  { sheetId, area, steps }: CopiedCells,
  pasted: CellArea,
): (cell: Cell, from: Place, to: Place) => Cell {
  const { workbook } = book
  const source = workbook.sheets.find(({ id }) => id === sheetId)
  const tables = source ? book.feature(source, 'tables') : []
  const copiedNow = followerOf(workbook.steps.slice(steps), sheetId).area(area) ?? area
  const isIn = ({ startRow, endRow, startColumn, endColumn }: CellArea, { row, column }: Place): boolean =>
    source === sheet && row > startRow && (row <= endRow || pasted.startRow <= endRow + 1) && column >= startColumn && column <= endColumn
  return (cell, from, to) => {
    if (!cell.formula || tables.length === 0) return cell
    const text = formulaNow(cell.formula, workbook.steps, sheetId)
    const written = withCellsOfOwnRow(text, tables, from.row, range => !isIn(range, to), copiedNow)
    // Beside its table, it has a row there.
    const hasRow =
      source === sheet && tables.some(({ range }) => contains(range, from) && to.row > range.startRow && to.row <= range.endRow)
    if (written === text || (written === undefined && hasRow)) return cell
    const { formula: _, ...result } = cell
    return written === undefined ? result : { ...result, formula: { text: written, steps: workbook.steps.length } }
  }
}

/** Rows become columns, if so. */
function turnOf(what: PasteWhat): (row: number, column: number) => [number, number] {
  return (row, column) => (what === 'transposed' ? [column, row] : [row, column])
}

/** `sheetId` and `from` tell where the cell is now that was copied. */
function contentOf(
  workbook: Workbook,
  sheetId: string,
  cell: Cell | undefined,
  from: Place,
  to: Place,
  what: PasteWhat,
): NonNullable<CellEdit['content']> {
  if (!cell) return { value: null }
  if (what === 'values') return { value: cell.value }
  if (what !== 'transposed' || !cell.formula) return copiedContent(workbook, sheetId, cell, from, to)
  const { steps } = workbook
  return { value: null, formula: { text: transposedFormula(formulaNow(cell.formula, steps, sheetId), from, to), steps: steps.length } }
}

/** Tabs part cells; quotes hold what has tabs or line breaks in it. */
function readLines(text: string): string[][] {
  const rows: string[][] = [[]]
  for (const [, quoted, plain, end] of text
    .replace(/\r\n?/g, '\n')
    .replace(/\n$/, '')
    .matchAll(/(?:"((?:[^"]|"")*)"(?=[\t\n]|$)|([^\t\n]*))(\t|\n|$)/g)) {
    rows.at(-1)!.push(quoted === undefined ? plain! : quoted.replaceAll('""', '"'))
    if (end === '\n') rows.push([])
    if (end === '') break
  }
  return rows
}
