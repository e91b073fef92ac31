// Whole rows and columns: inserted, deleted, hidden, grouped, and made as large as what they hold.

import { LAST_COLUMN, LAST_ROW, type CellArea, type WorkbookStyleEdit } from '../../../main/xlsx/contract'
import { columnNamesFor, commonPart, pxToCharacters } from '../../../main/xlsx/package'
import { readRows } from '../book/read-cells'
import { styleEditOf } from '../book/styles'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { SheetCells } from '../formula/cell-ranges'
import { filteredOut, filtersOf } from '../book/filters-now'
import { cellText, rowHeightFor, wholeWidth } from '../grid/cell-text'
import type { Grid } from '../grid/grid'
import { CELL_BUTTON_PX, PADDING } from '../grid/paint-text'
import { pxToPoints } from '../grid/sheet-lines'
import { editCells, type CellEdit } from '../model/edits/cells'
import { insertLines, lineLook, removeLines, setLineLook, type Lines } from '../model/edits/lines'
import { areaOf, isWholeColumns, placesIn, stretchesOf } from '../model/selection'
import { filteredRange } from '../model/features/tables'
import { formulaNow } from '../model/steps'
import type { Workbook } from '../model/workbook'
import { withCarriedRules } from './carried-rules'
import { copiedContent } from './fill'
import { sizeByHand } from './grown-lines'
import type { Refusal } from './guard'
import { lengthenSums } from './longer-sums'
import { leaveFilteredRow } from './selected-cells'
import { formulasWithout, withFormulas, withoutGoneSources } from './rewritten-formulas'

/** Rows, unless whole columns are selected. */
export function selectedLines({ snapshot }: SheetsEditor): { lines: Lines; spans: [from: number, to: number][] } {
  const { ranges } = snapshot.selection
  // A single range that isn't of whole columns makes all of them count as rows.
  const lines = ranges.every(isWholeColumns) ? 'columns' : 'rows'
  const spans = ranges.map((range): [number, number] =>
    lines === 'rows' ? [range.startRow, range.endRow] : [range.startColumn, range.endColumn],
  )
  return { lines, spans: joined(spans) }
}

/**
 * As many as are selected, before each selected stretch. They look like the row or column before them, and have the formulas of their table.
 * Answers why not.
 */
export function insertSelected(editor: SheetsEditor, lines = selectedLines(editor).lines): Refusal | undefined {
  // `sheet` stays as it was before the edit. Looks, sizes and formulas are read from it by old
  // places, while `now` takes up the new lines.
  const { sheet, snapshot } = editor
  const { sheetId } = snapshot
  const spans = spansOf(editor, lines)
  if (pushesOut(editor, lines, spans)) return 'no-room'
  // From the last stretch to the first, so that an insertion doesn't shift the stretches still to
  // come: for 1 and 3, inserting at 3 first leaves 1 where it was.
  editor.edit(workbook =>
    spans.toReversed().reduce((now, [from, to]) => {
      const looks = from === 0 ? [] : looksOfLine(editor, lines, from - 1)
      const edits = looks.flatMap(({ at, style }) =>
        Array.from({ length: Math.min(MOST_STYLED, to - from + 1) }, (_, index) =>
          lines === 'rows' ? { row: from + index, column: at, style } : { row: at, column: from + index, style },
        ),
      )
      const size = from === 0 ? undefined : sizeByHand(editor, sheet, lines, sheet[lines].idAt(from - 1))
      const added = insertLines(now, sheetId, lines, from, to - from + 1)
      const inserted = size ? setLineLook(added, sheetId, lines, from, to, { size }) : added
      // Gets the workbook with the lines already in it, because the copied formulas have to be
      // written for the places after the insertion.
      const formulas = lines === 'rows' ? tableFormulas(editor, inserted, from, to) : newHeaders(editor, from, to)
      return editCells(editCells(inserted, sheetId, edits), sheetId, formulas)
    }, workbook),
  )
  return undefined
}

