// Shapes, painted with the pen and the brush of a device context.

import { hatchTile } from '../hatches'
import { IDENTITY, mapPoint, type Box } from '../matrix'
import { Path } from '../path'
import { release, trace, type Context } from '../surface'
import { dibCanvas, type Dib } from './bitmaps'
import type { DeviceContext } from './device-context'
import { mixInto, rasterOfMix, type Draw } from './raster-operations'

/** The mix that covers what is there, and the one that leaves it alone. */
const COVER = 13
const NOTHING = 11

/** Sides of a pattern's tile, in pixels. */
const MAX_TILE = 2048
/** Pixels that soft edges need to cover each other. */
const SEAM = 0.7

export type Parts = 'fill' | 'stroke' | 'both'

/** Takes a path in logical coordinates. While a path is open, the shape becomes a part of it. */
export function drawShape(dc: DeviceContext, shape: Path, parts: Parts): void {
  const path = shape.mapped(dc.matrix)
  if (dc.openPath) dc.openPath.append(path)
  else paintPath(dc, path, parts)
}

/** The same for what goes on from the current position, which moves to the end. */
export function drawOn(dc: DeviceContext, add: (path: Path) => Path): void {
  const { state, openPath, matrix } = dc
  const [x, y] = mapPoint(matrix, ...state.position)
  const path = add(new Path().moveTo(...state.position))
  state.position = path.end ?? state.position
  if (!openPath) drawShape(dc, path, 'stroke')
  else openPath.append(path.mapped(matrix), openPath.end?.[0] === x && openPath.end[1] === y)
}

/** Takes a path in pixels. */
export function paintPath(dc: DeviceContext, path: Path, parts: Parts): void {
  if (dc.isMuted || path.isEmpty) return
  const { pen, brush, fillRule, mix } = dc.state
  if (parts !== 'stroke' && brush.colour !== undefined) {
    paint(dc, path.box(), filled(dc, path, fillRule, mix === COVER && (parts === 'fill' || pen.colour === undefined)))
  }
  if (parts !== 'fill' && pen.colour !== undefined) {
    // Around an area of its own colour, a line need not be seen.
    const width = parts === 'both' && pen.colour === brush.colour ? Math.max(SEAM, dc.lineWidth(pen.width, 0)) : dc.lineWidth(pen.width)
    // Sharp corners reach further out.
    const reach = width * (pen.join === 'miter' ? dc.state.miterLimit : 1)
    const { left, top, right, bottom } = path.box()
    paint(dc, { left: left - reach, top: top - reach, right: right + reach, bottom: bottom + reach }, (context, place) => {
      context.setTransform(...place)
      context.lineWidth = width
      // Round ends would fill the gaps.
      context.lineCap = pen.dashes.length > 0 ? 'butt' : pen.cap
      context.lineJoin = pen.join
      context.miterLimit = dc.state.miterLimit
      context.strokeStyle = pen.colour!
      context.setLineDash(pen.dashes.map(length => length * Math.max(width, 2 * dc.device.thinnest)))
      trace(context, path)
      context.stroke()
    })
  }
}

/** A pixel of the device, which is larger here. */
export function setPixel(dc: DeviceContext, point: readonly [number, number], colour: string): void {
  if (dc.isMuted) return
  const context = dc.surface.under(dc.state.clip)
  context.fillStyle = colour
  context.fillRect(...mapPoint(dc.matrix, ...point), dc.device.thinnest, dc.device.thinnest)
}

/** Fills a path with the brush. Areas without lines reach a little further, or their neighbours would show a thin gap between them. */
export function filled(dc: DeviceContext, path: Path, rule: CanvasFillRule, closesGaps = false): Draw {
  return (context, place) => {
    context.setTransform(...place)
    const style = brushStyle(dc, context)
    context.fillStyle = style
    trace(context, path)
    context.fill(rule)
    if (!closesGaps) return
    context.strokeStyle = style
    context.lineWidth = SEAM
    context.lineJoin = 'round'
    context.setLineDash([])
    context.stroke()
  }
}

function paint(dc: DeviceContext, box: Box, draw: Draw): void {
  const { mix, clip } = dc.state
  if (mix === COVER) draw(dc.surface.under(clip), IDENTITY)
  else if (mix !== NOTHING) mixInto(dc.surface, clip, box, rasterOfMix(mix), { pattern: draw })
}

function brushStyle(dc: DeviceContext, context: Context): string | CanvasPattern {
  const { brush } = dc.state
  const tile = brush.pattern ? patternTile(dc, brush.pattern) : brush.hatch === undefined ? undefined : hatch(dc, brush.hatch)
  return (tile && context.createPattern(tile.canvas, 'repeat')) ?? brush.colour ?? 'transparent'
}

/** Each pixel of the pattern becomes as large as the thinnest line is wide. */
function patternTile(dc: DeviceContext, pattern: Dib): Context | undefined {
  const { thinnest } = dc.device
  const { textColour, backColour } = dc.state
  const picture = dibCanvas(dc.surface.tools, pattern, { twoColours: pattern.isMask ? [textColour, backColour] : undefined })
  if (!picture) return undefined
  const sideOf = (pixels: number): number => Math.min(MAX_TILE, Math.max(1, Math.round(pixels * thinnest)))
  const tile = dc.surface.tools.canvas(sideOf(picture.width), sideOf(picture.height))
  tile.imageSmoothingEnabled = false
  tile.drawImage(picture, 0, 0, tile.canvas.width, tile.canvas.height)
  release(picture)
  return tile
}

function hatch({ surface, state, device }: DeviceContext, pattern: number): Context {
  return hatchTile(surface.tools, pattern, state.brush.colour!, state.isOpaque ? state.backColour : undefined, device.thinnest)
}
