import { intAttr, startTags } from '../../../office-graphics/markup'
import type { OpenedDeck, Slide } from '../../model'
import { pruneTimingForSpids } from '../animations/animations'
import { cleanupSupersededSlideResources } from '../cleanup'

/** With its animations, and the parts that only it needed. False when the slide has no such element. */
export function deleteElement(opened: OpenedDeck, slide: Slide, elementId: string): boolean {
  const index = slide.elements.findIndex(({ id }) => id === elementId)
  if (index < 0) return false
  const [removed] = slide.elements.splice(index, 1)
  slide.structureDirty = true
  pruneTimingForSpids(slide, cNvPrIdsInXml(removed!.anchor.originalXml))
  cleanupSupersededSlideResources(opened, slide, removed!.anchor.originalXml)
  return true
}

/** A group takes the animations of its children with it. */
export function cNvPrIdsInXml(xml: string): Set<number> {
  return new Set(startTags(xml, 'p:cNvPr').map(tag => intAttr(tag, 'id') ?? 0))
}