/** The same in one step with what the lists around the new lines have. */
export async function insertIntoLists(editor: SheetsEditor, lines = selectedLines(editor).lines): Promise<Refusal | undefined> {
  const { sheetId } = editor.snapshot
  // Read before the insertion, so these are places of the old sheet.
  const spans = spansOf(editor, lines)
  // An empty object that only serves as a mark: edits made under it belong together, and `join`
  // makes them one step to undo.
  const whole = {}
  const refusal = await editor.editAsPart(whole, async () => {
    const refused = insertSelected(editor, lines)
    if (refused) return refused
    // How many lines the earlier stretches have added. For stretches 1 and 3 of one line each, the
    // new lines end up at 1 and, moved by one, at 4.
    let before = 0
    for (const [from, to] of spans) {
      await takeIntoLists(editor, { sheetId, area: areaOfLines(lines, from + before, to + before) })
      before += to - from + 1
    }
    return undefined
  })
  editor.join(whole)
  return refusal
}

/** New rows have the rules of the one above them, and the sums of a list count its new lines. */
export async function takeIntoLists(editor: SheetsEditor, added: SheetCells): Promise<void> {
  const { area } = added
  if (!isWholeColumns(area)) {
    const sheet = editor.book.sheet(added.sheetId)
    // The row whose rules are carried on. For rows inserted at the very top it is -1, which no
    // range of cells contains.
    const above = { ...area, startRow: area.startRow - 1, endRow: area.startRow - 1 }
    // Keeps the columns of the rule and takes the new rows. A rule on C2:D9 with new rows 5 and 6
    // gives C5:D6, as row 4 lies in it.
    const land = (range: CellArea): CellArea[] => {
      const part = commonPart(range, above)
      return part ? [{ ...part, startRow: area.startRow, endRow: area.endRow }] : []
    }
    editor.edit(workbook => withCarriedRules(editor.book, workbook, { source: sheet, target: sheet, land }))
  }
  // Also for new columns, which get no rules carried from a neighbour.
  await lengthenSums(editor, added)
}

function areaOfLines(lines: Lines, from: number, to: number): CellArea {
  return lines === 'rows'
    ? { startRow: from, endRow: to, startColumn: 0, endColumn: LAST_COLUMN }
    : { startRow: 0, endRow: LAST_ROW, startColumn: from, endColumn: to }
}

/** New columns of a table are called as the file will call them. */
function newHeaders({ book, sheet }: SheetsEditor, from: number, to: number): CellEdit[] {
  return book.feature(sheet, 'tables').flatMap(({ range, headerRowCount, columns = [] }) => {
    // Only columns strictly inside the table get names. Inserted at its first column they push the
    // whole table aside, and after its last one they lie outside.
    if (headerRowCount === 0 || from <= range.startColumn || from > range.endColumn) return []
    // Empty strings hold the places of the new columns. For a table in B:D and two new columns at
    // places 2 and 3, they go in at 1, and `slice(1, 3)` takes out the names given to them.
    const names = columns.toSpliced(from - range.startColumn, 0, ...Array<string>(to - from + 1).fill(''))
    const added = columnNamesFor(names, names).slice(from - range.startColumn, to + 1 - range.startColumn)
    return added.map((value, at) => ({ row: range.startRow, column: from + at, content: { value } }))
  })
}

