// Rows grow with what is written into them, and columns with numbers and truth values, which are never shown in part, and with headers
// that get a button.

import type { CellArea } from '../../../main/xlsx/contract'
import { overlaps, pxToCharacters } from '../../../main/xlsx/package'
import { readLast, readRows, type CellsOfRow } from '../book/read-cells'
import type { Cell } from '../book/book'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filteredOut, filtersOf } from '../book/filters-now'
import { cellText, rowHeightFor, wholeWidth } from '../grid/cell-text'
import type { Grid } from '../grid/grid'
import { CELL_BUTTON_PX, PADDING } from '../grid/paint-text'
import { pxToPoints } from '../grid/sheet-lines'
import { lineLook, setLineLook, type Lines } from '../model/edits/lines'
import type { Place } from '../model/steps'
import type { Sheet, Workbook } from '../model/workbook'
import { contains } from '../model/selection'
import { withKeptSizes } from './kept-sizes'

/** More changed cells at once take too long to measure. */
const MOST_CELLS = 5_000
const MOST_COLUMNS = 200

/** With every change. Results of formulas come later, and find room then. Answers what ends it. */
export function growLines(editor: SheetsEditor, grid: Grid): () => void {
  /** Since results came last. */
  let changed: { before: Workbook; after: Workbook } | undefined
  editor.complete = (before, after) => {
    const grown = withKeptSizes(editor, grid, before, withGrownLines(editor, grid, before, after, before))
    changed = { before: withNewSheets(changed?.after === before ? changed.before : before, grown), after: grown }
    refitUnread(editor, grid, before, grown).catch(error => console.error('[sheets]', error))
    return grown
  }
  return editor.store.watch(
    ({ isCalculating }) => ({ isCalculating }),
    () => {
      const { isCalculating, workbook } = editor.snapshot
      if (isCalculating || changed?.after !== workbook) return
      const { before } = changed
      changed = undefined
      editor.amend(withKeptSizes(editor, grid, workbook, withGrownLines(editor, grid, before, workbook, workbook)))
    },
  )
}

/** A longer text is a description, and stays as it is shown. */
const MOST_TEXT_PX = 260

/**
 * Makes room for numbers, whatever width their columns have been given, and for short texts that a filled neighbour cuts off. Undefined where
 * all of them fit.
 */
export async function wideningFor(
  editor: SheetsEditor,
  grid: Grid,
  sheetId: string,
  area: CellArea,
): Promise<((workbook: Workbook) => Workbook) | undefined> {
  const sheet = editor.book.sheet(sheetId)
  const { columns } = grid.linesOf(sheet)
  // The fields of a form have the room of several columns, which belong to other fields, too.
  const fields = editor.book.feature(sheet, 'merges').filter(({ startColumn, endColumn }) => endColumn > startColumn)
  const widths = new Map<number, number>()
  let seen = 0
  for await (const { row, cells } of readRows(editor, sheet, area)) {
    for (const { column, cell } of cells) {
      if (++seen > MOST_CELLS) break
      if (fields.some(field => contains(field, { row, column }))) continue
      const isText = typeof cell.value === 'string'
      const isCut = isText && !cell.style.wrapText && editor.book.cell(sheet, { row, column: column + 1 }).value !== null
      if (isText ? !isCut : typeof cell.value !== 'number' || (cell.style.numberFormat ?? 'General') === 'General') continue
      const text = cellText(cell, { measure: grid.measure, zoom: 1, format: editor.format, room: Infinity, isWrapped: false })
      const width = text ? wholeWidth(text) + 2 * PADDING + 2 : 0
      if (columns.sizeOf(column) > 0 && (!isText || width <= MOST_TEXT_PX)) growTo(widths, column, columns.sizeOf(column), width)
    }
  }
  if (widths.size === 0) return undefined
  return workbook =>
    [...widths].reduce(
      (grown, [column, px]) =>
        setLineLook(grown, sheetId, 'columns', column, column, { size: pxToCharacters(px, grid.widthUnit), isFitted: true }),
      workbook,
    )
}

