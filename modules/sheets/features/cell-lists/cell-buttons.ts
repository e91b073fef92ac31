// The small buttons in cells that open a list: in the header cells of a filter, at the fields of a pivot table, and in a cell with a choice
// of values.

import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Grid, Layer } from '../../grid/grid'
import type { Box, Pane } from '../../grid/layout'
import { CELL_BUTTON_PX } from '../../grid/paint-text'
import type { Scene } from '../../grid/scene'
import type { Place } from '../../model/steps'
import { cellArea, contains } from '../../model/selection'
import { filterAt, filteredColumns, filtersOf } from '../../book/filters-now'
import { pivotFieldsOn } from '../pivot-tables/place-pivot'
import { allowedValues, validationAt } from '../validation/allowed'

/**
 * Draws the list buttons over the cells and finds out which of them a press or a key means.
 * Painting, presses and the key all start from the same list of buttons, made anew from the book
 * at each call, and painting and presses share one calculation of the box, so a button is pressed
 * exactly where it is drawn. What opens is left to the callback, which gets the kind of list and
 * its cell.
 */
export interface CellList {
  kind: 'filter' | 'choice' | 'pivot'
  place: Place
}

export class CellButtons implements Layer {
  readonly #editor: SheetsEditor
  readonly #grid: Grid
  readonly #open: (list: CellList) => void

  constructor(editor: SheetsEditor, grid: Grid, open: (list: CellList) => void) {
    this.#editor = editor
    this.#grid = grid
    this.#open = open
  }

  readonly paint = (scene: Scene, { cells, clip }: Pane): void => {
    // Each pane paints only the buttons of its own cells.
    const buttons = this.#buttons().filter(({ place }) => contains(cells, place))
    if (buttons.length === 0) return
    const { context } = scene
    // The clip keeps a button at the edge from reaching into the next pane; restore lifts it again
    // for whatever is painted afterwards.
    context.save()
    context.beginPath()
    context.rect(clip.x, clip.y, clip.width, clip.height)
    context.clip()
    for (const { kind, place, isActive } of buttons) paintButton(scene, this.#boxOf({ kind, place }), isActive)
    context.restore()
  }

  /** True when the press opened a list. */
  press(event: MouseEvent): boolean {
    const { left, top } = this.#grid.root.getBoundingClientRect()
    // From the window's coordinates to those of the grid, in which the boxes are given.
    const [x, y] = [event.clientX - left, event.clientY - top]
    const { headingHeight, headingWidth } = this.#grid.layout
    if (y < headingHeight || this.#grid.layout.fromStart(x) < headingWidth) return false
    const pressed = this.#buttons().find(button => {
      const box = this.#boxOf(button)
      return x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height
    })
    if (pressed) this.#open(pressed)
    return pressed !== undefined
  }

  /** By a key: the list of the active cell. */
  openHere(): boolean {
    const { active } = this.#editor.snapshot.selection
    const here = this.#buttons().find(({ place }) => place.row === active.row && place.column === active.column)
    if (here) this.#open(here)
    return here !== undefined
  }

  /**
   * The order matters where one cell has several buttons, because press and openHere take the
   * first that fits: filter headers, then pivot fields, then the choice of the active cell.
   */
  #buttons(): (CellList & { isActive: boolean })[] {
    const { book, sheet, snapshot } = this.#editor
    const headers = filtersOf(book, sheet).flatMap(filter => {
      const { range } = filter
      const columns = filteredColumns(filter)
      // One button for each column of the range, both ends included: columns 2 to 4 give the
      // colIds 0, 1 and 2.
      return Array.from({ length: range.endColumn - range.startColumn + 1 }, (_, colId) => ({
        kind: 'filter' as const,
        place: { row: range.startRow, column: range.startColumn + colId },
        isActive: columns.some(column => column.colId === colId),
      }))
    })
    const fields = pivotFieldsOn(book, sheet).map(field => ({ kind: 'pivot' as const, ...field }))
    const { active } = snapshot.selection
    const rule = validationAt(this.#editor, active)
    // What is typed here will be held against it.
    if (rule) void allowedValues(this.#editor, rule, active).catch(() => undefined)
    const hasChoice = rule?.ruleType === 'list' && !rule.suppressDropdown
    return [...headers, ...fields, ...(hasChoice ? [{ kind: 'choice' as const, place: active, isActive: false }] : [])]
  }

  /** Behind the cell for a choice, whose text stays readable; inside of all others. */
  #boxOf({ kind, place }: CellList): Box {
    const { book, sheet } = this.#editor
    const { layout } = this.#grid
    const { x, y, width, height } = layout.boxOf(cellArea(place, book.feature(sheet, 'merges')))
    const isInside = kind === 'pivot' || filterAt(book, sheet, place) !== undefined
    // In a low row the button shrinks to two pixels less than the height.
    const size = Math.min(CELL_BUTTON_PX, height - 2)
    const { isMirrored } = layout.options
    const end = isMirrored ? x + 1 : x + width - 1
    // Mirroring swaps the sides, so the button lies left of the end for an inside one in a normal
    // sheet, or an outside one in a mirrored sheet.
    const isBefore = isInside !== isMirrored
    // For a cell at x 100 with width 80 and a button of 16, the end is 179: inside, the button
    // starts at 162; for a choice, at 180, just past the cell. Mirrored, the end is 101, and these
    // become 102 and 84.
    return { x: isBefore ? end - size - 1 : end + 1, y: y + height - size - 2, width: size, height: size }
  }
}

function paintButton({ context, palette }: Scene, { x, y, width, height }: Box, isActive: boolean): void {
  context.fillStyle = palette.surface
  context.strokeStyle = isActive ? palette.accent : palette.muted
  context.lineWidth = 1
  context.beginPath()
  // The half pixel puts the one-pixel outline on whole pixels, so it is not blurred.
  context.roundRect(x + 0.5, y + 0.5, width - 1, height - 1, 3)
  context.fill()
  context.stroke()
  const [centre, middle] = [x + width / 2, y + height / 2]
  context.beginPath()
  // A filled funnel where the column is filtered, else an open arrow pointing down.
  if (isActive) {
    context.fillStyle = palette.accent
    context.moveTo(centre - 4, middle - 3.5)
    context.lineTo(centre + 4, middle - 3.5)
    context.lineTo(centre + 1, middle)
    context.lineTo(centre + 1, middle + 4)
    context.lineTo(centre - 1, middle + 3)
    context.lineTo(centre - 1, middle)
    context.fill()
  } else {
    context.moveTo(centre - 3, middle - 1.5)
    context.lineTo(centre, middle + 1.5)
    context.lineTo(centre + 3, middle - 1.5)
    context.stroke()
  }
}
