// What a slide shows under its elements.

import type { OpenedDeck, Slide } from '../../model'
import { rereadBackdrop } from '../../reader'
import { cleanupSupersededSlideResources, coversPage, hasWords, patchElementFill, patchSlideXml, type FillPatch } from '../../writer'
import { editElement } from '../elements/edit-element'

/** How far from the edges of the page a shape may end that stands for its background, as a share of the page. */
const GAP = 0.05

/** `edit` gets the text before the elements, which holds the background. */
export function editBackdrop(opened: OpenedDeck, slide: Slide, edit: (bodyPrefix: string) => string): void {
  const before = patchSlideXml(slide)
  slide.bodyPrefix = edit(slide.bodyPrefix)
  slide.structureDirty = true
  cleanupSupersededSlideResources(opened, slide, before)
  rereadBackdrop(opened.archive, slide, patchSlideXml(slide))
}

/** Shapes that cover the page and say nothing would hide a new background. */
export function repaintFullBleedBackdrops(opened: OpenedDeck, slide: Slide, fill: FillPatch): void {
  const { size } = opened.deck
  const gap = { cx: size.cx * GAP, cy: size.cy * GAP }
  for (const el of slide.elements) {
    if ((el.type !== 'text' && el.type !== 'shape') || !['solid', 'gradient'].includes(el.fill?.type ?? '')) continue
    if (coversPage(el.transform, size, gap) && !hasWords(el.text)) editElement(opened, { slide, el }, xml => patchElementFill(xml, fill))
  }
}
