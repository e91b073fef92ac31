// With which row of a table the next page begins, or which one goes on there.

import type { Node } from 'prosemirror-model'
import { pixels } from '../../look/css'
import type { PageStart } from '../page-places'
import type { NextPage } from '../sheet-columns'
import { rowLines } from './row-lines'
import { areFurther, cellsOnNext, isOpen } from './split-rows'
import { cellElements, cellsIn, fullRow, isCrossed, offsetsAbove, staysWhole, type CellOffsets } from './table-rows'

/** A row, and where its cells go on when some began on an earlier page. */
type RowStart = Pick<PageStart, 'offset' | 'cells'>

/** Without those that the table repeats. */
export function rowsOf(table: HTMLTableElement): HTMLTableRowElement[] {
  return [...table.rows].filter(row => !('repeated' in row.dataset))
}

/**
 * Nothing when that is no row of the table, or its first. `start` is given when the page begins with the table or goes on with it. A page
 * has room for `heightPx`.
 */
export function rowOnNext(
  element: HTMLTableElement,
  table: Node,
  start: PageStart | undefined,
  next: NextPage,
  heightPx: number,
): RowStart | undefined {
  const rows = rowsOf(element)
  const index = rows.findIndex(row => isRowOver(row, next))
  if (index < 0) return undefined
  const from = start?.offset ?? 0
  const row = from + index
  const places = cellPlaces(rows, table, from, start?.cells ?? offsetsAbove(table, from), next)
  const isFirst = start !== undefined && index === 0
  const isSplit = !next.hasAllOf(rows[index]!) && (isFirst || maySplit(table, row, rows[index]!, heightPx))
  const rest = isSplit ? splitRow(table, row, places) : undefined
  if (rest?.cells || rest?.offset === table.childCount) return rest
  // One row always stays, however high it is; else the whole table goes to the next page.
  const at = Math.max(start ? from + 1 : 0, rest?.offset ?? row)
  if (at === 0 || at >= table.childCount) return undefined
  const merged = isCrossed(table, at) ? mergedCells(table, at, places) : undefined
  return { offset: at, ...(merged && { cells: merged }) }
}

/** Where the cells of a row begin on the page, and where on the next. */
interface CellPlaces {
  before: (row: number) => CellOffsets
  after: (row: number) => CellOffsets
}

/** `begun` tells it of the first row on the page, `from`. */
function cellPlaces(rows: readonly HTMLTableRowElement[], table: Node, from: number, begun: CellOffsets, next: NextPage): CellPlaces {
  const first = cellsIn(table, from)
  const before = (row: number): CellOffsets => cellsIn(table, row).map(({ at }) => begun[first.findIndex(one => one.at === at)] ?? [0])
  const after = (row: number): CellOffsets => cellsOnNext(cellElements(rows, table, from, row), fullRow(table, row), before(row), next)
  return { before, after }
}

/** The next row where only the room below the text reaches over; nothing when not even a line has room. */
function splitRow(table: Node, row: number, { before, after }: CellPlaces): RowStart | undefined {
  const [begun, cells] = [before(row), after(row)]
  if (!areFurther(cells, begun)) return undefined
  // What reaches further down goes on beside the next row.
  const goesOn = cellsIn(table, row).some(({ cell, row: top }, at) => isOpen(cell, cells[at]!) && top + cell.attrs.rowspan === row + 1)
  return goesOn ? { offset: row, cells } : { offset: row + 1 }
}

/** Those from above go on where the row begins. Nothing when all of their text stands above it. */
function mergedCells(table: Node, row: number, { after }: CellPlaces): CellOffsets | undefined {
  const cells = cellsIn(table, row)
  const offsets = after(row).map((offset, at) => (cells[at]!.row === row ? [0] : offset))
  return cells.some(({ row: top, cell }, at) => top < row && isOpen(cell, offsets[at]!)) ? offsets : undefined
}

/** A merged cell goes on below its row. */
function isRowOver(row: HTMLTableRowElement, next: NextPage): boolean {
  if (!next.hasSomeOf(row)) return false
  const own = [...row.cells].filter(cell => cell.rowSpan === 1)
  return own.length === 0 || own.some(cell => next.hasSomeOf(cell))
}

/** The part on its first page is at least as high as the file wants the row to be, between its lines. */
function maySplit(table: Node, row: number, element: HTMLTableRowElement, heightPx: number): boolean {
  const { heightTwips } = table.child(row).attrs
  const { abovePx, belowPx } = rowLines(table)[row]!
  const top = element.getClientRects()[0]!.top - element.closest('.sheet')!.getBoundingClientRect().top
  const isWhole = staysWhole(table.child(row)) || ('kept' in element.dataset && element.style.breakInside !== 'auto')
  return !isWhole && top + pixels(heightTwips ?? 0) + abovePx / 2 + belowPx <= heightPx
}
