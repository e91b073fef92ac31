// Whether a whole paragraph is hidden text.

import { childrenOf, findChild, nameOf, type XNode } from '../../../office-graphics/xml'
import { hasTag, startTags } from '../../../office-graphics/markup'
import { rawBool } from '../../markup/on-off'
import type { BuildContext } from '../../model'
import { defaultParaVanish } from '../formats/hidden-style'
import { onOffOf } from '../formats/property-values'
import { isBlank, plainText } from '../text/visible-text'

/** A hidden paragraph with one of these still has to be shown or found. */
const KEEPS_PARAGRAPH = [
  'w:drawing',
  'w:pict',
  'w:object',
  'w:sectPr',
  'w:bookmarkStart',
  'w:commentRangeStart',
  'w:commentRangeEnd',
  'w:numPr',
]
/**
 * These show something even where the plain text is blank, so `showsWithoutText` looks for them in
 * the tree.
 */
const VISIBLE_WITHOUT_TEXT = ['w:br', 'w:cr', 'w:tab', 'w:sym', 'w:footnoteReference', 'w:endnoteReference']

export function isHiddenParagraph(
  paragraph: XNode,
  pPr: XNode | undefined,
  styleId: string | undefined,
  xml: string,
  { styles }: BuildContext,
): boolean {
  // A paragraph that names no style follows the default one. If the style hides it, its text may
  // be anything; a hidden mark further down hides only a paragraph without visible content.
  const isHiddenByStyle = styleId === undefined ? defaultParaVanish(styles) : styles.get(styleId)?.display?.vanish
  if (isHiddenByStyle) return staysHidden(xml)
  const markRPr = findChild(pPr ?? {}, 'w:rPr') ?? {}
  // With `w:specVanish` the hidden mark serves as a style separator, which does not make the
  // paragraph hidden.
  const isMarkHidden = onOffOf(markRPr, 'w:vanish') === true && onOffOf(markRPr, 'w:specVanish') !== true
  return isMarkHidden && isBlank(plainText(xml)) && staysHidden(xml) && !showsWithoutText(paragraph)
}

function staysHidden(xml: string): boolean {
  // One `w:vanish` that is switched off, such as with `w:val="0"`, brings back some of the text,
  // so the paragraph has to be shown.
  const isSwitchedOff = startTags(xml, 'w:vanish').some(tag => !rawBool(tag))
  return !isSwitchedOff && !KEEPS_PARAGRAPH.some(name => hasTag(xml, name))
}

function showsWithoutText(paragraph: XNode): boolean {
  const waiting = [paragraph]
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    for (const child of childrenOf(node)) {
      const name = nameOf(child)
      // Properties are not entered: a `w:tab` in there defines a stop and shows nothing.
      if (name === undefined || name === 'w:pPr' || name === 'w:rPr') continue
      if (VISIBLE_WITHOUT_TEXT.includes(name)) return true
      waiting.push(child)
    }
  }
  return false
}
