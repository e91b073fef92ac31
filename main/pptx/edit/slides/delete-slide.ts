import type { OpenedDeck } from '../../model'
import { getSections, rememberSlide, removePartWithOwnedResources, setSections, unregisterSlide } from '../../writer'
import { dropLinks } from './slide-links'

/** With everything that only the slide needed, and all that led to it. False for the only slide. */
export function deleteSlide(opened: OpenedDeck, index: number): boolean {
  const { deck, archive } = opened
  const slide = deck.slides[index]
  if (!slide || deck.slides.length === 1 || !unregisterSlide(archive, slide.path)) return false
  deck.slides.splice(index, 1)
  rememberSlide(archive, slide.path)
  dropLinks(opened, slide.path)
  removePartWithOwnedResources(archive, slide.path)
  const sections = getSections(opened)
  if (sections.length > 0) setSections(opened, sections)
  return true
}
