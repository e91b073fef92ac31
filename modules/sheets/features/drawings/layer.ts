// Charts, pictures and shapes over the cells: drawn, selected, moved and resized.

import type { CellArea } from '../../../../main/xlsx/contract'
import { sheetRefusal, type Refusal } from '../../editing/guard'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { Grid, Layer } from '../../grid/grid'
import type { Box, Pane } from '../../grid/layout'
import type { Frame } from '../../grid/paint-overlays'
import type { Scene } from '../../grid/scene'
import { readRanges } from '../../formula/cell-ranges'
import { changeDrawing, selectedDrawing } from './add-drawing'
import { moveChartCells, referencesOf } from './chart-cells'
import { DrawingPainter } from './painter'
import { boxOfAnchor, placedIn } from './place'
import type { Drawing } from '../../model/features/drawings'

/**
 * Radius of the drawn circles in pixels. They can be grabbed 3 pixels further out.
 */
const HANDLE = 4
const ARROWS: Record<string, [x: number, y: number]> = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, -1], ArrowDown: [0, 1] }
const STEP_PX = 8
/** Which sides a handle moves: -1 the near one, 1 the far one. */
const HANDLES = [-1, 0, 1].flatMap(x => [-1, 0, 1].map(y => ({ x, y }))).filter(({ x, y }) => x !== 0 || y !== 0)

/**
 * Serves twice: as what was pressed, with the box at that moment, and as the running state, with
 * the box where the object is now.
 */
interface Drag {
  id: string
  /** Missing while the whole object is moved. */
  handle?: { x: number; y: number }
  box: Box
  /** Where it was pressed. */
  pane: Pane
}

/**
 * Painting and hit tests turn anchors into boxes on the screen, and changes turn boxes back into
 * anchors with `placedIn`. While an object is dragged only `#drag` changes and the grid repaints;
 * the drawing itself is changed once, when the pointer is let go.
 */
export class DrawingLayer implements Layer {
  readonly #editor: SheetsEditor
  readonly #grid: Grid
  readonly #painter: DrawingPainter
  /**
   * Stays undefined after a press until the pointer has moved 3 pixels, so a mere click moves
   * nothing.
   */
  #drag: Drag | undefined

  constructor(editor: SheetsEditor, grid: Grid) {
    this.#editor = editor
    this.#grid = grid
    this.#painter = new DrawingPainter(editor, () => grid.invalidate())
  }