/** What is written into a new sheet is compared with what came with it. */
function withNewSheets(before: Workbook, after: Workbook): Workbook {
  const added = after.sheets.filter(({ id }) => !before.sheets.some(sheet => sheet.id === id))
  return added.length > 0 ? { ...before, sheets: [...before.sheets, ...added] } : before
}

/** `measured` has the sizes that lines have so far. */
function withGrownLines(editor: SheetsEditor, grid: Grid, before: Workbook, after: Workbook, measured: Workbook): Workbook {
  return after.sheets.reduce((now, sheet) => {
    const old = before.sheets.find(({ id }) => id === sheet.id)
    const isSame = old?.cells === sheet.cells && old.features === sheet.features && old.columnLooks === sheet.columnLooks
    if (!old || isSame) return now
    const { heights, widths } = neededSizes(
      editor,
      grid,
      old,
      sheet,
      measured.sheets.find(({ id }) => id === sheet.id)!,
    )
    const grow = (grown: Workbook, lines: Lines, place: number, size: number): Workbook =>
      setLineLook(grown, sheet.id, lines, place, place, { size, isFitted: true })
    const fitted = withFittedRows(now, sheet.id, refittedRows(editor, grid, old, sheet))
    const higher = [...heights].reduce((grown, [row, px]) => grow(grown, 'rows', row, pxToPoints(px)), fitted)
    return [...widths].reduce((grown, [column, px]) => grow(grown, 'columns', column, pxToCharacters(px, grid.widthUnit)), higher)
  }, after)
}

/** The sizes that rows need which are too low, and columns which are too narrow, by their places. */
function neededSizes(
  editor: SheetsEditor,
  grid: Grid,
  old: Sheet,
  sheet: Sheet,
  measured: Sheet,
): Record<'heights' | 'widths', Map<number, number>> {
  const { book, format } = editor
  const { rows, columns } = grid.linesOf(measured)
  const merged = book.feature(sheet, 'merges')
  const [heights, widths] = [new Map<number, number>(), new Map<number, number>()]
  let seen = 0
  for (const { row: rowId, column: columnId, value: change } of sheet.cells.changesSince(old.cells)) {
    if (++seen > MOST_CELLS) break
    const [row, column] = [sheet.rows.placeOf(rowId), sheet.columns.placeOf(columnId)]
    const cell = book.cellOf(sheet, rowId, columnId)
    const { wrapText: isWrapped, fontSize, textRotation, numberFormat = 'General' } = cell.style
    if (!change || row === undefined || column === undefined) continue
    const merge = merged.find(area => contains(area, { row, column }))
    if (columns.sizeOf(column) === 0 || (merge && !fitsRow(merge, cell))) continue
    // "General" gives up decimals first.
    const isKeptWhole = typeof cell.value === 'boolean' || (typeof cell.value === 'number' && numberFormat !== 'General')
    const mayWiden = isKeptWhole && !merge && sizeByHand(editor, sheet, 'columns', columnId) === undefined
    const mayHeighten = (isWrapped || fontSize !== undefined || textRotation) && sizeByHand(editor, sheet, 'rows', rowId) === undefined
    if (!mayWiden && !mayHeighten) continue
    const room = mayWiden ? Infinity : columns.sizeOf(column) - 2 * PADDING
    const text = cellText(cell, { measure: grid.measure, zoom: 1, format, room, isWrapped })
    if (!text) continue
    if (mayHeighten) growTo(heights, row, rows.sizeOf(row), rowHeightFor(text, cell.style))
    if (mayWiden) growTo(widths, column, columns.sizeOf(column), wholeWidth(text) + 2 * PADDING + 2)
  }
  for (const { row, column } of newButtons(editor, old, sheet)) {
    const cell = book.cell(sheet, { row, column })
    if (cell.style.wrapText || sizeByHand(editor, sheet, 'columns', sheet.columns.idAt(column)) !== undefined) continue
    const text = cellText(cell, { measure: grid.measure, zoom: 1, format, room: Infinity, isWrapped: false })
    if (text) growTo(widths, column, columns.sizeOf(column), wholeWidth(text) + 2 * PADDING + 2 + CELL_BUTTON_PX)
  }
  return { heights, widths }
}

