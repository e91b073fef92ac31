/*
 * Gives new elements their place and geometry and puts them on the slide. One unturned transform
 * with a copied offset feeds both the model and the XML, so the two begin alike. Rectangles and
 * graphic frames are built on it, and a finished element is appended to the slide's list.
 */
import { element, type Attributes } from '../../../office-graphics/markup'
import type { ElementTransform, Offset, Slide, SlideElement } from '../../model'
import { creationIdXml } from '../creation-id'
import { xfrmXml } from '../shapes/transforms'

export function placedAt(offset: Offset): ElementTransform {
  // The copy keeps later changes to the new element's offset away from the caller's object.
  return { offset: { ...offset }, rot: 0, flipH: false, flipV: false }
}

export function rectangleXml(offset: Offset): string {
  return xfrmXml(placedAt(offset)) + presetXml('rect')
}

export function presetXml(prst: string): string {
  return element('a:prstGeom', { prst }, '<a:avLst/>')
}

/** For tables, charts and the like. `names` are those of its `p:cNvPr`. */
export function graphicFrameXml(names: Attributes, offset: Offset, uri: string, content: string, locks = ''): string {
  const nonVisual = `${element('p:cNvPr', names, creationIdXml())}${element('p:cNvGraphicFramePr', {}, locks)}<p:nvPr/>`
  const graphic = element('a:graphic', {}, element('a:graphicData', { uri }, content))
  return element('p:graphicFrame', {}, element('p:nvGraphicFramePr', {}, nonVisual) + xfrmXml(placedAt(offset), '<p:xfrm/>') + graphic)
}

/** Above all others. */
export function pushElement<Added extends SlideElement>(slide: Slide, added: Added): Added {
  slide.elements.push(added)
  slide.structureDirty = true
  return added
}
