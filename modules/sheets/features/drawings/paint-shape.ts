// Shapes and text boxes.

import { fontStack } from '../../../../common'
import type { VisualObject } from '../../../../main/xlsx/contract'
import { outlineOf } from '../../../editor'
import type { Box } from '../../grid/layout'
import { frameOf } from './place'
import { textPath } from './text-path'

/**
 * Pixels in a point at zoom 1, about 1.33: text of 11 points becomes 14.67 px high.
 */
const POINT_PX = 96 / 72
/**
 * Dash and gap lengths in multiples of the line width. A name that is not listed here gives a
 * solid line.
 */
const DASHES: Record<string, readonly number[]> = {
  dash: [4, 3],
  sysDash: [3, 1],
  dot: [1, 3],
  sysDot: [1, 1],
  dashDot: [4, 3, 1, 3],
  lgDash: [8, 3],
}
/**
 * In points, so at zoom 1 the sides keep 9.6 px free and the top or bottom 4.8 px.
 */
const MARGIN = { x: 7.2, y: 3.6 }

/**
 * The outline is painted first and the text over it, in two nested saved states: the outer one
 * holds the turn, which both share, and the inner one the flip, which would mirror the letters.
 */
export function paintShape(
  context: CanvasRenderingContext2D,
  shape: VisualObject,
  box: Box,
  zoom: number,
  fonts: ThemeFonts,
  picture?: CanvasImageSource,
): void {
  const { rotation = 0, flipH, flipV, isTextUpright } = shape
  const { width, height } = frameOf(shape, box, zoom)
  context.save()
  // Turning and flipping go around the origin, so it has to be the middle of the box first. The
  // frame may differ from the box in size, but has the same middle.
  context.translate(box.x + box.width / 2, box.y + box.height / 2)
  context.rotate((rotation * Math.PI) / 180)
  context.save()
  context.scale(flipH ? -1 : 1, flipV ? -1 : 1)
  context.translate(-width / 2, -height / 2)
  paintOutline(context, shape, width, height, zoom, picture)
  context.restore()
  // Upright text is turned back by the same angle and laid out in the box around the shape, as the
  // unturned frame no longer fits it.
  const room = isTextUpright ? box : { width, height }
  if (isTextUpright) context.rotate((-rotation * Math.PI) / 180)
  context.translate(-room.width / 2, -room.height / 2)
  paintParagraphs(context, shape, room.width, room.height, zoom, fonts)
  context.restore()
}

function paintOutline(
  context: CanvasRenderingContext2D,
  shape: VisualObject,
  width: number,
  height: number,
  zoom: number,
  picture?: CanvasImageSource,
): void {
  const { customPath, fillColor, lineColor, lineWidth = 0.75, lineDash, lineCap } = shape
  // A custom path may fill another outline than the one it strokes; without a `fillD` both are the
  // same.
  const { stroke, fill } = customPath
    ? { stroke: customPath.d, fill: customPath.fillD ?? customPath.d }
    : outlineOf(shape.shapeType ?? 'rect', width, height)
  // Custom paths count in units of their own and are stretched: one that is 200 wide, in a shape
  // of 100 px, gets the factor 0.5. The other outlines are already made for the size.
  const [across, down] = customPath ? [width / customPath.width, height / customPath.height] : [1, 1]
  const [outline, filled] = [textPath(stroke, across, down), textPath(fill, across, down)]
  if (picture) {
    // A clip can only be taken back by restoring. Left in place, it would cut off the outer half
    // of the line that is stroked below.
    context.save()
    context.clip(filled)
    context.drawImage(picture, 0, 0, width, height)
    context.restore()
  } else if (fillColor && !customPath?.strokeOnly && !isLine(shape)) {
    // A gradient goes before the plain colour, but is only reached when there is a `fillColor`
    // too.
    context.fillStyle = gradientOf(context, shape, width, height) ?? fillColor
    context.fill(filled)
  }
  if (!lineColor || lineColor === 'none') return
  context.strokeStyle = lineColor
  // The default of 0.75 points is 1 px at zoom 1. However far it is zoomed out, a line stays at
  // least 0.5 px wide.
  context.lineWidth = Math.max(0.5, lineWidth * POINT_PX * zoom)
  context.lineCap = lineCap === 'rnd' ? 'round' : lineCap === 'sq' ? 'square' : 'butt'
  // Has to follow the setting of `lineWidth`, which it reads back: `dash` on a line of 2 px gives
  // 8 px drawn and 6 px free.
  context.setLineDash((DASHES[lineDash ?? ''] ?? []).map(part => part * context.lineWidth))
  context.stroke(outline)
  context.setLineDash([])
}

