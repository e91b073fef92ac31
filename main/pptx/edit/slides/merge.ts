// Pages that were made as presentations of one slide.

import { openPptx } from '../../reader'
import { copySlide, type SlideBundle } from '../../writer'

/** The first slide with all that it shows. Nothing for a presentation without slides; fails for what is none. */
export async function extractMergeSlideSource(bytes: Uint8Array): Promise<SlideBundle | null> {
  return copySlide(await openPptx(bytes), 0)
}
