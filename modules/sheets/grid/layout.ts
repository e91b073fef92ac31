// Where the cells of a sheet lie on the canvas: up to four panes, of which frozen ones stay while the others scroll.

import type { CellArea } from '../../../main/xlsx/contract'
import type { Place } from '../model/steps'
import type { Lines } from './lines'
import { gutterPx, type OutlineGroup } from './outline'

export interface Box {
  x: number
  y: number
  width: number
  height: number
}

/** What a pane shows of its rows and columns, ends included. Its cells are cut off at `clip`. */
export interface Pane {
  cells: CellArea
  clip: Box
}

export interface LayoutOptions {
  rows: Lines
  columns: Lines
  rowGroups: readonly OutlineGroup[]
  columnGroups: readonly OutlineGroup[]
  frozenRows: number
  frozenColumns: number
  /** The size of the canvas, in pixels of the screen. */
  width: number
  height: number
  /** How far the cells that are not frozen have moved, in pixels at the present zoom. */
  scrollX: number
  scrollY: number
  zoom: number
  hasHeadings: boolean
  /** Columns run from right to left. */
  isMirrored: boolean
}

const HEADING_HEIGHT = 24
const HEADING_DIGIT = 8
const LEAST_HEADING_WIDTH = 44

export class Layout {
  readonly options: LayoutOptions
  readonly headingWidth: number
  readonly headingHeight: number
  /** The part of the headings that belongs to the buttons of groups. */
  readonly gutterWidth: number
  readonly gutterHeight: number
  /** Where the frozen part ends. */
  readonly frozenX: number
  readonly frozenY: number
  readonly panes: readonly Pane[]

  constructor(options: LayoutOptions) {
    this.options = options
    const { rows, columns, frozenRows, frozenColumns, width, height, hasHeadings, scrollY } = options
    this.gutterWidth = gutterPx(options.rowGroups)
    this.gutterHeight = gutterPx(options.columnGroups)
    this.headingHeight = (hasHeadings ? HEADING_HEIGHT : 0) + this.gutterHeight
    this.frozenY = this.headingHeight + this.#scaled(rows.startOf(frozenRows))
    const firstRow = Math.max(frozenRows, rows.at((this.#scaled(rows.startOf(frozenRows)) + scrollY) / options.zoom))
    const lastRow = this.#lineAt(rows, firstRow, scrollY, height - this.headingHeight)
    const numberWidth = hasHeadings ? Math.max(LEAST_HEADING_WIDTH, String(lastRow + 1).length * HEADING_DIGIT + 12) : 0
    this.headingWidth = numberWidth + this.gutterWidth
    this.frozenX = this.headingWidth + this.#scaled(columns.startOf(frozenColumns))
    const firstColumn = Math.max(frozenColumns, columns.at((this.#scaled(columns.startOf(frozenColumns)) + options.scrollX) / options.zoom))
    const lastColumn = this.#lineAt(columns, firstColumn, options.scrollX, width - this.headingWidth)
    const across = [
      { first: 0, last: frozenColumns - 1, from: this.headingWidth, to: Math.min(width, this.frozenX) },
      { first: firstColumn, last: lastColumn, from: this.frozenX, to: width },
    ]
    const down = [
      { first: 0, last: frozenRows - 1, from: this.headingHeight, to: Math.min(height, this.frozenY) },
      { first: firstRow, last: lastRow, from: this.frozenY, to: height },
    ]
    this.panes = down.flatMap(({ first: startRow, last: endRow, from: top, to: bottom }) =>
      across.flatMap(({ first: startColumn, last: endColumn, from: left, to: right }) =>
        startRow > endRow || startColumn > endColumn || left >= right || top >= bottom
          ? []
          : {
              cells: { startRow, endRow, startColumn, endColumn },
              clip: this.#onScreen({ x: left, y: top, width: right - left, height: bottom - top }),
            },
      ),
    )
  }

  /** The pane that scrolls; the frozen one where nothing else has room. */
  get mainPane(): Pane | undefined {
    return this.panes.at(-1)
  }

  /** Where an area lies, also outside of what is shown. With `pane`: where it would lie if all cells moved as those of this pane. */
  boxOf({ startRow, startColumn, endRow, endColumn }: CellArea, pane?: Pane): Box {
    const [x, y] = [this.#x(startColumn, pane), this.#y(startRow, pane)]
    return this.#onScreen({ x, y, width: this.#end(endColumn, 'column', pane) - x, height: this.#end(endRow, 'row', pane) - y })
  }

  /** The pane that an area begins in cuts it off, if it is frozen and the area goes on behind it. */
  columnBox(column: number): Pick<Box, 'x' | 'width'> {
    const x = this.#x(column)
    return this.#onScreen({ x, y: 0, width: this.#end(column, 'column') - x, height: 0 })
  }

  rowBox(row: number): Pick<Box, 'y' | 'height'> {
    const y = this.#y(row)
    return { y, height: this.#end(row, 'row') - y }
  }

  /** The pane under a point. */
  paneAt(x: number, y: number): Pane | undefined {
    return this.panes.find(({ clip }) => x >= clip.x && x < clip.x + clip.width && y >= clip.y && y < clip.y + clip.height)
  }

  /** The cell under a point. Points over the headings or beyond the canvas belong to the nearest cell. `pane` as for `boxOf`. */
  placeAt(screenX: number, y: number, pane?: Pane): Place {
    const { rows, columns, frozenRows, frozenColumns, scrollX, scrollY, zoom } = this.options
    const x = this.fromStart(screenX)
    const isFrozenX = pane ? pane.cells.startColumn < frozenColumns : x < this.frozenX
    const isFrozenY = pane ? pane.cells.startRow < frozenRows : y < this.frozenY
    const across = x - this.headingWidth + (isFrozenX ? 0 : scrollX)
    const down = y - this.headingHeight + (isFrozenY ? 0 : scrollY)
    return { row: rows.at(Math.max(0, down) / zoom), column: columns.at(Math.max(0, across) / zoom) }
  }

  /** How far a point is from the edge where the columns begin. */
  fromStart(x: number): number {
    return this.options.isMirrored ? this.options.width - x : x
  }

  #x(column: number, pane?: Pane): number {
    const { columns, frozenColumns, scrollX } = this.options
    const isFrozen = (pane?.cells.startColumn ?? column) < frozenColumns
    return this.headingWidth + this.#scaled(columns.startOf(column)) - (isFrozen ? 0 : scrollX)
  }

  #y(row: number, pane?: Pane): number {
    const { rows, frozenRows, scrollY } = this.options
    const isFrozen = (pane?.cells.startRow ?? row) < frozenRows
    return this.headingHeight + this.#scaled(rows.startOf(row)) - (isFrozen ? 0 : scrollY)
  }

  /** Where a line ends; the next one may belong to another pane. */
  #end(place: number, kind: 'row' | 'column', pane?: Pane): number {
    const lines = kind === 'row' ? this.options.rows : this.options.columns
    const start = kind === 'row' ? this.#y(place, pane) : this.#x(place, pane)
    return start + this.#scaled(lines.startOf(place + 1)) - this.#scaled(lines.startOf(place))
  }

  #lineAt(lines: Lines, first: number, scroll: number, room: number): number {
    const last = lines.at((Math.max(0, room) + scroll) / this.options.zoom)
    return Math.max(first, last)
  }

  #scaled(px: number): number {
    return Math.round(px * this.options.zoom)
  }

  #onScreen(box: Box): Box {
    return this.options.isMirrored ? { ...box, x: this.options.width - box.x - box.width } : box
  }
}
