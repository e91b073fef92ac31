// The cells of one pane: lines, colours, texts and borders.

import type { BorderEdge, CellArea } from '../../../main/xlsx/contract'
import { overlaps } from '../../../main/xlsx/package'
import type { Cell } from '../book/book'
import { localWriting } from '../formula/local-writing'
import { cellText } from './cell-text'
import type { Box, Pane } from './layout'
import { paintBorders } from './paint-borders'
import { PADDING, paintText, textAlignment, type TextPlace } from './paint-text'
import { styleWithLook, type CellLook, type Scene } from './scene'

/**
 * `box` is on the canvas. `lookedAt` fills in `look` and puts the styles of the looks into `cell`.
 */
interface ShownCell {
  row: number
  column: number
  box: Box
  cell: Cell
  look: CellLook | undefined
}

/** How far a text may run on into what is shown, in columns. */
const MOST_OVERFLOW = 30

/**
 * Each pass goes over all cells before the next begins. If a cell were finished at once, the fill
 * of its neighbour would cover the text that runs over into it. Merged areas come last, as they
 * wipe what lies under them.
 */
export function paintCells(scene: Scene, pane: Pane): void {
  const { context, layout, book, sheet, palette } = scene
  const { clip, cells } = pane
  // Saved for the clip: without the restore at the end, whatever is painted next would be cut off
  // at this pane.
  context.save()
  context.beginPath()
  context.rect(clip.x, clip.y, clip.width, clip.height)
  context.clip()
  context.fillStyle = palette.surface
  context.fillRect(clip.x, clip.y, clip.width, clip.height)
  const merged = book.feature(sheet, 'merges').filter(area => overlaps(area, cells))
  const covered = coveredCells(merged, cells)
  // Hidden rows and columns have no size and drop out here, so the loops below meet only places
  // with room.
  const rows = shownPlaces(cells.startRow, cells.endRow, place => layout.rowBox(place).height)
  const columns = shownPlaces(cells.startColumn, cells.endColumn, place => layout.columnBox(place).width)
  // A false in the scene counts; only when it is left unset does the view of the sheet decide.
  if (scene.hasGridlines ?? book.feature(sheet, 'view').showGridlines) paintGridlines(scene, pane, rows, columns)

  const shown: ShownCell[] = []
  for (const row of rows) {
    const { y, height } = layout.rowBox(row)
    const rowId = sheet.rows.idAt(row)
    for (const column of columns) {
      // This skips the first cell of a merged area too; `paintMerged` draws it over the whole
      // area.
      if (covered.has(`${row},${column}`)) continue
      const { x, width } = layout.columnBox(column)
      const cell = book.cellOf(sheet, rowId, sheet.columns.idAt(column))
      shown.push(lookedAt(scene, { row, column, box: { x, y, width, height }, cell, look: undefined }))
    }
  }
  for (const one of shown) paintFill(scene, one)
  for (const one of shown) paintContent(scene, one)
  if (cells.startColumn > 0) paintTextsFromBefore(scene, pane, rows, covered)
  for (const { box, cell } of shown) paintBorders(context, box, cell.style, palette)
  for (const area of merged) paintMerged(scene, area)
  context.restore()
}

function shownPlaces(from: number, to: number, sizeOf: (place: number) => number): number[] {
  const places: number[] = []
  for (let place = from; place <= to; place++) if (sizeOf(place) > 0) places.push(place)
  return places
}

/**
 * Only the part inside the pane is listed, so a merged area over a whole column costs no more than
 * the rows in view. The keys have to be written as in the lookups, row before column.
 */
function coveredCells(merged: readonly CellArea[], cells: CellArea): Set<string> {
  const covered = new Set<string>()
  for (const { startRow, endRow, startColumn, endColumn } of merged) {
    for (let row = Math.max(startRow, cells.startRow); row <= Math.min(endRow, cells.endRow); row++) {
      for (let column = Math.max(startColumn, cells.startColumn); column <= Math.min(endColumn, cells.endColumn); column++) {
        covered.add(`${row},${column}`)
      }
    }
  }
  return covered
}

