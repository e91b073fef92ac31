// What a slide shows under its elements.

import type { OpenedDeck, Slide } from '../../model'
import { rereadBackdrop } from '../../reader'
import { cleanupSupersededSlideResources, patchElementFill, patchSlideXml, type FillPatch } from '../../writer'
import { editElement } from '../elements/edit-element'

/** How far from the edges of the page a shape may end that stands for its background. */
const MARGIN = 0.05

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
  const { cx: width, cy: height } = opened.deck.size
  for (const el of slide.elements) {
    if ((el.type !== 'text' && el.type !== 'shape') || !['solid', 'gradient'].includes(el.fill?.type ?? '')) continue
    const { x, y, cx, cy } = el.transform.offset
    const coversPage = x <= width * MARGIN && y <= height * MARGIN && x + cx >= width * (1 - MARGIN) && y + cy >= height * (1 - MARGIN)
    const hasText = el.text?.paragraphs.some(({ runs }) => runs.some(({ text }) => text.trim() !== ''))
    if (coversPage && !hasText) editElement(opened, { slide, el }, xml => patchElementFill(xml, fill))
  }
}
