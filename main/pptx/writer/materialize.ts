// Edits that rewrite XML directly: the slide goes into the package and is read anew, so that its records agree with it again.

import type { OpenedDeck, PassthroughElement, Slide } from '../model'
import { parseSlideFromArchive, wasRead } from '../reader'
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
  slide.elements.push(...xmls.map((xml, index) => provisionalElement(xml, count + index)))
  slide.structureDirty = true
  const fresh = materializeSlide(opened, slideIndex)
  return fresh && { slide: fresh, elementIds: fresh.elements.slice(count).map(({ id }) => id) }
}

function provisionalElement(originalXml: string, position: number): PassthroughElement {
  const transform = { offset: { x: 0, y: 0, cx: 0, cy: 0 }, rot: 0, flipH: false, flipV: false }
  return { id: `rawnew_${position}`, type: 'passthrough', kind: 'unknown', anchor: { originalXml }, transform }
}
