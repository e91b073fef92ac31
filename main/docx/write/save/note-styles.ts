// The styles of the numbers that stand before notes. Other programs draw these numbers as their styles say, whatever their runs do.

import { addChildren, element, elementsOf, firstElement, readAttr, readRoot, startTagOf } from '../../../office-graphics/markup'
import { valued } from '../../markup/valued-elements'
import type { NoteKind } from '../../parts/notes'
import { STYLES_ORDER } from './style-merge'

const STYLE_IDS: Record<NoteKind, string> = { footnote: 'FootnoteReference', endnote: 'EndnoteReference' }
const LOOK = element('w:rPr', {}, valued('w:vertAlign', 'superscript'))

/** A style that the part has stays as it is; parts with prefixes of their own do too. */
export function withNumberStyle(stylesXml: string, kind: NoteKind): string {
  if (readRoot(stylesXml)?.name !== 'w:styles') return stylesXml
  const styles = elementsOf(stylesXml, 'w:style')
  const name = `${kind} reference`
  if (styles.some(style => readAttr(firstElement(style, 'w:name'), 'w:val')?.toLowerCase() === name)) return stylesXml
  const ids = new Set(styles.map(style => readAttr(startTagOf(style), 'w:styleId')))
  let styleId = STYLE_IDS[kind]
  while (ids.has(styleId)) styleId += '1'
  const style = element('w:style', { 'w:type': 'character', 'w:styleId': styleId }, valued('w:name', name) + LOOK)
  return addChildren(stylesXml, STYLES_ORDER, 'w:style', style)
}
