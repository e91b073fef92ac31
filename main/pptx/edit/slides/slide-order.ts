// What slides know of the order that they stand in: their numbers, and the places that their links lead to.

import { relationshipKind } from '../../../office-graphics/package'
import type { OpenedDeck, Slide } from '../../model'
import { renumberDecorations, wasRead } from '../../reader'
import { SLIDE_JUMP } from '../../writer'
import { refreshElement } from '../elements/edit-element'

/** Lets `change` add, remove or move slides, and brings the records of all others up to date. */
export function changeSlides<Result>(opened: OpenedDeck, change: () => Result): Result {
  const before = [...opened.deck.slides]
  const result = change()
  const { slides } = opened.deck
  if (slides.length === before.length && slides.every((slide, index) => slide === before[index])) return result
  for (const [index, slide] of slides.entries()) {
    // One that is read later finds the new order.
    if (!wasRead(slide)) continue
    if (slide !== before[index] && slide.decorations) slide.decorations = renumberDecorations(slide.decorations, index + 1)
    if (leadsToSlides(opened, slide)) {
      for (const { id, anchor } of slide.elements) if (anchor.originalXml.includes(SLIDE_JUMP)) refreshElement(opened, slide, id)
    }
  }
  return result
}

function leadsToSlides({ archive }: OpenedDeck, { path }: Slide): boolean {
  return Array.from(archive.readRels(path).values()).some(({ type }) => relationshipKind(type) === 'slide')
}
