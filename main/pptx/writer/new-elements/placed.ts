import { element } from '../../../office-graphics/markup'
import type { ElementTransform, Offset, Slide, SlideElement } from '../../model'
import { xfrmXml } from '../shapes/transforms'

export function placedAt(offset: Offset): ElementTransform {
  return { offset: { ...offset }, rot: 0, flipH: false, flipV: false }
}

export function rectangleXml(offset: Offset): string {
  return xfrmXml(placedAt(offset)) + presetXml('rect')
}

export function presetXml(prst: string): string {
  return element('a:prstGeom', { prst }, '<a:avLst/>')
}

/** Above all others. */
export function pushElement<Added extends SlideElement>(slide: Slide, added: Added): Added {
  slide.elements.push(added)
  slide.structureDirty = true
  return added
}