function gradientOf(
  context: CanvasRenderingContext2D,
  { fillGradient }: VisualObject,
  width: number,
  height: number,
): CanvasGradient | undefined {
  if (!fillGradient) return undefined
  const angle = (fillGradient.angle * Math.PI) / 180
  // Half the way from the start to the end, seen from the middle. With angle 0 and 100 by 50 px,
  // the gradient runs from (0, 25) to (100, 25); with 90 it runs from top to bottom.
  const [dx, dy] = [(Math.cos(angle) * width) / 2, (Math.sin(angle) * height) / 2]
  const gradient = context.createLinearGradient(width / 2 - dx, height / 2 - dy, width / 2 + dx, height / 2 + dy)
  for (const { position, color } of fillGradient.stops) gradient.addColorStop(position, color)
  return gradient
}

/** Flow charts have connectors of their own, which are no lines. */
export function isLine({ shapeType = '' }: VisualObject): boolean {
  // Two patterns: a name that starts with "line", or one that ends in "Connector" and a digit.
  // `straightConnector1` is a line, `flowChartConnector` is not.
  return /^line|Connector\d$/.test(shapeType)
}

type ThemeFonts = Record<'major' | 'minor', string>

interface Line {
  pieces: { text: string; font: string; color: string; width: number; isUnderlined: boolean }[]
  width: number
  height: number
  align: string
}

function paintParagraphs(
  context: CanvasRenderingContext2D,
  shape: VisualObject,
  width: number,
  height: number,
  zoom: number,
  fonts: ThemeFonts,
): void {
  const lines = linesOf(context, shape, width - 2 * MARGIN.x * POINT_PX * zoom, zoom, fonts)
  if (lines.length === 0) return
  const total = lines.reduce((sum, line) => sum + line.height, 0)
  const { textAnchor } = shape
  const margin = MARGIN.y * POINT_PX * zoom
  // Centred text leaves the margin out. With a height of 100 and lines of 40 in all, it starts at
  // 30, and at the bottom at 55.2 for zoom 1. Text higher than the shape gets a negative start
  // when centred, and the clip cuts both ends.
  let y = textAnchor === 'ctr' ? (height - total) / 2 : textAnchor === 'b' ? height - total - margin : margin
  context.save()
  context.beginPath()
  context.rect(0, 0, width, height)
  context.clip()
  context.textBaseline = 'alphabetic'
  for (const line of lines) {
    // Measured against the full width, so centring needs no margin, while left and right add or
    // take off one side.
    const room = width - line.width
    const side = MARGIN.x * POINT_PX * zoom
    let x = line.align === 'ctr' || line.align === 'center' ? room / 2 : line.align === 'r' || line.align === 'right' ? room - side : side
    for (const { text, font, color, width: pieceWidth, isUnderlined } of line.pieces) {
      context.font = font
      context.fillStyle = color
      context.fillText(text, x, y + line.height * 0.78)
      if (isUnderlined) context.fillRect(x, y + line.height * 0.86, pieceWidth, Math.max(1, zoom))
      x += pieceWidth
    }
    y += line.height
  }
  context.restore()
}

function linesOf(
  context: CanvasRenderingContext2D,
  { text, paragraphs = plainParagraphs(text), textColor = '#000000', textFont = '+mn-lt' }: VisualObject,
  room: number,
  zoom: number,
  fonts: ThemeFonts,
): Line[] {
  return paragraphs.flatMap(({ align = 'l', runs }) => {
    const lines: Line[] = [{ pieces: [], width: 0, height: 0, align }]
    for (const run of runs) {
      const { color = textColor, bold, italic, underline = false, size = 11, font: face = textFont } = run
      const sizePx = size * POINT_PX * zoom
      const font = `${italic ? 'italic ' : ''}${bold ? '700 ' : ''}${sizePx}px ${fontStack([face === '+mj-lt' ? fonts.major : face === '+mn-lt' ? fonts.minor : face])!}`
      // `measureText` uses the current font, so this must come before the words are measured.
      context.font = font
      // Each word keeps the blanks after it. The last match is empty: it adds no piece, but gives
      // its line the height of the run's font, even where the run has no text.
      for (const word of run.text.match(/\S*\s*/g) ?? []) {
        const width = context.measureText(word).width
        let line = lines.at(-1)!
        // Blanks at the end of a word may reach over the edge, so only its visible part has to
        // fit. A word wider than the room stays on a line that is still empty, rather than leaving
        // that one blank.
        if (line.width > 0 && line.width + context.measureText(word.trimEnd()).width > room)
          lines.push((line = { pieces: [], width: 0, height: 0, align }))
        if (word) line.pieces.push({ text: word, font, color, width, isUnderlined: underline })
        line.width += width
        line.height = Math.max(line.height, sizePx * 1.22)
      }
    }
    // An empty paragraph is as high as a line.
    for (const line of lines) line.height ||= 11 * POINT_PX * zoom * 1.22
    return lines
  })
}

/** Of a new shape. */
function plainParagraphs(text = ''): NonNullable<VisualObject['paragraphs']> {
  // Splitting an empty text would give one empty paragraph; none lets the painting stop early.
  return text === '' ? [] : text.split('\n').map(line => ({ runs: [{ text: line }] }))
}