/** Those that the columns of a table have in the two rows around the new ones, or in the last two when these come before its totals. */
function tableFormulas({ book, sheet }: SheetsEditor, inserted: Workbook, from: number, to: number): CellEdit[] {
  const count = Math.min(MOST_STYLED, to - from + 1)
  return book.feature(sheet, 'tables').flatMap(table => {
    const { startRow, endRow, startColumn, endColumn } = filteredRange(table)
    // Before the first of these rows the table only moves, and past its end the new rows aren't
    // part of it. `endRow + 1` is still allowed where totals follow, as the new rows then come
    // between the last entry and the totals.
    if (from <= startRow || from > table.range.endRow || from > endRow + 1) return []
    const isFirst = from === startRow + 1
    const isLast = from > endRow
    return Array.from({ length: endColumn - startColumn + 1 }, (_, at) => startColumn + at).flatMap((column): CellEdit[] => {
      // The rows below have moved by now.
      const [source, row] = isFirst ? [from, to + 1] : [from - 1, from - 1]
      const [other, otherRow] = isLast ? [from - 2, from - 2] : [from, to + 1]
      // `source` and `other` are places in the old sheet; `row` and `otherRow` are where the same
      // cells stand after the insertion. What was at `from` is now at `to + 1`.
      const [cell, neighbour] = [book.cell(sheet, { row: source, column }), book.cell(sheet, { row: other, column })]
      const copied = (target: number): NonNullable<CellEdit['content']> =>
        copiedContent(inserted, sheet.id, cell, { row, column }, { row: target, column })
      // With new rows first, or after a single entry, there is no second row to compare with, and
      // the one formula is enough.
      const isAlone = isFirst || (isLast && other <= startRow)
      // Formulas count as the same when the one, copied to the other's row, reads as the other
      // does after the insertion. `A3*B3` beside `A4*B4` is carried on, beside `A4*2` it isn't, so
      // a formula that stands only in one row doesn't spread.
      const isSame =
        isAlone || (neighbour.formula && copied(otherRow).formula?.text === formulaNow(neighbour.formula, inserted.steps, sheet.id))
      if (!cell.formula || !isSame) return []
      return Array.from({ length: count }, (_row, index) => ({ row: from + index, column, content: copied(from + index) }))
    })
  })
}

/** The formats of the cells along a row or column, but for those that are as everywhere. */
function looksOfLine({ book, sheet }: SheetsEditor, lines: Lines, place: number): { at: number; style: WorkbookStyleEdit }[] {
  const { endRow, endColumn } = book.usedArea(sheet)
  const usual = book.usualStyle
  const looks: { at: number; style: WorkbookStyleEdit }[] = []
  for (let at = 0; at <= Math.min(MOST_STYLED, lines === 'rows' ? endColumn : endRow); at++) {
    const { style } = book.cell(sheet, lines === 'rows' ? { row: place, column: at } : { row: at, column: place })
    // Compared as objects: cells that share the usual style are passed over without working out an
    // edit.
    const edit = style === usual ? undefined : styleEditOf(style)
    if (edit) looks.push({ at, style: edit })
  }
  return looks
}

/** More new lines, or longer ones, begin without a format of their own. */
const MOST_STYLED = 500

/** Rows that a filter hides stay. */
export async function deleteSelected(editor: SheetsEditor, lines = selectedLines(editor).lines): Promise<void> {
  // The waiting, for formulas that are read from the file, is done before the edit, so the
  // deletion itself is one step.
  const { remove } = await deletionOf(editor, editor.snapshot.sheetId, lines, spansOf(editor, lines))
  editor.edit(remove)
  // Other rows have come into the place of the deleted ones, and the active cell may now be in one
  // that a filter hides.
  leaveFilteredRow(editor)
}

/**
 * Prepared before anything changes, so that a caller can look at `orphans` first and apply
 * `remove` within an edit of its own.
 */
export interface Deletion {
  remove: (workbook: Workbook) => Workbook
  /** Formulas elsewhere that lose cells which they name. */
  orphans: readonly SheetCells[]
}

