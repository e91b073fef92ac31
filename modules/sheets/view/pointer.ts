// Presses and drags on the sheet.

import { LAST_COLUMN, LAST_ROW, type CellArea } from '../../../main/xlsx/contract'
import { pxToCharacters } from '../../../main/xlsx/package'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { CellEntry } from '../entry/cell-entry'
import { setLineLook } from '../model/edits/lines'
import type { Place } from '../model/steps'
import { sheetOf, type Workbook } from '../model/workbook'
import { extendTo, selectOnly } from '../selection/moves'
import type { Turns } from '../selection/turns'
import { areaOf, contains, lastRange, type Selection } from '../model/selection'
import type { Grid } from '../grid/grid'
import { cursorOf, hitAt, type Hit } from '../grid/hits'
import type { Frame } from '../grid/paint-overlays'
import { pxToPoints } from '../grid/sheet-lines'

/**
 * What the pointer finds out is handed on through these functions; selecting, sizing lines and
 * closing groups it does itself with the editor.
 */
export interface PointerOptions {
  grid: Grid
  editor: SheetsEditor
  entry: CellEntry
  turns: Turns
  /**
   * Asked again at each hit test, so frames that have changed since the last one are met where
   * they are now.
   */
  frames: () => readonly Frame[]
  /** A frame was dragged to other cells. */
  frameMoved: (frame: Frame, area: CellArea) => void
  /** With Control it does the other of copying and going on. */
  fill: (from: CellArea, to: CellArea, isTurned: boolean) => void
  fillDown: () => void
  /**
   * The target is the top left cell of where the area shall lie, not the cell under the pointer.
   */
  moveCells: (from: CellArea, to: Place, how: { isCopying: boolean; isInserting: boolean }) => void
  /** Makes rows or columns as large as what they hold. */
  fit: (lines: 'rows' | 'columns', from: number, to: number) => void
  /**
   * Called after the entry is committed and the selection has been moved to the pressed cell where
   * needed.
   */
  openMenu: (event: MouseEvent, hit: Hit) => void
  /** True when something that lies over the cells has taken the press. */
  takePress: (event: PointerEvent) => boolean
  /**
   * True when the cell had a link; the press then selects nothing.
   */
  followLink: (place: Place) => boolean
  /** The cell under the pointer, told when it is another one. */
  hovered: (place: Place | undefined) => void
  /** A chart, picture or shape was pressed twice. */
  openDrawing: () => void
}

/** What a drag does as it goes on, and at its end. */
interface Drag {
  /**
   * Also called by the scroll timer with an event it has seen before: the place may be new while
   * the event is old.
   */
  move: (place: Place, event: PointerEvent) => void
  /**
   * Left out when the drag is cancelled, so lasting changes belong here.
   */
  end?: (event: PointerEvent) => void
  /** A frame that shows where it leads. */
  frame?: () => Frame | undefined
}

const SCROLL_STEP_MS = 40

/**
 * A press goes through #hit, which says what lies there, and #begin, which acts on it and may give
 * back a Drag. #press then feeds that drag with moves until the button is released. Only one drag
 * is kept at a time, and #hover rests meanwhile.
 */
export class GridPointer {
  readonly #options: PointerOptions
  #drag: Drag | undefined
  #scrolling: ReturnType<typeof setInterval> | undefined
  /**
   * Kept for the scroll timer, which has no event of its own.
   */
  #lastEvent: PointerEvent | undefined
  /**
   * The cell told last, so that #tellHovered does not repeat it.
   */
  #hovered: Place | undefined

