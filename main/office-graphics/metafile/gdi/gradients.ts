// Areas whose colour goes over from one corner to the next.

import { mapPoint } from '../matrix'
import { polygon, rectangle } from '../path'
import { release, trace } from '../surface'
import type { DeviceContext } from './device-context'
import { colourText } from './objects'

/**
 * Corners are shared: shapes refer to them by index, so one corner can serve several. Colour
 * channels must be whole numbers from 0 to 255, since rectangles pack them into a hex colour by
 * shifting bits.
 */
export interface GradientCorner {
  /** In logical coordinates. */
  x: number
  y: number
  /** Red, green and blue. */
  colour: readonly number[]
}

/** `entries` are numbers of corners: two of each rectangle, or three of each triangle. */
export function fillGradients(
  dc: DeviceContext,
  corners: readonly GradientCorner[],
  entries: readonly number[],
  kind: 'across' | 'down' | 'triangle',
): void {
  if (dc.isMuted) return
  const size = kind === 'triangle' ? 3 : 2
  // An incomplete group at the end is dropped: seven entries make two triangles.
  for (let at = 0; at + size <= entries.length; at += size) {
    const chosen = entries.slice(at, at + size).map(index => corners[index])
    // An index without a corner costs only its own shape.
    if (chosen.includes(undefined)) continue
    if (kind === 'triangle') fillTriangle(dc, chosen as GradientCorner[])
    else fillRectangle(dc, chosen as GradientCorner[], kind)
  }
}

function fillRectangle(dc: DeviceContext, [from, to]: readonly GradientCorner[], kind: 'across' | 'down'): void {
  const context = dc.surface.under(dc.state.clip)
  // The colour changes along one axis only: from (0, 0) to (100, 50), 'across' runs to (100, 0).
  const [start, end] = [from!, kind === 'across' ? { x: to!.x, y: from!.y } : { x: from!.x, y: to!.y }]
  const gradient = context.createLinearGradient(...mapPoint(dc.matrix, start.x, start.y), ...mapPoint(dc.matrix, end.x, end.y))
  gradient.addColorStop(0, cssOf(from!))
  gradient.addColorStop(1, cssOf(to!))
  context.fillStyle = gradient
  trace(context, rectangle({ left: from!.x, top: from!.y, right: to!.x, bottom: to!.y }).mapped(dc.matrix))
  context.fill()
}

/** Every pixel gets its share of each corner's colour. */
function fillTriangle(dc: DeviceContext, corners: readonly GradientCorner[]): void {
  const { surface, matrix, state } = dc
  const shape = polygon(corners.flatMap(({ x, y }) => [x, y])).mapped(matrix)
  const box = surface.pixelsOf(shape.box())
  const [x1, y1, x2, y2, x3, y3] = corners.flatMap(({ x, y }) => mapPoint(matrix, x, y)) as [number, number, number, number, number, number]
  // Twice the signed area. Zero means the corners lie on one line, and the shares below would
  // divide by it; either sign works, as it cancels out there.
  const area = (y2 - y3) * (x1 - x3) + (x3 - x2) * (y1 - y3)
  if (!box || area === 0) return
  const layer = surface.tools.canvas(box.right - box.left, box.bottom - box.top)
  const image = layer.createImageData(box.right - box.left, box.bottom - box.top)
  let at = 0
  // Samples are taken at the centres of pixels.
  for (let y = box.top + 0.5; y < box.bottom; y++) {
    for (let x = box.left + 0.5; x < box.right; x++) {
      // With corners (0, 0), (10, 0) and (0, 10), the area is 100 and the point (2.5, 2.5) gets
      // shares of 0.5, 0.25 and 0.25.
      const first = ((y2 - y3) * (x - x3) + (x3 - x2) * (y - y3)) / area
      const second = ((y3 - y1) * (x - x3) + (x1 - x3) * (y - y3)) / area
      for (let channel = 0; channel < 3; channel++) {
        const [a, b, c] = corners.map(({ colour }) => colour[channel]!) as [number, number, number]
        image.data[at++] = a * first + b * second + c * (1 - first - second)
      }
      // The whole box is opaque, also outside the triangle; the clip below cuts out the shape.
      image.data[at++] = 255
    }
  }
  // putImageData ignores clips, so the pixels go through a layer that drawImage can clip.
  layer.putImageData(image, 0, 0)
  const context = surface.under([...state.clip, { path: shape, rule: 'nonzero' }])
  context.drawImage(layer.canvas, box.left, box.top)
  release(layer.canvas)
}

function cssOf({ colour }: GradientCorner): string {
  return colourText(colour[0]!, colour[1]!, colour[2]!)
}