/** `isAnywhere`: also rows that a filter hides. */
export async function deletionOf(
  editor: SheetsEditor,
  sheetId: string,
  lines: Lines,
  selected: readonly [from: number, to: number][],
  isAnywhere = false,
): Promise<Deletion> {
  const sheet = editor.book.sheet(sheetId)
  const isHidden = lines === 'rows' && !isAnywhere ? filteredOut(editor.book, sheet) : undefined
  // Rows 1 to 4 with 2 hidden become the stretches 1 and 3 to 4. `selected` must be in order and
  // without overlaps, because lines are removed from the end by these places.
  const spans = isHidden ? selected.flatMap(([from, to]) => stretchesOf(placesIn(from, to).filter(place => !isHidden(place)))) : selected
  const isGone = ({ startRow, endRow, startColumn, endColumn }: CellArea): boolean => {
    const [start, end] = lines === 'rows' ? [startRow, endRow] : [startColumn, endColumn]
    // Only what lies wholly within one stretch is gone; an area that sticks out merely shrinks.
    // Neighbouring stretches must therefore come joined: 1 to 2 and 3 to 4 apart wouldn't contain
    // an area from 1 to 4.
    return spans.some(([from, to]) => start >= from && end <= to)
  }
  const rewritten = await formulasWithout(editor, sheet, isGone)
  // Formulas that are deleted along with the cells they name lose nothing that anybody would miss,
  // so they are left out.
  const orphans = rewritten
    .flatMap(({ sheetId: home, edits }) => edits.map(cell => ({ sheetId: home, area: areaOf(cell, cell) })))
    .filter(({ sheetId: home, area }) => home !== sheetId || !isGone(area))
  const remove = (workbook: Workbook): Workbook => {
    // Before any line is removed, since `isGone` and the rewritten formulas go by the old places.
    // Afterwards a reference to a deleted cell could no longer be told from one to its successor.
    const without = withoutGoneSources(editor.book, withFormulas(workbook, rewritten), sheet, lines, isGone)
    return spans.toReversed().reduce((now, [from, to]) => removeLines(now, sheetId, lines, from, to - from + 1), without)
  }
  return { remove, orphans }
}

export function setHidden(editor: SheetsEditor, isHidden: boolean, lines = selectedLines(editor).lines): void {
  const { sheetId } = editor.snapshot
  const spans = spansOf(editor, lines)
  editor.edit(workbook => spans.reduce((now, [from, to]) => setLineLook(now, sheetId, lines, from, to, { isHidden }), workbook))
}

export function changeLevel(editor: SheetsEditor, step: 1 | -1): void {
  const { sheetId } = editor.snapshot
  const { lines, spans } = selectedLines(editor)
  // Line by line, as each may have another level to start from. Of a longer stretch only the first
  // 10,000 change.
  const places = spans.flatMap(([from, to]) => Array.from({ length: Math.min(MOST_GROUPED, to - from + 1) }, (_, at) => from + at))
  editor.edit(workbook =>
    places.reduce((now, place) => {
      // Kept between 0 and 7: a line at 7 stays there on a further step in, one at 0 on a step
      // out.
      const level = Math.min(MOST_LEVELS, Math.max(0, levelAt(editor, lines, place) + step))
      return setLineLook(now, sheetId, lines, place, place, { level })
    }, workbook),
  )
}

const MOST_LEVELS = 7
const MOST_GROUPED = 10_000

/** The level of the line's group; 0 outside of groups. */
function levelAt({ book, sheet }: SheetsEditor, lines: Lines, place: number): number {
  const id = sheet[lines].idAt(place)
  const changed = lineLook(sheet, lines, id)?.level
  // A level of 0 set here counts too; otherwise a line taken out of its group would fall back to
  // the level in the file.
  if (changed !== undefined) return changed
  const inFile = book.fileSheet(sheet)
  const span =
    lines === 'rows'
      ? inFile?.rows.find(({ startRow, endRow }) => id >= startRow && id <= endRow)
      : inFile?.record.columnWidths.find(({ startColumn, endColumn }) => id >= startColumn && id <= endColumn)
  return span?.outlineLevel ?? 0
}