  constructor(options: PointerOptions) {
    this.#options = options
    const { surface } = options.grid
    surface.addEventListener('pointerdown', event => this.#press(event))
    surface.addEventListener('pointermove', event => this.#hover(event))
    surface.addEventListener('pointerleave', () => this.#tellHovered(undefined))
    // Scrolling brings other cells under a resting pointer, so the one told before no longer
    // holds.
    surface.addEventListener('scroll', () => this.#tellHovered(undefined))
    surface.addEventListener('dblclick', event => options.turns.take(() => this.#pressTwice(event)))
    surface.addEventListener('contextmenu', event => {
      // Must happen at once: when the turn comes later, the browser would already have shown its
      // own menu.
      event.preventDefault()
      options.turns.take(() => this.#openMenu(event))
    })
  }

  /** What is shown while something is dragged. */
  frames(): Frame[] {
    const frame = this.#drag?.frame?.()
    return frame ? [frame] : []
  }

  #hit(event: MouseEvent): Hit {
    // The places of hits are measured from the root of the grid, while #press measures the surface
    // to leave out the scroll bars.
    const { grid, editor, frames } = this.#options
    const { left, top } = grid.root.getBoundingClientRect()
    return hitAt(grid, editor, frames(), event.clientX - left, event.clientY - top)
  }

  #placeOf(event: MouseEvent): Place {
    const { grid } = this.#options
    const { left, top } = grid.root.getBoundingClientRect()
    return grid.layout.placeAt(event.clientX - left, event.clientY - top)
  }

  #press(event: PointerEvent): void {
    const { grid, entry } = this.#options
    const { surface } = grid
    const { left, top } = surface.getBoundingClientRect()
    // The scroll bars are the browser's own.
    if (event.button !== 0 || event.clientX - left >= surface.clientWidth || event.clientY - top >= surface.clientHeight) return
    event.preventDefault()
    const { turns } = this.#options
    // What was hit is looked up only when the turn comes, since the waiting keys may change the
    // selection or scroll. The drag that #begin gives back is dropped, so such a press selects but
    // does not drag.
    if (turns.areTaken) {
      // The keys before it still wait for their cells, and must not find others.
      turns.take(() => void this.#begin(this.#hit(event), event))
      entry.focus()
      return
    }
    const hit = this.#hit(event)
    // The frames of a formula lie over everything while it is written.
    if (hit.kind !== 'frame' && this.#options.takePress(event)) return
    const drag = this.#begin(hit, event)
    // Asked after #begin, which may have closed the entry. One that is still open is taking cells
    // or could not be committed.
    if (!entry.snapshot.isOpen) entry.focus()
    if (!drag) return
    this.#drag = drag
    // Moves keep coming to the surface even when the pointer leaves it, which scrolling at the
    // edge relies on.
    surface.setPointerCapture(event.pointerId)
    const move = (next: PointerEvent): void => {
      // The button was released where nobody heard it: a later click would end this drag somewhere else.
      if (next.buttons === 0) return end(next)
      this.#lastEvent = next
      drag.move(this.#placeOf(next), next)
      this.#scrollAtEdge(next)
      grid.invalidate()
    }
    // Reached by release, by cancel and by a move without a pressed button.
    const end = (last: PointerEvent): void => {
      clearInterval(this.#scrolling)
      this.#scrolling = undefined
      surface.removeEventListener('pointermove', move)
      surface.removeEventListener('pointerup', end)
      surface.removeEventListener('pointercancel', end)
      // Cleared before the end step, so that frames() no longer shows the dragged frame when that
      // step has things drawn.
      this.#drag = undefined
      // Only a real release finishes the work; after a cancel no cells are moved or filled.
      if (last.type === 'pointerup') drag.end?.(last)
      grid.invalidate()
    }
    surface.addEventListener('pointermove', move)
    surface.addEventListener('pointerup', end)
    surface.addEventListener('pointercancel', end)
  }

  /**
   * The order of the cases is the rule here. Frames and pointing come before the commit, because
   * it would close the formula that they change. What follows the commit may rely on no entry
   * being open.
   */
  #begin(hit: Hit, event: PointerEvent): Drag | undefined {
    const { entry, followLink } = this.#options
    if (hit.kind === 'outline') return this.#toggleGroup(hit)
    if (hit.kind === 'frame') return this.#dragFrame(hit)
    // While a formula takes cells, the border of a heading counts as the heading itself.
    if ((hit.kind === 'column' || hit.kind === 'row') && hit.sized !== undefined && !entry.canPoint)
      return this.#resize(hit.kind, hit.sized, event)
    if (hit.kind === 'fill-handle') return this.#dragFill()
    if (entry.canPoint) return this.#point(hit, event)
    // An entry that cannot be committed stays open, and the press does nothing more.
    if (!entry.commit()) return undefined
    if (hit.kind === 'selection-edge') return this.#dragCells(event)
    // Without a link, Control falls through to #select, where it adds a range.
    if (hit.kind === 'cell' && (event.ctrlKey || event.metaKey) && followLink(hit.place)) return undefined
    return this.#select(hit, event)
  }

  #toggleGroup({ lines, group: { from, to, isClosed } }: Extract<Hit, { kind: 'outline' }>): undefined {
    const { editor, entry } = this.#options
    const { sheetId } = editor.snapshot
    // An open group gets hidden and a closed one shown. Nothing is given back, so no drag follows.
    if (entry.commit()) editor.edit(workbook => setLineLook(workbook, sheetId, lines, from, to, { isHidden: !isClosed }))
  }

  #select(hit: Hit, event: PointerEvent): Drag | undefined {
    const { editor, grid } = this.#options
    const { selection } = editor.snapshot
    // Measured once for the whole drag and handed to selectOnly and extendTo.
    const ground = { ...grid.linesOf(editor.sheet), merged: editor.book.feature(editor.sheet, 'merges') }
    const area = (from: Place, to: Place): CellArea => wholeLines(hit, areaOf(from, to))
    const place = placeOfHit(hit, grid)
    const isAdding = event.ctrlKey || event.metaKey
    // Shift keeps the active cell and replaces the last range: with A1 and C3:D4 selected and C3
    // active, a press on E6 gives A1 and C3:E6. Control wins over Shift and begins a new range
    // behind the others.
    const start: Selection =
      event.shiftKey && !isAdding
        ? { active: selection.active, ranges: [...selection.ranges.slice(0, -1), area(selection.active, place)] }
        : hit.kind === 'cell'
          ? selectOnly(place, ground)
          : { active: place, ranges: [area(place, place)] }
    const before = isAdding ? selection.ranges : []
    // Not revealed, here and in the moves: scrolling during a drag is left to #scrollAtEdge.
    editor.select({ active: start.active, ranges: [...before, ...start.ranges] }, { isRevealed: false })
    const { active } = start
    return {
      move: to => {
        // For headings only one coordinate counts. The other is set to 0, and area widens it to
        // the whole line.
        const corner = hit.kind === 'column' ? { ...to, row: 0 } : hit.kind === 'row' ? { ...to, column: 0 } : to
        const { selection: now } = editor.snapshot
        // Only the last range changes, so ranges added with Control before stay as they are.
        const next =
          hit.kind === 'cell' ? extendTo(now, corner, ground) : { active, ranges: [...now.ranges.slice(0, -1), area(active, corner)] }
        editor.select(next, { isRevealed: false })
      },
    }
  }

  /** A formula takes the pressed cells. */
  #point(hit: Hit, event: PointerEvent): Drag {
    const { entry, grid } = this.#options
    const place = placeOfHit(hit, grid)
    // Shift extends the cells pointed at last and Control adds others, but both need some to be
    // there. Otherwise the press begins anew.
    if (event.shiftKey && entry.snapshot.pointing) entry.extendPointed(place)
    else if ((event.ctrlKey || event.metaKey) && entry.snapshot.pointing) entry.pointAlso(place)
    else entry.point(place, wholeLines(hit, areaOf(place, place)))
    // Only a drag that began on a cell extends; from a heading it changes nothing.
    return { move: to => hit.kind === 'cell' && entry.extendPointed(to) }
  }

  #dragFrame({ frame, fixed }: Extract<Hit, { kind: 'frame' }>): Drag {
    const { frameMoved } = this.#options
    const from = frame.area
    let grabbed: Place | undefined
    // Stays the old area until the first move, so a release without one reports the frame with the
    // area it had.
    let area = from
    return {
      move(place) {
        // The first move sets where the frame is held, and later ones count from there. B2:C3 held
        // at C3 and dragged to C5 becomes B4:C5.
        grabbed ??= place
        // With a fixed corner the frame is resized between it and the pointer; without one it
        // moves as a whole.
        area = fixed ? areaOf(fixed, place) : shifted(from, place.row - grabbed.row, place.column - grabbed.column)
      },
      end: () => frameMoved(frame, area),
      frame: () => ({ ...frame, area, isDashed: true }),
    }
  }

  #dragFill(): Drag {
    const { editor, fill } = this.#options
    // With several ranges only the last one is filled from.
    const from = lastRange(editor.snapshot.selection)
    let to = from
    return {
      move: place => (to = filledArea(from, place)),
      // Control counts as it is at release, not as it was at the press.
      end: event => fill(from, to, event.ctrlKey || event.metaKey),
      frame: () => ({ area: to, isDashed: true }),
    }
  }

  #dragCells(pressed: PointerEvent): Drag {
    const { editor, moveCells } = this.#options
    const from = lastRange(editor.snapshot.selection)
    // The edge can be hit from just outside the range. Taken into it, the press counts as holding
    // the nearest cell, and the range does not jump by one.
    const grabbed = clampInto(from, this.#placeOf(pressed))
    let to = { row: from.startRow, column: from.startColumn }
    return {
      move: place => {
        const moved = shifted(from, place.row - grabbed.row, place.column - grabbed.column)
        to = { row: moved.startRow, column: moved.startColumn }
      },
      end: event => {
        // Dragged back to where it began, nothing is moved and no edit is made.
        if (to.row === from.startRow && to.column === from.startColumn) return
        moveCells(from, to, { isCopying: event.ctrlKey || event.metaKey, isInserting: event.shiftKey })
      },
      frame: () => ({ area: shifted(from, to.row - from.startRow, to.column - from.startColumn), isDashed: true }),
    }
  }

  #resize(kind: 'column' | 'row', place: number, pressed: PointerEvent): Drag {
    const { editor, grid } = this.#options
    const { zoom, isMirrored } = grid.layout.options
    const lines = grid.linesOf(editor.sheet)
    // The size at the press. Moves count from it and not from the last step, so roundings do not
    // add up.
    const before = kind === 'column' ? lines.columns.sizeOf(place) : lines.rows.sizeOf(place)
    // On a mirrored sheet a column grows when the pointer goes to the left.
    const direction = kind === 'column' && isMirrored ? -1 : 1
    let sizePx = before
    return {
      move: (_, event) => {
        const moved = kind === 'column' ? (event.clientX - pressed.clientX) * direction : event.clientY - pressed.clientY
        // The pointer moves in pixels of the screen, sizes are kept without zoom: 64 pixels
        // dragged by 20 at a zoom of 2 become 74. Below zero it stops at 0, which hides the line.
        sizePx = Math.max(0, Math.round(before + moved / zoom))
        const { workbook, sheetId } = editor.snapshot
        // The preview shows only the dragged line in its new size; the other selected ones follow
        // at the end.
        grid.preview = sheetOf(this.#resized(workbook, kind, [[place, place]], sizePx), sheetId)
      },
      end: () => {
        grid.preview = undefined
        const spans = spansFor(kind, place, editor.snapshot.selection)
        // A press on the border without a change of size makes no edit.
        if (sizePx !== before) editor.edit(workbook => this.#resized(workbook, kind, spans, sizePx))
      },
    }
  }

  /** Dragged to nothing, they are hidden. */
  #resized(workbook: Workbook, kind: 'column' | 'row', spans: readonly [number, number][], sizePx: number): Workbook {
    const { editor, grid } = this.#options
    const size = kind === 'column' ? pxToCharacters(sizePx, grid.widthUnit) : pxToPoints(sizePx)
    // A hidden line is given no size here. One that is sized by hand is also shown again and no
    // longer counts as fitted.
    const look = sizePx === 0 ? { isHidden: true } : { size, isHidden: false, isFitted: false }
    const lines = kind === 'column' ? 'columns' : 'rows'
    // Each span is applied to the result of the one before, so they make up a single edit.
    return spans.reduce((now, [from, to]) => setLineLook(now, editor.snapshot.sheetId, lines, from, to, look), workbook)
  }

  #pressTwice(event: MouseEvent): void {
    const { entry, editor, fillDown, fit, openDrawing } = this.#options
    const hit = this.#hit(event)
    // The border of a heading fits the whole selected lines when its own is among them, otherwise
    // just its own. This comes first, before a selected drawing is asked about.
    if ((hit.kind === 'column' || hit.kind === 'row') && hit.sized !== undefined) {
      for (const [from, to] of spansFor(hit.kind, hit.sized, editor.snapshot.selection))
        fit(hit.kind === 'column' ? 'columns' : 'rows', from, to)
    } else if (editor.snapshot.drawing !== undefined) openDrawing()
    else if (hit.kind === 'fill-handle') fillDown()
    else if ((hit.kind === 'cell' || hit.kind === 'selection-edge') && !entry.snapshot.isOpen) entry.open()
  }

  #openMenu(event: MouseEvent): void {
    const { editor, entry, openMenu } = this.#options
    // An entry that cannot be committed keeps the menu from opening.
    if (!entry.commit()) return
    // Looked up after the commit, which may have changed what lies under the pointer.
    const hit = this.#hit(event)
    const place = hit.kind === 'cell' ? hit.place : undefined
    const { selection } = editor.snapshot
    // A press outside of the selection means the cell there.
    const isInside = place
      ? selection.ranges.some(range => contains(range, place))
      : hit.kind === 'column'
        ? selection.ranges.some(range => hit.place >= range.startColumn && hit.place <= range.endColumn && range.endRow === LAST_ROW)
        : hit.kind === 'row'
          ? selection.ranges.some(range => hit.place >= range.startRow && hit.place <= range.endRow && range.endColumn === LAST_COLUMN)
          : true
    // The made-up event has no keys pressed, so this selects as a plain press does. The drag that
    // comes back is not used.
    if (!isInside) this.#select(hit, new PointerEvent('pointerdown'))
    openMenu(event, hit)
  }

