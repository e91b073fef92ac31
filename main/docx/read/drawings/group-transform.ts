// Shapes in a group count its own coordinates; this leads from there to the coordinates of the drawing.

import { attrsOf, findChild, integerOf, type XNode } from '../../../office-graphics/xml'

/** A point goes to `tx + sx * x` and `ty + sy * y`. */
export interface GroupCtm {
  sx: number
  sy: number
  tx: number
  ty: number
}

export const IDENTITY_CTM: GroupCtm = { sx: 1, sy: 1, tx: 0, ty: 0 }

/** Nothing for a group that does not say where it stands. */
export function composeGroupCtm(group: XNode, outer: GroupCtm): GroupCtm | undefined {
  const transform = findChild(findChild(group, 'wpg:grpSpPr') ?? {}, 'a:xfrm')
  if (!transform) return undefined
  const value = (name: string, attribute: string): number => integerOf(attrsOf(findChild(transform, name) ?? {})[attribute]) ?? 0
  const scale = (size: number, childSize: number): number => (size > 0 && childSize > 0 ? size / childSize : 1)
  const sx = scale(value('a:ext', 'cx'), value('a:chExt', 'cx'))
  const sy = scale(value('a:ext', 'cy'), value('a:chExt', 'cy'))
  return {
    sx: outer.sx * sx,
    sy: outer.sy * sy,
    tx: outer.tx + outer.sx * (value('a:off', 'x') - value('a:chOff', 'x') * sx),
    ty: outer.ty + outer.sy * (value('a:off', 'y') - value('a:chOff', 'y') * sy),
  }
}
