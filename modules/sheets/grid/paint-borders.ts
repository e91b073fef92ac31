// Borders of cells, in all styles that files know.

import type { BorderEdge, CellStyle } from '../../../main/xlsx/contract'
import type { Box } from './layout'
import { readableOn, type Palette } from './palette'

interface Stroke {
  /**
   * For a double border this is the room of both lines with the gap; each is drawn 1 pixel wide.
   */
  width: number
  dash?: readonly number[]
  isDouble?: boolean
}

const STROKES: Record<string, Stroke> = {
  hair: { width: 1, dash: [1, 1] },
  thin: { width: 1 },
  medium: { width: 2 },
  thick: { width: 3 },
  double: { width: 3, isDouble: true },
  dotted: { width: 1, dash: [2, 2] },
  dashed: { width: 1, dash: [4, 2] },
  dashDot: { width: 1, dash: [6, 2, 2, 2] },
  dashDotDot: { width: 1, dash: [6, 2, 2, 2, 2, 2] },
  mediumDashed: { width: 2, dash: [6, 3] },
  mediumDashDot: { width: 2, dash: [8, 3, 3, 3] },
  mediumDashDotDot: { width: 2, dash: [8, 3, 3, 3, 3, 3] },
  slantDashDot: { width: 2, dash: [8, 3, 4, 3] },
}

/**
 * The half pixels put a stroke on the middle of a pixel, so that odd widths fill whole ones: with
 * `box.x` 100 a thin left border fills just pixel 99.
 */
export function paintBorders(context: CanvasRenderingContext2D, box: Box, style: CellStyle, palette: Palette): void {
  const { borderTop, borderBottom, borderLeft, borderRight, borderDiagonal, diagonalUp, diagonalDown } = style
  // Borders lie on the lines between cells, which are the last pixels of the cells before them.
  const [left, top, right, bottom] = [box.x - 0.5, box.y - 0.5, box.x + box.width - 0.5, box.y + box.height - 0.5]
  if (borderTop) line(context, borderTop, palette, [left, top, right, top])
  if (borderBottom) line(context, borderBottom, palette, [left, bottom, right, bottom])
  if (borderLeft) line(context, borderLeft, palette, [left, top, left, bottom])
  if (borderRight) line(context, borderRight, palette, [right, top, right, bottom])
  if (borderDiagonal && diagonalDown) line(context, borderDiagonal, palette, [left, top, right, bottom])
  if (borderDiagonal && diagonalUp) line(context, borderDiagonal, palette, [left, bottom, right, top])
}

type Ends = readonly [x1: number, y1: number, x2: number, y2: number]

function line(context: CanvasRenderingContext2D, { style, color }: BorderEdge, palette: Palette, [x1, y1, x2, y2]: Ends): void {
  // A style without an entry is drawn as a thin line.
  const { width, dash, isDouble } = STROKES[style] ?? STROKES['thin']!
  // On a dark palette a colour of the file is passed through `readableOn` with the surface; a
  // border without a colour takes that of the text.
  context.strokeStyle = color ? (palette.isDark ? readableOn(palette.surface, color) : color) : palette.text
  context.lineWidth = isDouble ? 1 : width
  if (dash) context.setLineDash([...dash])
  const isFlat = y1 === y2
  // A double border leaves its middle pixel free. A width of 2 is moved by half a pixel, as it
  // would otherwise cover two pixels by half: around 99.5 it becomes 99 to 101.
  for (const offset of isDouble ? [-1, 1] : [width === 2 ? 0.5 : 0]) {
    const [dx, dy] = isFlat ? [0, offset] : [offset, 0]
    // Corners are closed by half the width of the other border.
    const more = !dash && (isFlat || x1 === x2) ? 0.5 : 0
    context.beginPath()
    context.moveTo(x1 + dx - (isFlat ? more : 0), y1 + dy - (isFlat ? 0 : more))
    context.lineTo(x2 + dx + (isFlat ? more : 0), y2 + dy + (isFlat ? 0 : more))
    context.stroke()
  }
  // The dash stays on the context, so without this the next solid border would be dashed as well.
  if (dash) context.setLineDash([])
}