  #hover(event: PointerEvent): void {
    if (this.#drag) return
    const { grid, entry } = this.#options
    const hit = this.#hit(event)
    // The edge and the handle lie over cells, so the cell beneath them is told as well.
    this.#tellHovered(['cell', 'selection-edge', 'fill-handle'].includes(hit.kind) ? this.#placeOf(event) : undefined)
    // While a formula takes cells, a press on the edge points at a cell, and the cursor says so.
    grid.surface.style.cursor = hit.kind === 'selection-edge' && entry.canPoint ? 'cell' : cursorOf(hit)
  }

  #tellHovered(place: Place | undefined): void {
    // Two missing places count as the same, so leaving the cells is told once.
    if (place?.row === this.#hovered?.row && place?.column === this.#hovered?.column) return
    this.#hovered = place
    this.#options.hovered(place)
  }

  /** A drag beyond the edge goes on by itself. */
  #scrollAtEdge(event: PointerEvent): void {
    const { grid } = this.#options
    const { left, top } = grid.surface.getBoundingClientRect()
    const [right, bottom] = [left + grid.surface.clientWidth, top + grid.surface.clientHeight]
    // The distance outside of the span, with its sign, and 0 within it. With an edge at 900, a
    // pointer at 930 gives 30, so the sheet scrolls faster the farther out it is.
    const beyond = (at: number, from: number, to: number): number => (at < from ? at - from : at > to ? at - to : 0)
    // Begins behind the headings, so a drag onto them scrolls back.
    const x = beyond(event.clientX, left + grid.layout.headingWidth, right)
    const y = beyond(event.clientY, top + grid.layout.headingHeight, bottom)
    if (x === 0 && y === 0) {
      clearInterval(this.#scrolling)
      this.#scrolling = undefined
      return
    }
    // One timer serves until the pointer is back inside or the drag ends. It reads the last event
    // at each step, so the speed follows the pointer.
    this.#scrolling ??= setInterval(() => {
      const last = this.#lastEvent!
      grid.scrollBy(
        beyond(last.clientX, left + grid.layout.headingWidth, right),
        beyond(last.clientY, top + grid.layout.headingHeight, bottom),
      )
      // The pointer may rest while the cells move beneath it, so the drag is told its new place.
      this.#drag?.move(this.#placeOf(last), last)
    }, SCROLL_STEP_MS)
  }
}

