// Elements as pages name them.

import { CodedError } from '../../../common'
import type { Slide, SlideElement } from '../../pptx/model'
import { diagramText, resolveGroupChildId } from '../../pptx/edit'
import { findGroupChild, matchesElementRef, slideDurableId } from '../../pptx/writer'

export function findSlide(slides: readonly Slide[], id: string): Slide | undefined {
  return slides.find(slide => slideDurableId(slide) === id)
}

export function findElement(slides: readonly Slide[], slideId: string, elementId: string): { slide: Slide; element: SlideElement } {
  const slide = findSlide(slides, slideId)
  const element = slide?.elements.find(candidate => matchesElementRef(candidate, elementId))
  if (!slide || !element) throw new CodedError('no-element', `no element ${elementId} on slide ${slideId}`)
  return { slide, element }
}

/** Also one that stands in a group of the group, and a text of a diagram. */
export function childOf(slide: Slide, group: SlideElement, name: string): SlideElement | undefined {
  return diagramText(group, name) ?? findGroupChild(slide, group.id, resolveGroupChildId(slide, group.id, name))?.child
}