  readonly paint = (scene: Scene, pane: Pane): void => {
    const drawings = this.#drawings
    if (drawings.length === 0) return
    const { context, layout } = scene
    const { clip } = pane
    // The clip keeps objects within their pane, and `restore` has to lift it again for whatever is
    // painted later.
    context.save()
    context.beginPath()
    context.rect(clip.x, clip.y, clip.width, clip.height)
    context.clip()
    for (const drawing of drawings) {
      // The dragged object goes through the same `placedIn` as in `#place`, so what is seen while
      // dragging is what will be stored.
      const shown = this.#drag?.id === drawing.id ? placedIn(drawing, this.#drag.box, layout, this.#drag.pane) : drawing
      const box = boxOfAnchor(shown.anchor, layout, pane)
      if (box.x > clip.x + clip.width || box.y > clip.y + clip.height || box.x + box.width < clip.x || box.y + box.height < clip.y) continue
      this.#painter.paint(scene, shown, box)
      // Handles are painted with their object, so objects further on in the list can cover them.
      if (drawing.id === this.#editor.snapshot.drawing) paintHandles(scene, box)
    }
    context.restore()
  }

  /** True when an object was pressed. */
  press(event: PointerEvent): boolean {
    // The event counts from the window's corner, the layout from the grid's.
    const { left, top } = this.#grid.root.getBoundingClientRect()
    const [x, y] = [event.clientX - left, event.clientY - top]
    const { layout } = this.#grid
    const pane = layout.paneAt(x, y)
    if (!pane) return false
    // Handles of the selected object are tried first, so they can be grabbed even where another
    // object lies over them.
    const selected = this.#drawings.find(({ id }) => id === this.#editor.snapshot.drawing)
    const handle = selected && handleAt(boxOfAnchor(selected.anchor, layout, pane), x, y)
    // Later drawings are painted over earlier ones, so the last hit is the one on top.
    const hit = handle ? selected : this.#drawings.findLast(drawing => isInside(boxOfAnchor(drawing.anchor, layout, pane), x, y))
    if (!hit) return false
    this.#editor.selectDrawing(hit.id)
    // On a protected sheet an object can still be selected, but no drag begins.
    if (!sheetRefusal(this.#editor))
      this.#startDrag(event, { id: hit.id, ...(handle && { handle }), box: boxOfAnchor(hit.anchor, layout, pane), pane })
    return true
  }

  /** Arrows move the selected object, and with Shift its far corner; with Ctrl pixel by pixel. */
  pressKey({ key, shiftKey, ctrlKey, metaKey }: KeyboardEvent, refuse: (refusal: Refusal) => void): boolean {
    const { drawing } = this.#editor.snapshot
    const [x = 0, y = 0] = ARROWS[key] ?? []
    const isRemoved = key === 'Delete' || key === 'Backspace'
    // False leaves the key to others: nothing is selected, or the key is neither an arrow nor one
    // that deletes.
    if (drawing === undefined || (x === 0 && y === 0 && !isRemoved)) return false
    const refusal = sheetRefusal(this.#editor)
    // A refused key still counts as handled, so it does not go on to act on the cells.
    if (refusal) {
      refuse(refusal)
      return true
    }
    const step = ctrlKey || metaKey ? 1 : STEP_PX
    const { layout } = this.#grid
    changeDrawing(this.#editor, drawing, now => {
      // Undefined in place of the drawing removes it.
      if (isRemoved) return undefined
      const box = boxOfAnchor(now.anchor, layout)
      // Shift works like pulling the corner at the lower right: Shift and ArrowRight make the
      // object 8 pixels wider.
      const moved = shiftKey
        ? resized(box, { x: 1, y: 1 }, x * step, y * step, false)
        : { ...box, x: box.x + x * step, y: box.y + y * step }
      return placedIn(now, moved, layout)
    })
    return true
  }

  /** Around the cells that the selected chart shows, as far as they lie on this sheet: its categories, then each series. */
  dataFrames(): Frame[] {
    const { snapshot, book, sheet } = this.#editor
    const chart = selectedDrawing(this.#editor)?.chart
    if (!chart) return []
    return referencesOf(chart).flatMap((reference, index) => {
      const ranges = reference === undefined ? undefined : readRanges(book, sheet.id, reference)
      // A reference to several ranges or to another sheet gets no frame. The others keep their
      // `index`, since `moveData` uses it to tell which reference to change.
      const own = ranges?.length === 1 && ranges[0]!.sheetId === snapshot.sheetId ? [ranges[0]!.area] : []
      return own.map((area): Frame => ({ area, color: index, index, isFilled: true, hasHandles: true }))
    })
  }

  /** Other cells for what a frame stands for. */
  async moveData(index: number, area: CellArea): Promise<void> {
    const { drawing } = this.#editor.snapshot
    if (drawing !== undefined && !sheetRefusal(this.#editor)) await moveChartCells(this.#editor, drawing, index, area)
  }

  get #drawings(): readonly Drawing[] {
    return this.#editor.book.feature(this.#editor.sheet, 'drawings')
  }

  #startDrag(pressed: PointerEvent, { id, handle, box, pane }: Drag): void {
    const { surface } = this.#grid
    // With the pointer captured, moves and the release arrive even when it leaves the surface.
    surface.setPointerCapture(pressed.pointerId)
    const move = (event: PointerEvent): void => {
      const [dx, dy] = [event.clientX - pressed.clientX, event.clientY - pressed.clientY]
      // Once a drag has begun the threshold no longer counts, so the object can be brought back to
      // where it was.
      if (!this.#drag && Math.hypot(dx, dy) < 3) return
      // Reckoned from the box at the press and the whole distance, not from the last move, so that
      // limits on the size leave no error behind.
      const moved = handle ? resized(box, handle, dx, dy, event.shiftKey) : { ...box, x: box.x + dx, y: box.y + dy }
      this.#drag = { id, handle, box: moved, pane }
      this.#grid.invalidate()
    }
    const end = (event: PointerEvent): void => {
      surface.removeEventListener('pointermove', move)
      surface.removeEventListener('pointerup', end)
      surface.removeEventListener('pointercancel', end)
      const drag = this.#drag
      // Cleared before placing, so the next painting shows the stored anchor.
      this.#drag = undefined
      // A cancelled drag is dropped, and the object is back in its old place.
      if (drag && event.type === 'pointerup') this.#place(drag)
      this.#grid.invalidate()
    }
    surface.addEventListener('pointermove', move)
    surface.addEventListener('pointerup', end)
    surface.addEventListener('pointercancel', end)
  }

  #place({ id, box, pane }: Drag): void {
    changeDrawing(this.#editor, id, drawing => placedIn(drawing, box, this.#grid.layout, pane))
  }
}

function paintHandles({ context, palette }: Scene, box: Box): void {
  context.strokeStyle = palette.accent
  context.lineWidth = 1.5
  context.strokeRect(box.x, box.y, box.width, box.height)
  for (const { x, y } of HANDLES) {
    context.beginPath()
    // Turns -1, 0 and 1 into the near edge, the middle and the far edge.
    context.arc(box.x + ((x + 1) * box.width) / 2, box.y + ((y + 1) * box.height) / 2, HANDLE, 0, 2 * Math.PI)
    context.fillStyle = palette.surface
    context.fill()
    context.stroke()
  }
}

function handleAt(box: Box, x: number, y: number): Drag['handle'] {
  return HANDLES.find(handle => {
    const [atX, atY] = [box.x + ((handle.x + 1) * box.width) / 2, box.y + ((handle.y + 1) * box.height) / 2]
    // A square of 7 pixels to each side, easier to hit than the circle.
    return Math.abs(x - atX) <= HANDLE + 3 && Math.abs(y - atY) <= HANDLE + 3
  })
}

function isInside(box: Box, x: number, y: number): boolean {
  return x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height
}

/** Corners keep the proportions while Shift is held. */
function resized(box: Box, handle: { x: number; y: number }, dx: number, dy: number, isProportional: boolean): Box {
  // Pulling the left handle of a box 100 wide by 30 to the right gives 100 - 30 = 70. Below 8
  // pixels it stops shrinking.
  const width = Math.max(8, box.width + handle.x * dx)
  const free = Math.max(8, box.height + handle.y * dy)
  // The width leads and the pointer's way up or down is ignored: 200 by 100 pulled to a width of
  // 300 becomes 150 high. Handles on the sides change one measure even with Shift.
  const height = isProportional && handle.x !== 0 && handle.y !== 0 ? (width * box.height) / box.width : free
  return {
    x: handle.x < 0 ? box.x + box.width - width : box.x,
    y: handle.y < 0 ? box.y + box.height - height : box.y,
    width,
    height,
  }
}
