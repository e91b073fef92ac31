// Cells filled from those beside them: by the handle, and by Ctrl+D and Ctrl+R.

import type { CellArea } from '../../../main/xlsx/contract'
import { commonPart, overlaps } from '../../../main/xlsx/package'
import { DAYS_TO_1904, getUiLang } from '../../../common'
import type { Cell } from '../book/book'
import { filledCells } from '../book/filled-cells'
import { readEntered, type EnteredCell } from '../book/read-cells'
import { isDateFormat, monthsApart, styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut } from '../book/filters-now'
import { movedFormula } from '../formula/references'
import { dataBlock } from '../selection/moves'
import { editCells, type CellEdit } from '../model/edits/cells'
import { filteredRange, type SheetTable } from '../model/features/tables'
import { formulaNow, type Place } from '../model/steps'
import type { Workbook } from '../model/workbook'
import { coveredIn, lastRange, placesIn, stretchesOf } from '../model/selection'
import { withCarriedRules } from './carried-rules'
import { continuationOf, type Continuation } from './series'

/**
 * Turns the cells of a source area into edits for the rest of a target area, and takes the rules
 * of the source cells along. Handle and neighbour fills go through `fillArea`, edge fills through
 * `fillFromEdge`; both let `fillAlong` collect the edits and `withFilled` wrap them into a single
 * change of the workbook. Reading comes first and is awaited, so the workbook is changed in one go
 * at the end. `sourceIndex` is shared by edits and rules, which keeps both on the same repeating
 * pattern.
 */
type How = 'copied' | 'continued' | 'turned'

/**
 * `to` holds `from` and goes on in one direction. A smaller `to` clears what is left out. `isTurned` copies what would go on, and counts on
 * from a single number, which would be copied.
 */
export async function fillArea(editor: SheetsEditor, from: CellArea, to: CellArea, isTurned: boolean): Promise<void> {
  const { selection } = editor.snapshot
  const isDown = to.startColumn === from.startColumn && to.endColumn === from.endColumn
  const edits = await fillAlong(editor, from, to, isDown ? 'row' : 'column', isTurned ? 'turned' : 'continued')
  // Without edits the selection stays as it is, too; otherwise it grows to `to` while the active
  // cell keeps its place.
  if (edits.length === 0) return
  const filled = withFilled(editor, edits, from, to, isDown ? 'row' : 'column')
  editor.edit(filled, { selection: { active: selection.active, ranges: [to] } })
}

/** As far down as the table or the list reaches in which the selection lies, or beside it, whatever cells of it are empty. */
export async function fillBesideNeighbour(editor: SheetsEditor): Promise<void> {
  const { book, sheet, snapshot } = editor
  const range = lastRange(snapshot.selection)
  // A table counts when it overlaps the columns of the selection or touches them. With a table in
  // columns 2 to 4, a selection in column 5 still matches and one in column 6 does not. The last
  // selected row has to lie among the table's filtered rows.
  const table = book
    .feature(sheet, 'tables')
    .find(
      one => range.startColumn <= one.range.endColumn + 1 && range.endColumn >= one.range.startColumn - 1 && coversRow(one, range.endRow),
    )
  const endRow = table
    ? filteredRange(table).endRow
    : (await dataBlock(snapshot.selection.active, book.usedArea(sheet), filledCells(book, sheet))).endRow
  // There is nothing to do where the neighbour ends at the selection or above it, so `to` is never
  // smaller than `from` here.
  if (endRow > range.endRow) await fillArea(editor, range, { ...range, endRow }, false)
}

function coversRow(table: SheetTable, row: number): boolean {
  const { startRow, endRow } = filteredRange(table)
  return row >= startRow && row <= endRow
}

/** The first row, or column, of the selection is copied over the others; of a single one, the one before it. */
export async function fillFromEdge(editor: SheetsEditor, axis: 'row' | 'column'): Promise<void> {
  const selected = lastRange(editor.snapshot.selection)
  const range = editor.book.usedPart(editor.sheet, selected)
  const isDown = axis === 'row'
  const start = isDown ? range.startRow : range.startColumn
  // The start is compared with the end of the selection itself, not of `range`, so that several
  // selected rows still count as several if only one of them is left in `range`. With row 4 alone
  // selected, row 3 is the source and `to` covers rows 3 to 4.
  const source = start === (isDown ? selected.endRow : selected.endColumn) ? start - 1 : start
  // A single line at the very edge of the sheet has none before it to copy.
  if (source < 0) return
  const from = isDown ? { ...range, startRow: source, endRow: source } : { ...range, startColumn: source, endColumn: source }
  const to = isDown ? { ...range, startRow: source } : { ...range, startColumn: source }
  const edits = await fillAlong(editor, from, to, axis, 'copied')
  editor.edit(withFilled(editor, edits, from, to, axis))
}