function lookedAt({ looks, book, sheet, format }: Scene, one: ShownCell): ShownCell {
  let { cell } = one
  // The formula takes the place of the value as a string, so it can run on over empty neighbours
  // like any text.
  if (cell.formula && book.feature(sheet, 'view').showFormulas) {
    const value = localWriting(`=${book.formula(sheet, cell.formula)}`, format.separators?.decimal ?? '.')
    cell = { ...cell, value, style: { ...cell.style, horizontalAlignment: 'left' } }
  }
  let found: CellLook | undefined
  for (const { at } of looks) {
    const look = at(one.row, one.column)
    if (!look) continue
    // Each look gets the style that the one before has left, so the order of `looks` matters.
    cell = { ...cell, style: styleWithLook(cell.style, look, book.usualStyle) }
    // Fields of a later look replace those of an earlier one, but `paint` is chained: the spread
    // alone would drop the first drawing.
    found = { ...found, ...look, ...(found?.paint && look.paint && { paint: inTurn(found.paint, look.paint) }) }
  }
  return { ...one, cell, look: found }
}

function inTurn(first: NonNullable<CellLook['paint']>, second: NonNullable<CellLook['paint']>): CellLook['paint'] {
  return (context, box) => {
    first(context, box)
    second(context, box)
  }
}

function paintGridlines({ context, layout, palette }: Scene, { clip }: Pane, rows: readonly number[], columns: readonly number[]): void {
  context.fillStyle = palette.gridline
  const { isMirrored } = layout.options
  for (const column of columns) {
    const { x, width } = layout.columnBox(column)
    // The line is the last pixel of the column, which is the left one when mirrored.
    context.fillRect(isMirrored ? x : x + width - 1, clip.y, 1, clip.height)
  }
  for (const row of rows) {
    const { y, height } = layout.rowBox(row)
    context.fillRect(clip.x, y + height - 1, clip.width, 1)
  }
}

/** The fill covers the lines around the cell, but for those that belong to the cells before it. */
function paintFill({ context }: Scene, { cell: { style }, box, look }: ShownCell): void {
  if (style.fillColor) {
    context.fillStyle = style.fillColor
    context.fillRect(box.x, box.y, box.width, box.height)
  }
  // Drawn over the fill colour and, since contents come in a later pass, under the text.
  look?.paint?.(context, box)
}

function paintContent(scene: Scene, one: ShownCell): void {
  // Only null means empty; a 0 is painted.
  if (one.look?.hidesText || one.cell.value === null) return
  paintText(scene, textPlace(scene, one))
}

function textPlace(scene: Scene, { row, column, box, cell, look }: ShownCell): TextPlace {
  const { style, value } = cell
  const { wrapText, horizontalAlignment, shrinkToFit, textRotation } = style
  const isWrapped = wrapText || horizontalAlignment === 'justify' || horizontalAlignment === 'distributed'
  // Only strings run on. Numbers and other values have to stay inside their own cell.
  const mayOverflow = typeof value === 'string' && !isWrapped && !shrinkToFit && !textRotation && horizontalAlignment !== 'fill'
  const indentPx = look?.indentPx ?? 0
  const room = box.width - 2 * PADDING - indentPx
  const text = cellText(cell, { ...scene, zoom: scene.layout.options.zoom, room, isWrapped })
  const place = { cell, text, box, indentPx }
  // Neighbours are looked up only for a text that is too wide.
  if (!mayOverflow || !text || text.width <= room) return place
  return { ...place, overflow: overflowBox(scene, row, column, box, text.width, textAlignment(cell)) }
}

/** Texts run on over empty neighbours. */
function overflowBox(scene: Scene, row: number, column: number, box: Box, width: number, alignment: 'left' | 'center' | 'right'): Box {
  // The missing width goes to the side the text runs to: 40 pixels are 20 on each side when
  // centred, or all 40 on the right when aligned left.
  const missing = width + 2 * PADDING - box.width
  const { isMirrored } = scene.layout.options
  const [left, right] = alignment === 'center' ? [missing / 2, missing / 2] : alignment === 'left' ? [0, missing] : [missing, 0]
  // `before` is the left side on the canvas, where the next column lies when mirrored; hence the
  // turned steps.
  const before = emptyRoom(scene, row, column, isMirrored ? 1 : -1, left)
  const after = emptyRoom(scene, row, column, isMirrored ? -1 : 1, right)
  return { ...box, x: box.x - before, width: box.width + before + after }
}

