// The outline of a shape, in its XML.

import { editChild, element, hasTag } from '../../../office-graphics/markup'
import type { AdjustValues } from '../../model'
import { editShapeProperty } from '../../writer'

const GEOMETRY = ['a:prstGeom', 'a:custGeom']

/** Nothing for a shape that takes its place and form from a layout. */
export function withPresetGeometry(xml: string, prst: string): string | undefined {
  const hasPlace = ['a:xfrm', ...GEOMETRY].some(name => hasTag(xml, name))
  return hasPlace ? editShapeProperty(xml, GEOMETRY, () => element('a:prstGeom', { prst }, '<a:avLst/>')) : undefined
}

/** Handles that are not named go back to where the preset has them. Nothing for a shape of another kind. */
export function withAdjustValues(xml: string, values: AdjustValues): string | undefined {
  const guides = Object.entries(values).map(([name, value]) => element('a:gd', { name, fmla: `val ${Math.round(value)}` }))
  const list = element('a:avLst', {}, guides.join(''))
  let isPreset = false
  const edited = editShapeProperty(xml, 'a:prstGeom', geometry => {
    isPreset ||= geometry !== undefined
    return geometry && editChild(geometry, ['a:avLst'], 'a:avLst', () => list)
  })
  return isPreset ? edited : undefined
}
