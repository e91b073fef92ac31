// Areas and lines, painted with the brushes and pens of EMF+.

import { hatchTile } from '../hatches'
import { mapPoint, multiply, scaleOf, type Matrix } from '../matrix'
import type { Path } from '../path'
import { release, trace, type Context } from '../surface'
import { colourAt, type PlusBrush, type Stop } from './brushes'
import { colourOf } from './fields'
import { imageCanvas } from './images'
import type { PlusPen } from './objects'
import type { PlusContext } from './plus-context'

/** Pictures of the six patterns that all graphics know, by the numbers of those that look like them. */
const ALIKE = new Map([
  ...[18, 20, 22, 30].map((pattern): [number, number] => [pattern, 2]),
  ...[19, 21, 23, 31].map((pattern): [number, number] => [pattern, 3]),
  ...[24, 26, 28, 33].map((pattern): [number, number] => [pattern, 1]),
  ...[25, 27, 29, 32].map((pattern): [number, number] => [pattern, 0]),
])
/** Dots that cover from a twentieth to nine tenths. */
const FIRST_DOTS = 6
const DOTS = [0.05, 0.1, 0.2, 0.25, 0.3, 0.4, 0.5, 0.6, 0.7, 0.75, 0.8, 0.9]
const CROSSED = 4

/** Sides of a metafile that fills an area. */
const MAX_TEXTURE = { width: 512, height: 512 }

/** Colours between the middle of a gradient and its outline. */
const RINGS = 64

/** Takes a path in the drawing's own coordinates. */
export async function fillPath(dc: PlusContext, path: Path, brush: PlusBrush): Promise<void> {
  const { matrix, surface, state } = dc
  const { linear, radial, hatch, texture } = brush
  const outline = path.mapped(matrix)
  // Waited for before the surface is touched, which all share.
  const picture = texture && (await imageCanvas(dc, texture.image, MAX_TEXTURE))
  const context = surface.under(radial ? [...state.clip, { path: outline, rule: 'evenodd' }] : state.clip)
  if (radial) return fillRings(context, radial, multiply(radial.matrix, matrix))
  trace(context, outline)
  context.fillStyle = brush.colour
  // A gradient or a pattern lies as the transform says when it is used, the path as it was when it was traced.
  if (linear) {
    context.setTransform(...multiply(linear.matrix, matrix))
    context.fillStyle = withStops(context.createLinearGradient(linear.box.left, 0, linear.box.right, 0), linear.stops)
  } else if (hatch) context.fillStyle = hatchStyle(dc, context, brush.colour, hatch)
  else if (picture) {
    context.setTransform(...multiply(texture.matrix, matrix))
    context.fillStyle = context.createPattern(picture, 'repeat') ?? brush.colour
  }
  context.fill('evenodd')
  if (picture) release(picture)
}

export function strokePath(dc: PlusContext, path: Path, pen: PlusPen): void {
  const { matrix, pageMatrix, surface, state, device } = dc
  const context = surface.under(state.clip)
  const space = pen.unit === 0 ? matrix : pageMatrix
  const width = Math.max(dc.inPageUnits(pen.width, pen.unit), device.thinnest / (scaleOf(space) || 1))
  trace(context, path.mapped(matrix))
  context.strokeStyle = lineStyle(context, pen.brush)
  context.setTransform(...space)
  context.lineWidth = width
  // Round ends would fill the gaps.
  context.lineCap = pen.dashes.length > 0 ? 'butt' : pen.cap
  context.lineJoin = pen.join
  context.miterLimit = pen.miterLimit
  context.setLineDash(pen.dashes.map(length => length * width))
  context.lineDashOffset = pen.dashOffset * width
  context.stroke()
}

/** For lines and letters: the colours of a gradient, but none of the patterns. */
export function lineStyle(context: Context, { colour, linear }: PlusBrush): string | CanvasGradient {
  if (!linear) return colour
  const { box, matrix, stops } = linear
  const middle = (box.top + box.bottom) / 2
  return withStops(context.createLinearGradient(...mapPoint(matrix, box.left, middle), ...mapPoint(matrix, box.right, middle)), stops)
}

function withStops(gradient: CanvasGradient, stops: readonly Stop[]): CanvasGradient {
  for (const { offset, argb } of stops) gradient.addColorStop(offset, colourOf(argb))
  return gradient
}

function hatchStyle(
  dc: PlusContext,
  context: Context,
  line: string,
  { pattern, back }: NonNullable<PlusBrush['hatch']>,
): string | CanvasPattern {
  const { tools } = dc.surface
  const share = DOTS[pattern - FIRST_DOTS]
  if (share !== undefined) {
    const dot = tools.canvas(1, 1)
    dot.fillStyle = back
    dot.fillRect(0, 0, 1, 1)
    dot.globalAlpha = share
    dot.fillStyle = line
    dot.fillRect(0, 0, 1, 1)
    return context.createPattern(dot.canvas, 'repeat') ?? line
  }
  const known = pattern < FIRST_DOTS ? pattern : (ALIKE.get(pattern) ?? CROSSED)
  return context.createPattern(hatchTile(tools, known, line, back, dc.device.thinnest).canvas, 'repeat') ?? line
}

/** The outline again and again, smaller each time, from the outer colour to the inner one. */
function fillRings(context: Context, { centre, outline, stops }: NonNullable<PlusBrush['radial']>, matrix: Matrix): void {
  const [x, y] = centre
  const sized = (size: number): Path => outline.mapped(multiply([size, 0, 0, size, x - x * size, y - y * size], matrix))
  // Colours that shine through must not lie on each other.
  const areApart = stops.some(({ argb }) => argb >>> 24 < 255)
  for (let ring = RINGS; ring > 0; ring--) {
    const path = sized(ring / RINGS)
    trace(context, areApart ? path.append(sized((ring - 1) / RINGS)) : path)
    context.fillStyle = colourAt(stops, (ring - 0.5) / RINGS)
    context.fill('evenodd')
  }
}
