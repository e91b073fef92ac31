// The place and size of diagrams and canvases, and of the shapes within.

import { EMU_PER_PX } from '../../../office-graphics/geometry'
import { attrsOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import { intAttr, startTags } from '../../../office-graphics/markup'
import type { DiagramShape } from '../../model'
import { emuToPx, rotationDeg } from '../pictures/units'

/** The size of the drawing that holds what begins at `end`. */
export function frameBefore(xml: string, end: number): { cx: number; cy: number } | undefined {
  const extent = startTags(end < 0 ? xml : xml.slice(0, end), 'wp:extent').at(-1)
  const [cx, cy] = [intAttr(extent, 'cx') ?? 0, intAttr(extent, 'cy') ?? 0]
  return emuToPx(cx) > 0 && emuToPx(cy) > 0 ? { cx, cy } : undefined
}

export function drawnBoxOf(
  properties: XNode,
  space = { x: 0, y: 0, sx: 1, sy: 1 },
): Pick<DiagramShape, 'xPx' | 'yPx' | 'wPx' | 'hPx' | 'rotDeg'> | undefined {
  const transform = findChild(properties, 'a:xfrm') ?? {}
  const [offset, extent] = [findChild(transform, 'a:off'), findChild(transform, 'a:ext')]
  if (!offset || !extent) return undefined
  const pixels = (value: string | undefined, from: number, scale: number): number =>
    Math.round((((integerOf(value) ?? 0) - from) * scale) / EMU_PER_PX)
  return {
    xPx: pixels(attrsOf(offset)['x'], space.x, space.sx),
    yPx: pixels(attrsOf(offset)['y'], space.y, space.sy),
    wPx: pixels(attrsOf(extent)['cx'], 0, space.sx),
    hPx: pixels(attrsOf(extent)['cy'], 0, space.sy),
    rotDeg: rotationDeg(integerOf(attrsOf(transform)['rot'])) || undefined,
  }
}