/**
 * A heading gives only a row or a column. The other one is taken from the first cells of the main
 * pane, so that the active cell is one in view, or is 0 without a pane.
 */
function placeOfHit(hit: Hit, grid: Grid): Place {
  const first = grid.layout.mainPane?.cells
  if (hit.kind === 'cell') return hit.place
  if (hit.kind === 'column') return { row: first?.startRow ?? 0, column: hit.place }
  if (hit.kind === 'row') return { row: hit.place, column: first?.startColumn ?? 0 }
  return { row: first?.startRow ?? 0, column: first?.startColumn ?? 0 }
}

/**
 * A column heading stands for all rows, a row heading for all columns, and the corner for both.
 * Other hits keep the area as it is.
 */
function wholeLines({ kind }: Hit, area: CellArea): CellArea {
  const isWholeColumn = kind === 'column' || kind === 'corner'
  const isWholeRow = kind === 'row' || kind === 'corner'
  return {
    startRow: isWholeColumn ? 0 : area.startRow,
    endRow: isWholeColumn ? LAST_ROW : area.endRow,
    startColumn: isWholeRow ? 0 : area.startColumn,
    endColumn: isWholeRow ? LAST_COLUMN : area.endColumn,
  }
}

/** The whole rows or columns that are selected, when the dragged one is among them. */
function spansFor(kind: 'column' | 'row', place: number, { ranges }: Selection): [from: number, to: number][] {
  // With the columns B to D selected, dragging the border of C gives [[1, 3]], while dragging that
  // of F gives [[5, 5]]. A range that does not reach from the first to the last row is no whole
  // column.
  const spans = ranges.flatMap((range): [number, number][] => {
    if (kind === 'column') return range.startRow === 0 && range.endRow === LAST_ROW ? [[range.startColumn, range.endColumn]] : []
    return range.startColumn === 0 && range.endColumn === LAST_COLUMN ? [[range.startRow, range.endRow]] : []
  })
  return spans.some(([from, to]) => place >= from && place <= to) ? spans : [[place, place]]
}