type FittedRows = Map<number, number | null>

/** Rows of wrapped texts whose columns have another width now, as far as their cells have been read. Null stands for the usual height. */
function refittedRows(editor: SheetsEditor, grid: Grid, old: Sheet, sheet: Sheet): FittedRows {
  const fitted: FittedRows = new Map()
  const fitting = fittingFor(editor, grid, old, sheet)
  const { source } = sheet
  const { book } = editor
  for (let row = 0; fitting && row <= fitting.lastRow; row++) {
    const rowId = sheet.rows.idAt(row)
    /** To ask for the cells of other rows would read them all. */
    const isRead =
      source === undefined ||
      rowId >= sheet.rows.length ||
      fitting.places.some(column => book.file.cells.peek(source, rowId, sheet.columns.idAt(column)) !== undefined)
    const cells = isRead ? fitting.places.map(column => ({ column, cell: book.cell(sheet, { row, column }) })) : []
    const height = cells.some(({ cell }) => cell.isMissing) ? undefined : fitting.heightOf(row, cells)
    if (height !== undefined) fitted.set(row, height)
  }
  return fitted
}

/** The same for rows that nobody has looked at, which are printed all the same. */
async function refitUnread(editor: SheetsEditor, grid: Grid, before: Workbook, after: Workbook): Promise<void> {
  for (const sheet of after.sheets) {
    const old = before.sheets.find(({ id }) => id === sheet.id)
    const fitting = old && fittingFor(editor, grid, old, sheet)
    if (!fitting) continue
    const fitted: FittedRows = new Map()
    const area = { startRow: 0, endRow: fitting.lastRow, startColumn: 0, endColumn: fitting.places.length - 1 }
    for await (const { row, cells } of readLast(editor.book, sheet, area)) {
      const height = fitting.heightOf(row, cells)
      if (height !== undefined) fitted.set(row, height)
    }
    const { workbook } = editor.snapshot
    const now = workbook.sheets.find(({ id }) => id === sheet.id)
    if (now?.columnLooks === sheet.columnLooks && haveSamePlaces(now, sheet)) {
      editor.amend(withKeptSizes(editor, grid, workbook, withFittedRows(workbook, sheet.id, fitted)))
    }
  }
}

function withFittedRows(workbook: Workbook, sheetId: string, fitted: FittedRows): Workbook {
  return [...fitted].reduce(
    (next, [row, px]) => setLineLook(next, sheetId, 'rows', row, row, { size: px && pxToPoints(px), isFitted: true }),
    workbook,
  )
}

interface Fitting {
  /** The columns whose texts count. */
  places: readonly number[]
  lastRow: number
  /** Undefined for a row that keeps its height. */
  heightOf: (row: number, cells: CellsOfRow['cells']) => number | null | undefined
}

