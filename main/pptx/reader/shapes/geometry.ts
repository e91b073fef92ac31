// The outline of a shape or picture.

import { parseCustGeom, type CustGeomPaths } from '../../../office-graphics/geometry'
import { attr, findChild, findChildren, serializeXNode, type XNode } from '../../../office-graphics/xml'
import type { AdjustValues, Offset } from '../../model'

const PLAIN_VALUE = /^val\s+(-?\d+)/

/** The values of a preset's handles. Formulas are left to whoever draws the preset. */
export function parseAvLst(list: XNode | undefined): AdjustValues | undefined {
  const values = findChildren(list ?? {}, 'a:gd').flatMap(guide => {
    const name = attr(guide, 'name')
    const value = PLAIN_VALUE.exec(attr(guide, 'fmla') ?? '')?.[1]
    return name && value !== undefined ? [[name, Number(value)] as const] : []
  })
  return values.length > 0 ? Object.fromEntries(values) : undefined
}

export function customGeometryOf(spPr: XNode, { cx, cy }: Offset): CustGeomPaths | undefined {
  const geometry = findChild(spPr, 'a:custGeom')
  return geometry && parseCustGeom(serializeXNode(geometry), cx, cy)
}
