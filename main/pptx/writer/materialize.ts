// Edits that rewrite XML directly: the slide goes into the package and is read anew, so that its records agree with it again.

import type { OpenedDeck, Slide } from '../model'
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
  for (const xml of xmls) addRawElement(slide, xml)
  const fresh = materializeSlide(opened, slideIndex)
  return fresh && { slide: fresh, elementIds: fresh.elements.slice(count).map(({ id }) => id) }
}

/** For a slide that is only saved: its records tell nothing of the element until it is read again. */
export function addRawElement(slide: Slide, originalXml: string): void {
  const transform = { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false }
  pushElement(slide, {
    id: `rawnew_${slide.elements.length}`,
    type: 'passthrough',
    kind: 'unknown',
    anchor: { originalXml },
    transform,
  })
}
