// Edits that rewrite XML directly: the slide goes into the package and is read anew, so that its records agree with it again.

import type { OpenedDeck, PassthroughElement, Slide } from '../model'
import { parseSlideFromArchive, wasRead } from '../reader'
import { pushElement } from './new-elements/placed'
import { patchSlideXml } from './save-pptx'

/** All elements get new ids. Nothing when there is no such slide. */
export function materializeSlide({ deck, archive }: OpenedDeck, slideIndex: number): Slide | null {
  const slide = deck.slides[slideIndex]
  if (!slide) return null
  // A slide that was never looked into need not be read for it.
  if (wasRead(slide) || slide.structureDirty) archive.writeText(slide.path, patchSlideXml(slide))
  const fresh = parseSlideFromArchive(archive, slide.path)
  if (fresh) deck.slides[slideIndex] = fresh
  return fresh
}

/** Puts complete elements above all others of the slide. */
export function appendRawElements(
  opened: OpenedDeck,
  slideIndex: number,
  xmls: readonly string[],
): { slide: Slide; elementIds: string[] } | null {
  const slide = opened.deck.slides[slideIndex]
  if (!slide || xmls.length === 0) return null
  const count = slide.elements.length
  const fresh = insertRawElements(opened, slideIndex, count, xmls)
  return fresh && { slide: fresh, elementIds: fresh.elements.slice(count).map(({ id }) => id) }
}

/** Puts complete elements above the first `at` of the slide, and below the others. */
export function insertRawElements(opened: OpenedDeck, slideIndex: number, at: number, xmls: readonly string[]): Slide | null {
  const slide = opened.deck.slides[slideIndex]
  if (!slide) return null
  slide.elements.splice(at, 0, ...xmls.map((xml, index) => rawElement(slide.elements.length + index, xml)))
  slide.structureDirty = true
  return materializeSlide(opened, slideIndex)
}

/** For a slide that is only saved: its records tell nothing of the element until it is read again. */
export function addRawElement(slide: Slide, originalXml: string): void {
  pushElement(slide, rawElement(slide.elements.length, originalXml))
}

function rawElement(number: number, originalXml: string): PassthroughElement {
  const transform = { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false }
  return { id: `rawnew_${number}`, type: 'passthrough', kind: 'unknown', anchor: { originalXml }, transform }
}
