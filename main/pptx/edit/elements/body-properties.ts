// How the text of a shape lies in it, in the shape's XML.

import { editChild, hasTag, setAttrs } from '../../../office-graphics/markup'
import type { Sides } from '../../../office-graphics/paints'
import type { TextAnchor } from '../../model'
import { BODY_ORDER, editShapePart } from '../../writer'

export interface BodyProperties {
  anchor?: TextAnchor
  vert?: (typeof VERTICAL)[number]
  autofit?: keyof typeof AUTOFIT
  /** EMU. */
  insets?: Partial<Sides>
  wrap?: boolean
}

export const ANCHORS = { top: 't', middle: 'ctr', bottom: 'b' } as const
export const VERTICAL = ['horz', 'eaVert', 'vert', 'vert270', 'wordArtVert'] as const
export const AUTOFIT = { none: '<a:noAutofit/>', shrink: '<a:normAutofit/>', resize: '<a:spAutoFit/>' } as const

/**
 * These exclude each other, so whichever is there gives way to the new one.
 */
const AUTOFIT_TAGS = ['a:noAutofit', 'a:normAutofit', 'a:spAutoFit']
/**
 * The order that the schema sets for the children of a:bodyPr, by which a new autofit finds its
 * place.
 */
const PROPERTIES_ORDER = ['a:prstTxWarp', ...AUTOFIT_TAGS, 'a:scene3d', 'a:sp3d', 'a:flatTx', 'a:extLst']

/** What the properties leave out stays. Nothing for a shape without text. */
export function withBodyProperties(xml: string, properties: BodyProperties): string | undefined {
  if (!hasTag(xml, 'p:txBody')) return undefined
  const { anchor, vert, autofit, insets = {}, wrap } = properties
  // Undefined passes through, so that a side not given stays as it is. Lengths become whole EMU
  // and negative ones 0: 12700.4 gives 12700, and -5 gives 0.
  const inset = (length: number | undefined): number | undefined => length && Math.max(0, Math.round(length))
  // Undefined leaves an attribute alone, and null takes it away. Horizontal text is the default,
  // so 'horz' removes vert instead of writing it.
  const attributes = {
    anchor: anchor && ANCHORS[anchor],
    vert: vert === 'horz' ? null : vert,
    // It says the same in another way.
    rot: vert && null,
    wrap: wrap === undefined ? undefined : wrap ? 'square' : 'none',
    lIns: inset(insets.l),
    tIns: inset(insets.t),
    rIns: inset(insets.r),
    bIns: inset(insets.b),
  }
  // The default stands in where the text body has no a:bodyPr yet. Attributes are set first, and
  // the autofit child is then changed in that result, so both edits last.
  const edit = (old = '<a:bodyPr/>'): string => {
    const changed = setAttrs(old, attributes)
    return autofit ? editChild(changed, PROPERTIES_ORDER, AUTOFIT_TAGS, () => AUTOFIT[autofit]) : changed
  }
  return editShapePart(xml, 'p:txBody', body => body && editChild(body, BODY_ORDER, 'a:bodyPr', edit))
}
