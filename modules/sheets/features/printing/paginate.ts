// Which rows and columns come on which page: down first, then across.

import type { CellArea } from '../../../../main/xlsx/contract'
import type { Lines } from '../../grid/lines'
import type { PageNow } from '../page-setup/page-now'

export interface SheetPages {
  /** 1 for the size of the screen. */
  zoom: number
  pages: readonly CellArea[]
}

export interface Room {
  /** Between the margins, in pixels of paper. */
  width: number
  height: number
}

/** So many pages nobody prints; a sheet with a million rows has fewer. */
const MOST_PAGES = 50_000
const LEAST_ZOOM = 0.1

export function paginate(areas: readonly CellArea[], rows: Lines, columns: Lines, page: PageNow, room: Room): SheetPages {
  const titles = { height: sizeOf(rows, page.titleRows), width: sizeOf(columns, page.titleColumns) }
  const zoom = page.fit ? fittingZoom(areas, rows, columns, page.fit, room) : page.scale / 100
  // Where the user says how many pages he wants, his breaks would take more.
  const rowBreaks = page.fit?.height ? [] : page.rowBreaks
  const columnBreaks = page.fit?.width ? [] : page.columnBreaks
  const pages: CellArea[] = []
  for (const { startRow, endRow, startColumn, endColumn } of areas) {
    const down = pieces(rows, startRow, endRow, room.height / zoom - titles.height, rowBreaks)
    for (const [firstColumn, lastColumn] of pieces(columns, startColumn, endColumn, room.width / zoom - titles.width, columnBreaks)) {
      for (const [firstRow, lastRow] of down) {
        if (pages.length >= MOST_PAGES) return { zoom, pages }
        pages.push({ startRow: firstRow, endRow: lastRow, startColumn: firstColumn, endColumn: lastColumn })
      }
    }
  }
  return { zoom, pages }
}

/** Never larger than the screen shows it. */
function fittingZoom(
  areas: readonly CellArea[],
  rows: Lines,
  columns: Lines,
  { width, height }: NonNullable<PageNow['fit']>,
  room: Room,
): number {
  const zooms = areas.flatMap(({ startRow, endRow, startColumn, endColumn }) => [
    width > 0 ? (width * room.width) / (sizeOf(columns, [startColumn, endColumn]) || 1) : 1,
    height > 0 ? (height * room.height) / (sizeOf(rows, [startRow, endRow]) || 1) : 1,
  ])
  // Pages cannot be cut in the middle of a row.
  const isOnePage = width <= 1 && height <= 1
  return Math.max(LEAST_ZOOM, Math.min(1, ...zooms) * (isOnePage ? 0.999 : 0.97))
}

function sizeOf(lines: Lines, span: readonly [from: number, to: number] | undefined): number {
  return span ? lines.startOf(span[1] + 1) - lines.startOf(span[0]) : 0
}

function pieces(lines: Lines, first: number, last: number, roomPx: number, breaks: readonly number[]): [from: number, to: number][] {
  const found: [number, number][] = []
  for (let from = first; from <= last && found.length < MOST_PAGES;) {
    const end = lines.startOf(from) + Math.max(1, roomPx)
    // The line that no longer fits as a whole; one that is larger than a page is cut off.
    let next = end >= lines.totalPx ? lines.count : lines.at(end + 0.01)
    next = Math.max(from + 1, next)
    const broken = breaks.find(place => place > from && place < next)
    const to = Math.min(last, (broken ?? next) - 1)
    if (sizeOf(lines, [from, to]) > 0) found.push([from, to])
    from = to + 1
  }
  return found
}