/** As wide as their longest text, or as high as their highest. */
export async function fitLines(editor: SheetsEditor, grid: Grid, lines: Lines, from: number, to: number): Promise<void> {
  const { book, sheet, format, snapshot } = editor
  const sizes = new Map<number, number>()
  const area = areaOfLines(lines, from, to)
  const { columns } = grid.linesOf(sheet)
  const merged = book.feature(sheet, 'merges')
  const headers = filtersOf(book, sheet).map(({ range }) => range)
  for await (const { row, cells } of readRows(editor, sheet, area)) {
    for (const { column, cell } of cells) {
      if (merged.some(one => row >= one.startRow && row <= one.endRow && column >= one.startColumn && column <= one.endColumn)) continue
      const isWrapped = cell.style.wrapText
      // For the width of a column, text that doesn't wrap is measured without a limit. For the
      // height of a row the present width of the column decides where lines break.
      const room = isWrapped || lines === 'rows' ? columns.sizeOf(column) - 2 * PADDING : Infinity
      const text = cellText(cell, { measure: grid.measure, zoom: 1, format, room, isWrapped })
      // Wrapped text fits itself to any width, so it has no say in how wide a column should be.
      if (!text || (lines === 'columns' && isWrapped)) continue
      const place = lines === 'rows' ? row : column
      const hasButton = headers.some(one => row === one.startRow && column >= one.startColumn && column <= one.endColumn)
      // In the first row of a filter the button needs room beside the text, or it would cover its
      // end.
      const width = wholeWidth(text) + 2 * PADDING + 2 + (hasButton ? CELL_BUTTON_PX : 0)
      const size = lines === 'rows' ? rowHeightFor(text, cell.style) : width
      sizes.set(place, Math.max(sizes.get(place) ?? 0, size))
    }
  }
  editor.edit(workbook => {
    let next = workbook
    // Lines in which nothing was measured aren't in `sizes` and keep the size they have.
    for (const [place, px] of sizes) {
      const size = lines === 'rows' ? pxToPoints(Math.ceil(px)) : pxToCharacters(Math.ceil(px), grid.widthUnit)
      // `isFitted` tells this size from one set by hand, so that rows may still grow with later
      // text. The sheet is the one from before the reading, whichever is shown by now.
      next = setLineLook(next, snapshot.sheetId, lines, place, place, { size, isHidden: false, isFitted: true })
    }
    return next
  })
}

function spansOf(editor: SheetsEditor, lines: Lines): [number, number][] {
  const { ranges } = editor.snapshot.selection
  return joined(ranges.map(range => (lines === 'rows' ? [range.startRow, range.endRow] : [range.startColumn, range.endColumn])))
}

/** Cells that hold something must not fall off the sheet, but formats may. Of those that are still to come a save tells. */
function pushesOut({ book, sheet }: SheetsEditor, lines: Lines, spans: readonly [number, number][]): boolean {
  const count = spans.reduce((sum, [from, to]) => sum + to - from + 1, 0)
  const { endRow, endColumn } = book.usedArea(sheet)
  // All new lines together push the last `count` lines off. With 3 new rows, these are `LAST_ROW -
  // 2` to `LAST_ROW`. The loops end with the used area, so on a usual sheet they have nothing to
  // look at.
  const [startRow, startColumn] = lines === 'rows' ? [LAST_ROW + 1 - count, 0] : [0, LAST_COLUMN + 1 - count]
  for (let row = Math.max(0, startRow); row <= endRow; row++) {
    for (let column = Math.max(0, startColumn); column <= endColumn; column++) {
      const { value, formula } = book.cell(sheet, { row, column })
      // Compared with `null`, as 0 and an empty text are values too. A formula counts even before
      // it has a result.
      if (value !== null || formula) return true
    }
  }
  return false
}

function joined(spans: readonly [number, number][]): [number, number][] {
  const all: [number, number][] = []
  // Sorted by their starts, a stretch can only touch the one before it. Ends are included: 1 to 2
  // and 3 to 4 become 1 to 4, while 1 and 3 stay apart.
  for (const [from, to] of spans.toSorted(([a], [b]) => a - b)) {
    const last = all.at(-1)
    // The larger end is kept, because a stretch may lie inside the one before it, such as 2 to 3
    // in 1 to 9.
    if (last && from <= last[1] + 1) last[1] = Math.max(last[1], to)
    else all.push([from, to])
  }
  return all
}
