// Whether a paragraph is a list item or a heading, by its own properties and by its style.

import { findChild, integerOf, type XNode } from '../../../office-graphics/xml'
import type { BuildContext, ListKind, ListReference } from '../../model'
import { intValOf, valOf } from './property-values'

/** What decides the kind: a paragraph of a table cell has it too. */
export type KindContext = Pick<BuildContext, 'styles' | 'numbering' | 'numFormats'>

/** The paragraph's own numbering, else that of its style. The number "0" says: in no list, whatever the style says. */
export function listRefOf(
  { styles }: Pick<KindContext, 'styles'>,
  pPr: XNode | undefined,
  styleId: string | undefined,
): ListReference | undefined {
  const numPr = findChild(pPr ?? {}, 'w:numPr') ?? {}
  const ownNumId = valOf(numPr, 'w:numId')
  if (ownNumId === '0') return undefined
  const ofStyle = styles.get(styleId ?? '')?.numPr
  const inherited = ofStyle === 'none' ? undefined : ofStyle
  const numId = ownNumId ?? inherited?.numId
  if (!numId) return undefined
  const ownLevel = valOf(numPr, 'w:ilvl')
  return { numId, ilvl: ownLevel === undefined ? (inherited?.ilvl ?? 0) : (integerOf(ownLevel) ?? 0) }
}

export function listKindOf({ numbering, numFormats }: KindContext, numId: string, ilvl: number): ListKind {
  const format = numbering.get(numId)?.levels.get(ilvl)?.numFmt
  if (format !== undefined) return format === 'bullet' ? 'bullet' : 'ordered'
  return numFormats.get(numId) ?? 'bullet'
}

/** An outline level of the paragraph itself decides alone, also when it says that there is none. */
export function headingLevelOf(pPr: XNode | undefined, styleId: string | undefined, { styles }: KindContext): number | undefined {
  if (valOf(pPr ?? {}, 'w:outlineLvl') !== undefined) {
    const level = intValOf(pPr!, 'w:outlineLvl') ?? -1
    return level >= 0 && level <= 8 ? level + 1 : undefined
  }
  if (styleId === undefined) return undefined
  const style = styles.get(styleId)
  if (style) return style.headingLevel
  const digit = /^heading([1-9])$/i.exec(styleId)?.[1]
  return digit === undefined ? undefined : Number(digit)
}
