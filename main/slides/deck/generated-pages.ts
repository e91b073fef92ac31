// Slides that a language model has described.

import { errorText } from '../../../common'
import type { TextMetrics } from '../../fonts/text-metrics'
import { extractMergeSlideSource } from '../../pptx/edit'
import { SPEC_CANVAS_W, buildPagePptx, parsePageSpec } from '../render'
import type { GeneratedPage, GeneratedPageResult } from '../../hosts/slides/channels'
import type { Deck } from './deck'
import { editDeck } from './edit-deck'

/** The deck changes when everything is there, in one go; edits go on until then. */
export async function addGeneratedPage(
  deck: Deck,
  metrics: TextMetrics,
  { spec, pictures = [], at, replaces, step }: GeneratedPage,
): Promise<GeneratedPageResult> {
  const { size } = deck.opened.deck
  const parsed = parsePageSpec(spec, SPEC_CANVAS_W, (SPEC_CANVAS_W * size.cy) / size.cx)
  if (!parsed.ok) return parsed
  try {
    const page = await buildPagePptx(parsed.spec, {
      fetchImage: async url => pictures.find(picture => picture.url === url),
      fontMetrics: metrics,
      size,
    })
    const source = await extractMergeSlideSource(page.bytes)
    const { records, failures } = editDeck(deck, { ops: [{ op: 'insertSlidePptx', source, at, replace: replaces }], step }, metrics)
    const slideId = records?.[0]?.created?.[0]
    if (slideId === undefined) return { ok: false, error: failures![0]!.error }
    return { ok: true, slideId, imageFailures: page.imageFailures, warnings: parsed.warnings }
  } catch (error) {
    console.error('[slides] a page could not be made:', error)
    return { ok: false, error: errorText(error) }
  }
}