/** Stays on the sheet. */
function shifted(area: CellArea, rows: number, columns: number): CellArea {
  // The way is shortened, not the area, so its size stays. An area that starts at row 2 and shall
  // go up by 5 goes up by 2; whole columns cannot go up or down.
  const down = Math.min(LAST_ROW - area.endRow, Math.max(-area.startRow, rows))
  const across = Math.min(LAST_COLUMN - area.endColumn, Math.max(-area.startColumn, columns))
  return {
    startRow: area.startRow + down,
    endRow: area.endRow + down,
    startColumn: area.startColumn + across,
    endColumn: area.endColumn + across,
  }
}

/**
 * A place inside stays as it is; one outside becomes the nearest cell of the area.
 */
function clampInto({ startRow, endRow, startColumn, endColumn }: CellArea, { row, column }: Place): Place {
  return { row: Math.min(endRow, Math.max(startRow, row)), column: Math.min(endColumn, Math.max(startColumn, column)) }
}

/** The handle fills along one axis: the one in which the pointer is farther away. */
function filledArea(from: CellArea, { row, column }: Place): CellArea {
  const down = row > from.endRow ? row - from.endRow : row < from.startRow ? from.startRow - row : 0
  const across = column > from.endColumn ? column - from.endColumn : column < from.startColumn ? from.startColumn - column : 0
  // With B2:C3 and the pointer at E7, 4 rows down beat 2 columns across, and the result is B2:C7.
  // Equal distances go along the rows, and a pointer inside gives the area unchanged.
  if (down >= across) return { ...from, startRow: Math.min(from.startRow, row), endRow: Math.max(from.endRow, row) }
  return { ...from, startColumn: Math.min(from.startColumn, column), endColumn: Math.max(from.endColumn, column) }
}