/** Undefined where all columns have the width that they had, or are hidden now. */
function fittingFor(editor: SheetsEditor, grid: Grid, old: Sheet, sheet: Sheet): Fitting | undefined {
  if (old.columnLooks === sheet.columnLooks || !haveSamePlaces(old, sheet)) return undefined
  const { book, format } = editor
  const { rows, columns } = grid.linesOf(sheet)
  const { columns: before } = grid.linesOf(old)
  const { endRow, endColumn } = book.usedArea(sheet)
  const places = Array.from({ length: Math.min(MOST_COLUMNS, endColumn + 1) }, (_, column) => column)
  const isShown = (column: number): boolean => columns.sizeOf(column) > 0
  const changed = new Set(places.filter(column => isShown(column) && before.sizeOf(column) !== columns.sizeOf(column)))
  if (changed.size === 0) return undefined
  const merged = book.feature(sheet, 'merges')
  const usualPx = rows.sizeOf(rows.count - 1)
  const isFilteredOut = filteredOut(book, sheet)
  const heightOf = (row: number, cells: CellsOfRow['cells']): number | null | undefined => {
    const wraps = cells.some(({ column, cell }) => changed.has(column) && cell.style.wrapText)
    const isHidden = rows.sizeOf(row) === 0 && !isFilteredOut?.(row)
    if (!wraps || isHidden || sizeByHand(editor, sheet, 'rows', sheet.rows.idAt(row)) !== undefined) return undefined
    const heights = cells.map(({ column, cell }) => {
      const merge = merged.find(area => contains(area, { row, column }))
      if (!isShown(column) || (merge && !fitsRow(merge, cell))) return 0
      const room = columns.sizeOf(column) - 2 * PADDING
      const text = cellText(cell, { measure: grid.measure, zoom: 1, format, room, isWrapped: cell.style.wrapText })
      return Math.ceil(text ? rowHeightFor(text, cell.style) : 0)
    })
    const needed = Math.max(...heights)
    return needed > usualPx ? needed : null
  }
  return { places, lastRow: Math.min(endRow, Math.floor(MOST_CELLS / changed.size)), heightOf }
}

/** A title over several columns needs its row as high as any other text. What is wrapped there has the room that somebody gave it. */
function fitsRow({ startRow, endRow }: CellArea, { style }: Cell): boolean {
  return startRow === endRow && !style.wrapText
}

/** The header cells of filters that were not there before. */
function newButtons({ book }: SheetsEditor, old: Sheet, sheet: Sheet): Place[] {
  if (old.features === sheet.features || !haveSamePlaces(old, sheet)) return []
  const known = filtersOf(book, old).map(({ range }) => range)
  return filtersOf(book, sheet)
    .filter(({ range }) => !known.some(one => one.startRow === range.startRow && overlaps(one, range)))
    .flatMap(({ range: { startRow: row, startColumn, endColumn } }) =>
      Array.from({ length: Math.min(MOST_COLUMNS, endColumn - startColumn + 1) }, (_, at) => ({ row, column: startColumn + at })),
    )
}

/** No rows or columns have come or gone. */
function haveSamePlaces(old: Sheet, sheet: Sheet): boolean {
  return old.rows === sheet.rows && old.columns === sheet.columns
}

/** Hidden lines stay so. */
function growTo(sizes: Map<number, number>, place: number, now: number, needed: number): void {
  const known = sizes.get(place) ?? now
  if (known > 0 && needed > known) sizes.set(place, Math.ceil(needed))
}

/** What was set by hand, here or before. Null: the sheet's default. */
export function sizeByHand({ book }: SheetsEditor, sheet: Sheet, lines: Lines, id: number): number | null | undefined {
  const look = lineLook(sheet, lines, id)
  if (look?.size !== undefined) return look.isFitted ? undefined : look.size
  const inFile = book.fileSheet(sheet)
  return lines === 'rows'
    ? inFile?.rows.find(({ startRow, endRow, customHeight }) => customHeight && id >= startRow && id <= endRow)?.height
    : inFile?.record.columnWidths.find(({ startColumn, endColumn, isFitted }) => !isFitted && id >= startColumn && id <= endColumn)?.width
}

/** In points; null for the usual height. Undefined where it was set by hand. */
export function fittedHeight(editor: SheetsEditor, sheet: Sheet, id: number): number | null | undefined {
  if (sizeByHand(editor, sheet, 'rows', id) !== undefined) return undefined
  const look = lineLook(sheet, 'rows', id)
  if (look?.size !== undefined) return look.size
  return editor.book.fileSheet(sheet)?.rows.find(({ startRow, endRow }) => id >= startRow && id <= endRow)?.height ?? null
}
