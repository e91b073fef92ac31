// The cells that a command on the selection changes. Of whole rows and columns, and of areas beyond any screen, only those that exist.

import { LAST_COLUMN, type CellArea, type CellScalar } from '../../../main/xlsx/contract'
import type { Book } from '../book/book'
import { readEntered } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { namedCells } from '../formula/references'
import type { Place } from '../model/steps'
import type { Sheet } from '../model/workbook'
import { filteredOut, shownRowsFrom } from '../book/filters-now'
import { filteredRange } from '../model/features/tables'
import { filledCells } from '../book/filled-cells'
import { dataBlock } from '../selection/moves'
import { cellCount, cellSelection, contains, isOnlyCell, isWholeColumns, isWholeRows, lastRange, withMergedCells } from '../model/selection'

const MOST_LISTED = 200_000
/** The total of a column. What a row adds up of its own cells is no total of the list. */
export const COLUMN_TOTAL = /^(?:SUM|SUBTOTAL|AGGREGATE)\((?:\d+,)*\$?([A-Z]+)\$?\d+:\$?\1\$?\d+\)$/i

/** As the first word of a row that somebody has added up himself. A company may be called "Total Media". */
const TOTAL_LABEL =
  /^(?:(?:sub|grand )?-?total(?:e|i|s|t|en)?|totais|totaal|soma|suma|somme|sum|summe|gesamt(?:summe|betrag)?|razem)(?: (?:geral|general|général|generale))?\s*(?:[:(].*)?$/i

/** "Total a pagar" */
const TOTAL_OF = /^[Tt]otal \p{Ll}/u

export async function cellsIn(editor: SheetsEditor, areas: readonly CellArea[]): Promise<Place[]> {
  const { book, sheet } = editor
  const isHidden = filteredOut(book, sheet)
  const places: Place[] = []
  const seen = new Set<string>()
  const add = (place: Place): void => {
    const key = `${place.row},${place.column}`
    if (areas.length > 1 && seen.has(key)) return
    if (areas.length > 1) seen.add(key)
    places.push(place)
  }
  for (const area of areas) {
    if (isListed(area)) {
      for (let row = area.startRow; row <= area.endRow; row++) {
        if (isHidden?.(row)) continue
        for (let column = area.startColumn; column <= area.endColumn; column++) add({ row, column })
      }
    } else
      for await (const { row, cells } of readEntered(book, sheet, area))
        if (!isHidden?.(row)) for (const { column } of cells) add({ row, column })
  }
  return places
}

/** Whether every cell of the area is meant, empty ones too. */
function isListed(area: CellArea): boolean {
  return !isWholeRows(area) && !isWholeColumns(area) && cellCount(area) <= MOST_LISTED
}

/** One cell stands for all that touch each other around it. Empty rows at the end do not count. */
async function selectedBlock({ book, sheet, snapshot }: SheetsEditor): Promise<CellArea> {
  const selected = lastRange(snapshot.selection)
  const used = book.usedArea(sheet)
  if (isOnlyCell(snapshot.selection, book.feature(sheet, 'merges')))
    return dataBlock(snapshot.selection.active, used, filledCells(book, sheet))
  const { startRow, startColumn, endRow, endColumn } = selected
  return {
    ...selected,
    endRow: Math.max(startRow, Math.min(endRow, used.endRow)),
    endColumn: Math.max(startColumn, Math.min(endColumn, used.endColumn)),
  }
}

/** What is sorted and filtered: the same, but around one cell without the totals below, and inside a table its rows. */
export async function selectedList(editor: SheetsEditor): Promise<CellArea> {
  const { book, sheet, snapshot } = editor
  const { active } = snapshot.selection
  if (!isOnlyCell(snapshot.selection, book.feature(sheet, 'merges'))) return selectedBlock(editor)
  const table = book.feature(sheet, 'tables').find(({ range }) => contains(range, active))
  if (table) return filteredRange(table)
  return listAround(book, sheet, await selectedBlock(editor))
}

/** Without the title and the total that touch it. */
export async function listAround(book: Book, sheet: Sheet, block: CellArea): Promise<CellArea> {
  return withoutTotal(book, sheet, await withoutTitle(book, sheet, block))
}

/** A title is one cell above the names of all columns. */
async function withoutTitle(book: Book, sheet: Sheet, block: CellArea): Promise<CellArea> {
  const width = block.endColumn - block.startColumn + 1
  if (width === 1) return block
  const top: CellScalar[][] = [[], [], []]
  for await (const { row, cells } of readEntered(book, sheet, { ...block, endRow: Math.min(block.endRow, block.startRow + 2) }))
    top[row - block.startRow] = cells.flatMap(({ cell: { value } }) => value ?? [])
  const [title, names, first] = top as [CellScalar[], CellScalar[], CellScalar[]]
  const isText = (value: CellScalar): boolean => typeof value === 'string'
  const isTitle = title.length === 1 && names.length === width && names.every(isText) && first.some(value => !isText(value))
  return isTitle ? { ...block, startRow: block.startRow + 1 } : block
}

/** What is sorted, and rid of repeated rows: cells of some columns stand for the rows to which they belong. */
export async function selectedRecords(editor: SheetsEditor): Promise<CellArea> {
  const { book, sheet, snapshot } = editor
  const list = await selectedList(editor)
  if (isOnlyCell(snapshot.selection, book.feature(sheet, 'merges'))) return list
  const found = isWholeColumns(lastRange(snapshot.selection)) ? await listIn(book, sheet, list) : undefined
  return found ?? withNeighbours(book, sheet, list)
}

/** The longest list in whole columns: titles and remarks may stand above and below it. Undefined where these have several side by side. */
async function listIn(book: Book, sheet: Sheet, columns: CellArea): Promise<CellArea | undefined> {
  const [used, isFilled] = [book.usedArea(sheet), filledCells(book, sheet)]
  const heightOf = ({ startRow, endRow }: CellArea): number => endRow - startRow
  let longest: CellArea | undefined
  let block: CellArea | undefined
  const filled = new Set<number>()
  for await (const { row, cells } of readEntered(book, sheet, columns)) {
    for (const { column, cell } of cells) {
      if (cell.value === null && !cell.formula) continue
      filled.add(column)
      if (block && row <= block.endRow) continue
      block = await dataBlock({ row, column }, used, isFilled)
      if (!longest || heightOf(block) > heightOf(longest)) longest = block
    }
  }
  if (!longest || [...filled].some(column => column < longest.startColumn || column > longest.endColumn)) return undefined
  const start = { row: longest.startRow, column: longest.startColumn }
  const table = book.feature(sheet, 'tables').find(({ range }) => contains(range, start))
  return table ? filteredRange(table) : listAround(book, sheet, longest)
}

/** What stands beside the cells belongs to their rows: sorted without it, each name would get the amount of another one. */
export async function withNeighbours(book: Book, sheet: Sheet, area: CellArea): Promise<CellArea> {
  const table = book.feature(sheet, 'tables').find(({ range }) => contains(range, { row: area.startRow, column: area.startColumn }))
  const bounds = table?.range ?? { startColumn: 0, endColumn: LAST_COLUMN }
  const filled = new Set<number>()
  for await (const { cells } of readEntered(book, sheet, { ...area, startColumn: bounds.startColumn, endColumn: bounds.endColumn })) {
    for (const { column, cell } of cells) if (cell.value !== null || cell.formula) filled.add(column)
  }
  let { startColumn, endColumn } = area
  while (filled.has(startColumn - 1)) startColumn--
  while (filled.has(endColumn + 1)) endColumn++
  return { ...area, startColumn, endColumn }
}

/** The rows that are filled, but for the totals at their end: often a sum, a tax on it, and what that makes together. */
export async function withoutTotal(book: Book, sheet: Sheet, block: CellArea): Promise<CellArea> {
  const ends: EndRow[] = []
  for await (const { row, cells } of readEntered(book, sheet, {
    ...block,
    startRow: Math.max(block.startRow, block.endRow - MOST_TOTALS),
  })) {
    const filled = cells.filter(({ cell }) => cell.value !== null || cell.formula)
    // The user may stand in the empty row below the list.
    if (filled.length === 0) continue
    const label = cells.find(({ cell }) => cell.value !== null)?.cell.value
    const isTotal =
      cells.some(({ cell }) => cell.formula && COLUMN_TOTAL.test(cell.formula.text)) ||
      (typeof label === 'string' && (TOTAL_LABEL.test(label.trim()) || TOTAL_OF.test(label.trim())))
    const formulas = filled.flatMap(({ cell }) => (cell.formula ? [`=${book.formula(sheet, cell.formula)}`] : []))
    const counted = formulas.flatMap(namedCells).flatMap(({ sheetName, area }) => (sheetName === undefined ? area : []))
    ends.push({ row, isTotal, counted })
  }
  const lastRow = ends.at(-1)?.row ?? block.endRow
  const first = ends.findIndex((_, at) => areTotals(ends.slice(at)))
  const endRow = first < 0 ? lastRow : ends[first]!.row - 1
  return endRow > block.startRow ? { ...block, endRow } : block
}

interface EndRow {
  row: number
  isTotal: boolean
  /** What its formulas name. */
  counted: readonly CellArea[]
}

/** Sums and such have no more rows than this. */
const MOST_TOTALS = 12

/** The first adds up the list. The others do so too, or count on with what is above them, or are counted below. */
function areTotals(rows: readonly EndRow[]): boolean {
  const { row: first, isTotal } = rows[0]!
  const isCell = ({ startRow, endRow }: CellArea): boolean => startRow === endRow
  const countsOn = ({ row, counted }: EndRow): boolean =>
    counted.some(area => area.endRow < row && area.endRow >= (isCell(area) ? first : first - 1))
  const isCounted = (row: number): boolean => rows.some(({ counted }) => counted.some(area => isCell(area) && area.startRow === row))
  return isTotal && rows.every(one => one.isTotal || countsOn(one) || isCounted(one.row))
}

export function selectedAreas({ book, sheet, snapshot }: SheetsEditor): CellArea[] {
  const merged = book.feature(sheet, 'merges')
  return snapshot.selection.ranges.map(range => withMergedCells(range, merged))
}

/** Whoever types next means a row that is still there for him to see. */
export function leaveFilteredRow(editor: SheetsEditor): void {
  const { row, column } = editor.snapshot.selection.active
  const isHidden = filteredOut(editor.book, editor.sheet)
  if (isHidden?.(row)) editor.select(cellSelection({ row: shownRowsFrom(row, isHidden)(0), column }), { isRevealed: false })
}
