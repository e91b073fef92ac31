// Alignment, shading and borders of cells.

import { isWhite } from '../backgrounds'
import {
  holdsCenterOf,
  overlapRatio,
  rectArea,
  rectCenterX,
  rectCenterY,
  rectHeight,
  rectUnionAll,
  rectWidth,
  type Rect,
} from '../measures'
import type { ExtractedChar, IrLine, IrTableCell, ShapeFill, ShapeStroke } from '../records'
import { FILL_MAX_AREA_RATIO, isInked } from './implied-lines'
import { CONNECT_TOL } from './stroke-groups'

/** A cell must be this much larger than its text to tell how it is aligned. */
const VALIGN_MIN_SLACK = 1.25
const HALIGN_MIN_SLACK = 1.15
/** Points, or a share of the cell's height or width, whichever is more. */
const VALIGN_TOL_PT = 1.5
const VALIGN_TOL_RATIO = 0.08
const HALIGN_TOL_PT = 1.5
const SAME_BASELINE_PT = 0.5
const HALIGN_TOL_RATIO = 0.04
/** A share of the length of all lines. */
const BORDER_COLOR_DOMINANCE = 0.8
const DEFAULT_BORDER_COLOR = '000000'

/** Nothing for text at the top. */
export function detectCellVAlign(cell: Rect, chars: readonly ExtractedChar[]): IrTableCell['vAlign'] {
  const text = rectUnionAll(chars.filter(isInked).map(char => char.box))
  const height = rectHeight(cell)
  if (rectHeight(text) === 0 || height <= VALIGN_MIN_SLACK * rectHeight(text)) return undefined
  const tolerance = Math.max(VALIGN_TOL_PT, VALIGN_TOL_RATIO * height)
  if (Math.abs(rectCenterY(text) - rectCenterY(cell)) < tolerance) return 'center'
  return text.y0 - cell.y0 < tolerance ? 'bottom' : undefined
}

/** Letters without a foot, such as figures, reach as high as others and not as low: words on one baseline are aligned alike. */
export function withOneVAlign(row: readonly IrTableCell[]): IrTableCell[] {
  const baselineOf = ({ blocks: [block, ...others] }: IrTableCell): number | undefined =>
    others.length === 0 && block?.kind === 'text' && block.lines.length === 1 ? block.lines[0]!.baseline : undefined
  return row.map(cell => {
    const baseline = baselineOf(cell)
    if (baseline === undefined) return cell
    const beside = row.filter(other => Math.abs((baselineOf(other) ?? Infinity) - baseline) < SAME_BASELINE_PT)
    const shareOf = (place: VerticalPlace): number => beside.filter(({ vAlign = 'top' }) => vAlign === place).length
    const [place] = (['top', 'center', 'bottom'] as const).toSorted((one, other) => shareOf(other) - shareOf(one))
    const { vAlign: _, ...plain } = cell
    return place === 'top' ? plain : { ...plain, vAlign: place! }
  })
}

type VerticalPlace = 'top' | NonNullable<IrTableCell['vAlign']>

/** The alignment of a paragraph's lines; nothing for text at the left. */
export function detectCellHAlign(cell: Rect, lines: readonly IrLine[]): 'center' | 'right' | undefined {
  const width = rectWidth(cell)
  const boxes = lines.map(line => line.box)
  if (boxes.length === 0 || width <= HALIGN_MIN_SLACK * Math.max(...boxes.map(rectWidth))) return undefined
  const tolerance = Math.max(HALIGN_TOL_PT, HALIGN_TOL_RATIO * width)
  if (boxes.every(box => Math.abs(rectCenterX(box) - rectCenterX(cell)) < tolerance)) return 'center'
  return boxes.every(box => cell.x1 - box.x1 < tolerance && box.x0 - cell.x0 >= tolerance) ? 'right' : undefined
}

/** The colour of nearly all lines, unless it is black. */
export function latticeBorderColor(grid: Rect, strokes: readonly ShapeStroke[]): string | undefined {
  const lengths = new Map<string, number>()
  let total = 0
  for (const { box, color, fromForm } of strokes) {
    if (fromForm || !holdsCenterOf(grid, box, CONNECT_TOL)) continue
    const length = Math.max(rectWidth(box), rectHeight(box))
    lengths.set(color, (lengths.get(color) ?? 0) + length)
    total += length
  }
  const color = [...lengths].find(([, length]) => length > 0 && length >= BORDER_COLOR_DOMINANCE * total)?.[0]
  return color === DEFAULT_BORDER_COLOR ? undefined : color
}

/** The topmost shading under most of the cell. */
export function cellFill(cell: Rect, fills: readonly ShapeFill[], tableArea: number): string | undefined {
  return fills.findLast(
    ({ box, color }) => rectArea(box) <= FILL_MAX_AREA_RATIO * tableArea && !isWhite(color) && overlapRatio(cell, box) > 0.5,
  )?.color
}
