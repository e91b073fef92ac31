// Slides and elements on their way to another place or deck. Pages put them on the system's clipboard.

import { copyElementData, type ElementClipboardItem } from '../../../pptx/edit'
import type { OpenedDeck } from '../../../pptx/model'
import { copySlide, matchesElementRef, slideDurableId, type SlideBundle } from '../../../pptx/writer'
import { findSlide } from './find-element'

/** For `pasteElements`. */
export function copyElements(opened: OpenedDeck, slideId: string, names: readonly string[]): ElementClipboardItem[] {
  const slide = findSlide(opened.deck.slides, slideId)
  const copied = slide?.elements.filter(element => names.some(name => matchesElementRef(element, name))) ?? []
  return copied.map(element => copyElementData(opened, slide!, element))
}

/** For `pasteSlide`. */
export function copySlides(opened: OpenedDeck, slideIds: readonly string[]): SlideBundle[] {
  return opened.deck.slides.flatMap((slide, index) => (slideIds.includes(slideDurableId(slide)) ? (copySlide(opened, index) ?? []) : []))
}