/** With the rules of the cells that are continued. */
function withFilled(
  { book, sheet }: SheetsEditor,
  edits: readonly CellEdit[],
  from: CellArea,
  to: CellArea,
  axis: 'row' | 'column',
): (workbook: Workbook) => Workbook {
  // The filter knows rows only. Along columns, `line` is a column number and must not be put to
  // it.
  const isHidden = axis === 'row' ? filteredOut(book, sheet) : undefined
  const [first, last] = axis === 'row' ? [from.startRow, from.endRow] : [from.startColumn, from.endColumn]
  const [start, end] = axis === 'row' ? [to.startRow, to.endRow] : [to.startColumn, to.endColumn]
  // Answers where a rule's area lands. With source rows 0 to 1 and a target down to row 5, a rule
  // on row 0 lands on rows 2 and 4, as two areas; one on both rows lands on 2 to 5, as one area.
  const land = (area: CellArea): CellArea[] => {
    const part = commonPart(area, from)
    if (!part) return []
    const [least, most] = axis === 'row' ? [part.startRow, part.endRow] : [part.startColumn, part.endColumn]
    const lines = placesIn(start, end).filter(line => {
      const source = first + sourceIndex(line, first, last)
      return (line < first || line > last) && source >= least && source <= most && !isHidden?.(line)
    })
    return stretchesOf(lines).map(([one, other]) =>
      axis === 'row' ? { ...part, startRow: one, endRow: other } : { ...part, startColumn: one, endColumn: other },
    )
  }
  return workbook => withCarriedRules(book, editCells(workbook, sheet.id, edits), { source: sheet, target: sheet, land })
}

/** Which of the lines from `first` to `last` is repeated in another one. */
function sourceIndex(line: number, first: number, last: number): number {
  const count = last - first + 1
  const distance = line > last ? line - last - 1 : line - first
  return ((distance % count) + count) % count
}

async function fillAlong(editor: SheetsEditor, from: CellArea, to: CellArea, axis: 'row' | 'column', how: How): Promise<CellEdit[]> {
  const { book, sheet } = editor
  const isHidden = filteredOut(book, sheet)
  const isCovered = coveredIn(book.feature(sheet, 'merges').filter(area => overlaps(area, to)))
  // Filtered rows may be far from what is shown.
  const filled = new Map<string, EnteredCell>()
  for await (const { row, cells } of readEntered(book, sheet, from)) {
    for (const { column, cell } of cells) filled.set(`${row},${column}`, cell)
  }
  const [first, last] = axis === 'row' ? [from.startRow, from.endRow] : [from.startColumn, from.endColumn]
  const [start, end] = axis === 'row' ? [to.startRow, to.endRow] : [to.startColumn, to.endColumn]
  const [startAcross, endAcross] = axis === 'row' ? [from.startColumn, from.endColumn] : [from.startRow, from.endRow]
  const edits: CellEdit[] = []
  // Lines across the fill are independent: each column of a fill downwards has its own series, or
  // its own copies.
  for (let line = startAcross; line <= endAcross; line++) {
    const placeAt = (at: number): Place => (axis === 'row' ? { row: at, column: line } : { row: line, column: at })
    const sources = Array.from({ length: last - first + 1 }, (_, at): EnteredCell => {
      const place = placeAt(first + at)
      // Cells that were not read as entered still pass on their look, with no value.
      return filled.get(`${place.row},${place.column}`) ?? { value: null, style: book.cell(sheet, place).style }
    })
    // One formula among the sources is enough to have the whole line copied instead of continued.
    const next = sources.some(({ formula }) => formula) ? undefined : continuation(editor, sources, how)
    for (let at = start; at <= end; at++) {
      if (at >= first && at <= last) continue
      // Counts from the nearer end of the source: 1 right after it, -1 right before it. Skipped
      // rows count as well, so that a 5 counting on over one hidden row shows 7 in the row after
      // that.
      const distance = at > last ? at - last : at - first
      const index = sourceIndex(at, first, last)
      const source = sources[index]!
      const { row, column } = placeAt(at)
      if (isHidden?.(row) || isCovered({ row, column })) continue
      const content = next
        ? { value: next(distance) }
        : copiedContent(book.workbook, sheet.id, source, placeAt(first + index), { row, column })
      // The look comes from the repeated source cell even where the value comes from a series.
      edits.push({ row, column, content, isStyleReset: true, style: styleEditOf(source.style) })
    }
  }
  return edits
}

/** Undefined for copies. */
function continuation({ book }: SheetsEditor, sources: readonly EnteredCell[], how: How): Continuation | undefined {
  const values = sources.map(({ value = null }) => value)
  // The first source cell decides for the whole line whether it is read as dates.
  const isDate = isDateFormat(sources[0]!.style.numberFormat)
  if (how === 'continued') {
    if (!isDate) return continuationOf(values, getUiLang())
    return continuationOf(values, getUiLang(), book.file.record.date1904 ? DAYS_TO_1904 : 0, monthsApart(sources[0]!.style.numberFormat!))
  }
  const [first] = values
  // A lone 5 gives 6 and 7 after it and 4 before it. Dates, texts and several values fall through
  // to copies, as does everything with 'copied'.
  return how === 'turned' && values.length === 1 && typeof first === 'number' && !isDate ? distance => first + distance : undefined
}

/** Formulas count from their new place, which may be on another sheet than the one that they come from. */
export function copiedContent(
  { steps }: Workbook,
  sheetId: string,
  { value = null, formula, rich }: EnteredCell | Cell,
  from: Place,
  to: Place,
  move = movedFormula,
): NonNullable<CellEdit['content']> {
  if (!formula) return { value, ...(rich && { rich }) }
  // The text is first brought up to the present steps and only then moved, and is marked with
  // their number, so that later readers do not apply the same steps again. The value is left null,
  // since the old result belongs to the old place.
  return { value: null, formula: { text: move(formulaNow(formula, steps, sheetId), from, to), steps: steps.length } }
}
