// Rectangles that are painted by a raster operation: with a bitmap in any size, turned and mirrored as the mapping says, with the brush,
// or by turning around what is there.

import { IDENTITY, multiply, type Box } from '../matrix'
import { rectangle, type Path } from '../path'
import { release, trace, type Canvas } from '../surface'
import { dibCanvas, isBottomUp, type Dib } from './bitmaps'
import type { DeviceContext } from './device-context'
import { filled } from './painting'
import { mixInto, type Draw } from './raster-operations'

/** A negative side mirrors what lies in it. */
export interface Place {
  x: number
  y: number
  width: number
  height: number
}

export interface Bitmap {
  picture: Canvas
  /** In pixels of the picture, from its top left corner. */
  from: Place
  opacity?: number
}

/** The one byte that matters of the numbers in records (see raster-operations.ts). */
export function rasterOf(operation: number): number {
  return (operation >>> 16) & 255
}

export const COPY = 0xcc
const PAINT = 0xf0
const PLAIN = new Map([
  [0x00, '#000000'],
  [0xff, '#ffffff'],
])

/** `to` is in logical coordinates. Without a bitmap, only operations that need none do anything. It is released once drawn. */
export function transfer(dc: DeviceContext, to: Place, raster: number, bitmap?: Bitmap): void {
  if (dc.isMuted || to.width === 0 || to.height === 0) return
  const { clip } = dc.state
  const area = rectangle(boxOf(to)).mapped(dc.matrix)
  const usesSource = ((raster >> 2) & 0x33) !== (raster & 0x33)
  const source = usesSource ? bitmap && drawn(dc, to, bitmap, raster === COPY) : undefined
  if (usesSource && !source) return
  const usesBrush = raster >> 4 !== (raster & 15)
  const pattern = usesBrush ? filled(dc, area, 'nonzero') : inColour(area, PLAIN.get(raster) ?? '#000000')
  if (raster === COPY) source!(dc.surface.under(clip), IDENTITY)
  else if (raster === PAINT || PLAIN.has(raster)) pattern(dc.surface.under(clip), IDENTITY)
  else mixInto(dc.surface, clip, area.box(), raster, { source, pattern })
  if (bitmap) release(bitmap.picture)
}

/** The place in the source is counted from the corner where the bitmap begins, which mostly is the lower left one. */
export function transferDib(dc: DeviceContext, to: Place, raster: number, dib: Dib | undefined, from: Place): void {
  const picture = dib && !dc.isMuted && dibCanvas(dc.surface.tools, dib)
  const y = picture && isBottomUp(dib) ? picture.height - from.y - from.height : from.y
  transfer(dc, to, raster, picture ? { picture, from: { ...from, y } } : undefined)
}

function drawn(dc: DeviceContext, to: Place, { picture, from, opacity = 1 }: Bitmap, isSmooth: boolean): Draw | undefined {
  if (from.width === 0 || from.height === 0) return undefined
  const matrix = multiply([to.width / from.width, 0, 0, to.height / from.height, to.x, to.y], dc.matrix)
  return (context, place) => {
    context.setTransform(...multiply(matrix, place))
    context.globalAlpha = opacity
    // Bits of colours between two others would mean nothing.
    context.imageSmoothingEnabled = isSmooth
    context.imageSmoothingQuality = 'high'
    context.drawImage(picture, from.x, from.y, from.width, from.height, 0, 0, from.width, from.height)
  }
}

function inColour(area: Path, colour: string): Draw {
  return (context, place) => {
    context.setTransform(...place)
    context.fillStyle = colour
    trace(context, area)
    context.fill()
  }
}

function boxOf({ x, y, width, height }: Place): Box {
  return { left: x, top: y, right: x + width, bottom: y + height }
}
