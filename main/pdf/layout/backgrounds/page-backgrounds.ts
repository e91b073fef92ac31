// Large areas of colour behind the text. What is found goes from the lists it was in.

import { holdsCenterOf, rectArea, rectHeight, rectHolds, rectWidth, type Rect } from '../measures'
import type { PageShapes, ShapeFill } from '../records'
import { isNearWhite } from './colors'

/** A share of the page's width and height. */
const BG_COVER_RATIO = 0.94

const TILE_MAX_COUNT = 6
const TILE_MIN_AREA_RATIO = 0.08
const TILE_COVER_MIN = 0.95
/** Points on each side of the page that are looked at. */
const TILE_GRID = 24
const TILE_MAX_CHARS = 10
const TILE_MIN_ALPHA = 250
const TILE_STROKE_TOL_PT = 2

const PANEL_MIN_AREA_RATIO = 0.18
const PANEL_MAX_AREA_RATIO = 0.85
const PANEL_FULL_DIM_RATIO = 0.96
const PANEL_EDGE_TOL_PT = 2
const PANEL_MIN_CHARS = 4
/** Panels lie beneath everything else. */
const PANEL_Z_PREFIX = 3

/** The colour of the page: that of the topmost fill that covers it. */
export function extractPageBackground(fills: ShapeFill[], widthPt: number, heightPt: number): string | undefined {
  const covers = ({ box }: ShapeFill) => rectWidth(box) >= BG_COVER_RATIO * widthPt && rectHeight(box) >= BG_COVER_RATIO * heightPt
  return takeOut(fills, covers).at(-1)?.color
}

/** A few areas that cover a page nearly without text, such as a title page. */
export function extractFullBleedTiles(shapes: PageShapes, charCount: number, widthPt: number, heightPt: number): ShapeFill[] {
  if (charCount > TILE_MAX_CHARS) return []
  const isTile = ({ box, alpha = 255 }: ShapeFill) => alpha >= TILE_MIN_ALPHA && rectArea(box) >= TILE_MIN_AREA_RATIO * widthPt * heightPt
  const tiles = shapes.fills.filter(isTile)
  const boxes = tiles.map(tile => tile.box)
  if (tiles.length < 2 || tiles.length > TILE_MAX_COUNT || coveredShare(boxes, widthPt, heightPt) < TILE_COVER_MIN) return []
  takeOut(shapes.fills, isTile)
  takeOut(shapes.strokes, ({ box: { x0, y0, x1, y1 } }) =>
    boxes.some(tile => rectHolds(tile, x0, y0, TILE_STROKE_TOL_PT) && rectHolds(tile, x1, y1, TILE_STROKE_TOL_PT)),
  )
  return tiles.map(tile => ({ ...tile, box: clampToPage(tile.box, widthPt, heightPt) }))
}

/** The share of points spread evenly over the page that lie in one of the boxes. */
export function coveredShare(boxes: readonly Rect[], widthPt: number, heightPt: number): number {
  let covered = 0
  for (let row = 0; row < TILE_GRID; row++) {
    for (let column = 0; column < TILE_GRID; column++) {
      const x = ((column + 0.5) / TILE_GRID) * widthPt
      const y = ((row + 0.5) / TILE_GRID) * heightPt
      if (boxes.some(box => rectHolds(box, x, y))) covered++
    }
  }
  return covered / TILE_GRID ** 2
}

/** Bands along an edge of the page that carry text, the lowest first. */
export function extractBackgroundPanels(fills: ShapeFill[], charBoxes: readonly Rect[], widthPt: number, heightPt: number): ShapeFill[] {
  const isPanel = ({ box, color }: ShapeFill) => {
    const share = rectArea(box) / (widthPt * heightPt)
    const isFullHeight = rectHeight(box) >= PANEL_FULL_DIM_RATIO * heightPt && touchesEdge(box.x0, box.x1, widthPt)
    const isFullWidth = rectWidth(box) >= PANEL_FULL_DIM_RATIO * widthPt && touchesEdge(box.y0, box.y1, heightPt)
    return (
      !isNearWhite(color) &&
      share >= PANEL_MIN_AREA_RATIO &&
      share <= PANEL_MAX_AREA_RATIO &&
      (isFullHeight || isFullWidth) &&
      charBoxes.filter(char => holdsCenterOf(box, char)).length >= PANEL_MIN_CHARS
    )
  }
  const end = [...fills.slice(0, PANEL_Z_PREFIX), undefined].findIndex(fill => !fill || !isPanel(fill))
  return fills.splice(0, end)
}

function touchesEdge(from: number, to: number, length: number): boolean {
  return from <= PANEL_EDGE_TOL_PT || to >= length - PANEL_EDGE_TOL_PT
}

function clampToPage({ x0, y0, x1, y1 }: Rect, widthPt: number, heightPt: number): Rect {
  return { x0: Math.max(0, x0), y0: Math.max(0, y0), x1: Math.min(widthPt, x1), y1: Math.min(heightPt, y1) }
}

/** Removes from the list what it gives. */
export function takeOut<Item>(list: Item[], isTaken: (item: Item) => boolean): Item[] {
  const taken = list.filter(isTaken)
  if (taken.length > 0) {
    const gone = new Set(taken)
    const rest = list.filter(item => !gone.has(item))
    list.length = 0
    for (const item of rest) list.push(item)
  }
  return taken
}
