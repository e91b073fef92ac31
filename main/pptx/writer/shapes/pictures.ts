// What a picture shows of its file.

import { editChild, element } from '../../../office-graphics/markup'
import type { Sides } from '../../../office-graphics/paints'
import { editShapePart } from './shape-parts'

const BLIP_FILL_ORDER = ['a:blip', 'a:srcRect', 'a:tile', 'a:stretch']

/** Sides without a crop are left out. */
export function patchPictureSrcRect(xml: string, crop: Sides | undefined): string {
  const side = (fraction: number): number | undefined => Math.round(Math.min(1, fraction) * 100_000) || undefined
  const rect = crop && element('a:srcRect', { l: side(crop.l), t: side(crop.t), r: side(crop.r), b: side(crop.b) })
  return editShapePart(xml, 'p:blipFill', fill => fill && editChild(fill, BLIP_FILL_ORDER, 'a:srcRect', () => rect))
}
