// Slides as pages show them.

import type { SentSlide } from '../channels'
import type { DeckSession } from './deck-session'

/** More would be no slide, but a way to fill the memory. */
const MAX_WIDTH_PX = 10_000

export async function readSlides(
  { thread }: DeckSession,
  ids: readonly string[],
  widthPx: number,
  known: readonly number[] = [],
): Promise<SentSlide[]> {
  if (widthPx < 1 || widthPx > MAX_WIDTH_PX) throw new RangeError(`no slide is ${widthPx} pixels wide`)
  return (await Promise.all(ids.map((id, at) => thread.draw(id, widthPx, known[at])))).flatMap(slide => slide ?? [])
}
