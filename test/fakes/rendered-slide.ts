import { openPptx } from '../../main/pptx'
import { buildRenderSlide, type RenderSlideOptions } from '../../main/slides/render'
import type { RenderSlide } from '../../main/slides/render/channels'
import { pptxBytes, type TestDeck } from './pptx'

/** A slide of a deck, or one of the given shapes, 1280 pixels wide where nothing else is said. */
export async function renderedSlide(deck: TestDeck | string, options: Partial<RenderSlideOptions> = {}, slide = 0): Promise<RenderSlide> {
  const opened = await openPptx(await pptxBytes(typeof deck === 'string' ? { slides: [deck] } : deck))
  return buildRenderSlide(opened.deck.slides[slide]!, opened.deck.size, { fitWidthPx: 1280, ...options })
}
