// Pages that were made as presentations of one slide.

import type { OpenedDeck, Slide } from '../../model'
import { openPptx } from '../../reader'
import { copySlide, type SlideBundle } from '../../writer'
import { appendSlide } from './new-slides'

/** The first slide with all that it shows. Nothing for a presentation without slides; fails for what is none. */
export async function extractMergeSlideSource(bytes: Uint8Array): Promise<SlideBundle | null> {
  return copySlide(await openPptx(bytes), 0)
}

/** Puts it behind the last slide. */
export async function mergeSlideFromPptx(opened: OpenedDeck, bytes: Uint8Array): Promise<Slide | null> {
  const source = await extractMergeSlideSource(bytes)
  return source && appendSlide(opened, source)
}