function emptyRoom({ layout, book, sheet }: Scene, row: number, column: number, step: 1 | -1, wanted: number): number {
  let room = 0
  // Whole columns are added, so the result can be more than wanted: 70 wanted over columns of 60
  // gives 120. Hidden columns add nothing but count towards the limit.
  for (let next = column + step, count = 0; room < wanted && count < MOST_OVERFLOW; next += step, count++) {
    if (next < 0 || next >= layout.options.columns.count) break
    const { value, isMissing } = book.cell(sheet, { row, column: next })
    // A missing cell stops the text like a filled one, even though its value is null.
    if (value !== null || isMissing || isMergedAt(book.feature(sheet, 'merges'), row, next)) break
    room += layout.columnBox(next).width
  }
  return room
}

function isMergedAt(merged: readonly CellArea[], row: number, column: number): boolean {
  return merged.some(area => row >= area.startRow && row <= area.endRow && column >= area.startColumn && column <= area.endColumn)
}

/** Texts that begin in columns further on and run into the pane. */
function paintTextsFromBefore(scene: Scene, { cells }: Pane, rows: readonly number[], covered: ReadonlySet<string>): void {
  const { book, sheet, layout } = scene
  for (const row of rows) {
    if (covered.has(`${row},${cells.startColumn}`) || book.cell(sheet, { row, column: cells.startColumn }).value !== null) continue
    for (const step of [-1, 1] as const) {
      const edge = step < 0 ? cells.startColumn : cells.endColumn
      for (
        let column = edge + step, count = 0;
        count < MOST_OVERFLOW && column >= 0 && column < layout.options.columns.count;
        column += step, count++
      ) {
        const cell = book.cell(sheet, { row, column })
        // Empty cells are passed over. The first one that is filled or missing ends the search, as
        // no text from beyond could run across it.
        if (cell.value === null && !cell.isMissing) continue
        if (typeof cell.value === 'string' && !isMergedAt(book.feature(sheet, 'merges'), row, column)) {
          const box = layout.boxOf({ startRow: row, endRow: row, startColumn: column, endColumn: column })
          const place = textPlace(scene, lookedAt(scene, { row, column, box, cell, look: undefined }))
          // Without `overflow` the text stays in its own cell, outside the pane. One that runs on
          // is painted whole, and the clip of `paintCells` leaves just the part in this pane.
          if (place.overflow) paintText(scene, place)
        }
        break
      }
    }
  }
}

/**
 * Value, style and looks come from the first cell alone. The box spans the whole area, also beyond
 * the pane, so a text keeps its position while the area is partly scrolled away.
 */
function paintMerged(scene: Scene, area: CellArea): void {
  const { context, layout, book, sheet, palette } = scene
  const { startRow: row, startColumn: column } = area
  const cell = book.cell(sheet, { row, column })
  const one = lookedAt(scene, { row, column, box: layout.boxOf(area), cell, look: undefined })
  const { x, y, width, height } = one.box
  // All rows or all columns of the area are hidden.
  if (width <= 0 || height <= 0) return
  // Wipes the gridlines inside the area and any text that ran into it.
  context.fillStyle = palette.surface
  // The area's own last line stays.
  context.fillRect(layout.options.isMirrored ? x + 1 : x, y, width - 1, height - 1)
  paintFill(scene, one)
  if (!one.look?.hidesText && cell.value !== null) {
    const isWrapped = cell.style.wrapText
    const text = cellText(one.cell, { ...scene, zoom: layout.options.zoom, room: width - 2 * PADDING, isWrapped })
    paintText(scene, { cell: one.cell, text, box: one.box, indentPx: 0 })
  }
  // The outer borders of merged cells are those of the cells along their edges.
  const last = book.cell(sheet, { row: area.endRow, column: area.endColumn }).style
  const edges: Partial<Record<string, BorderEdge>> = { borderRight: last.borderRight, borderBottom: last.borderBottom }
  // Edges that are not set are filtered out, since an undefined one would overwrite the border of
  // the first cell in the spread.
  paintBorders(context, one.box, { ...one.cell.style, ...Object.fromEntries(Object.entries(edges).filter(([, edge]) => edge)) }, palette)
}
