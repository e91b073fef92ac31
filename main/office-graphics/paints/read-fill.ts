// Fills as drawings write them. Pictures are read by whoever can find their parts.

import { present } from '../../../common'
import { colorText, drawingColor, type DrawingPalette } from '../colors'
import { at, attr, findChild, findChildren, flagAttr, fraction, has, intAttr, type XNode } from '../xml'
import type { Fill, GradientFill, Sides } from './paints'

const STRAIGHT_DOWN = 5_400_000

/** Nothing where the holder states no fill, or one that cannot be told: it may then inherit one. */
export function readFill(holder: XNode, palette: DrawingPalette): Fill | undefined {
  if (has(holder, 'a:noFill')) return { type: 'none' }
  const color = colorOf(findChild(holder, 'a:solidFill'), palette)
  if (color) return { type: 'solid', color }
  const gradient = findChild(holder, 'a:gradFill')
  if (gradient) return readGradient(gradient, palette)
  const pattern = findChild(holder, 'a:pattFill')
  return (
    pattern && {
      type: 'pattern',
      fg: colorOf(findChild(pattern, 'a:fgClr'), palette) ?? '#000000',
      bg: colorOf(findChild(pattern, 'a:bgClr'), palette) ?? '#FFFFFF',
      preset: attr(pattern, 'prst') ?? 'pct50',
    }
  )
}

export function readGradient(gradient: XNode, palette: DrawingPalette): GradientFill | undefined {
  const stops = findChildren(at(gradient, 'a:gsLst'), 'a:gs').flatMap(stop => {
    const color = colorOf(stop, palette)
    return color ? [{ pos: fraction(stop, 'pos') ?? 0, color }] : []
  })
  if (stops.length === 0) return undefined
  const line = findChild(gradient, 'a:lin')
  const path = findChild(gradient, 'a:path')
  const kind = path && attr(path, 'path')
  const fillTo = path && findChild(path, 'a:fillToRect')
  return present<GradientFill>({
    type: 'gradient',
    stops,
    angle: line ? (intAttr(line, 'ang') ?? 0) : path ? undefined : STRAIGHT_DOWN,
    scaled: (line && flagAttr(line, 'scaled')) || undefined,
    path: kind === 'circle' || kind === 'rect' || kind === 'shape' ? kind : undefined,
    fillTo: fillTo && sidesOf(fillTo),
  })
}

/** A missing side is 0. */
export function sidesOf(node: XNode): Sides {
  const side = (name: string): number => fraction(node, name) ?? 0
  return { l: side('l'), t: side('t'), r: side('r'), b: side('b') }
}

function colorOf(holder: XNode | undefined, palette: DrawingPalette): string | undefined {
  const color = drawingColor(holder, palette)
  return color && colorText(color)
}
