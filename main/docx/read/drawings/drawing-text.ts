// Drawings and text boxes in the text of a paragraph.

import { elementsOf, hasTag, rawAttr, startTags, withoutElements } from '../../../office-graphics/markup'

/** What may hold a picture: a drawing, one of the older kind (VML), or an embedded object. */
export const DRAWING_HOSTS = ['w:drawing', 'w:pict', 'w:object']

/** The outermost drawings: one inside another's text box stays in it. */
export function topLevelDrawings(paragraphXml: string): string[] {
  return elementsOf(paragraphXml, 'w:drawing')
}

/** Some drawing in this text floats. */
export function isAnchored(xml: string): boolean {
  return hasTag(xml, 'wp:anchor')
}

export function stripTextboxes(paragraphXml: string): string {
  return withoutElements(paragraphXml, 'w:txbxContent')
}

/** Decorative letters of the older drawings (VML) hold their text in an attribute. */
export function hasVmlWordArt(xml: string): boolean {
  return startTags(xml, 'v:textpath').some(tag => rawAttr(tag, 'string') !== undefined)
}

/** A picture or a watermark that stands at a place of its page: a `w:drawing` or a `w:pict`. */
export function isPagePicture(drawing: string): boolean {
  if (drawing.startsWith('<w:drawing')) return isAnchored(drawing) && hasTag(drawing, 'a:blip') && !hasTag(drawing, 'w:txbxContent')
  return hasTag(drawing, 'v:textpath') || (hasTag(drawing, 'v:imagedata') && /position:absolute/.test(drawing))
}
