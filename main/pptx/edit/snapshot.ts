// An opened presentation as it was, for edits that fail and for those that are undone.

import type { ReadonlyBytes } from '../../../common'
import type { OpenedDeck, Slide, SlideSize } from '../model'
import { cloneSlide } from '../reader'

export interface TxnSnapshot {
  slides: readonly Slide[]
  /** Parts are never changed in place, so their bytes are shared. */
  entries: ReadonlyMap<string, ReadonlyBytes>
  size: SlideSize
}

export function takeSnapshot({ deck, archive }: OpenedDeck): TxnSnapshot {
  return { slides: deck.slides.map(cloneSlide), entries: new Map(archive.entries), size: { ...deck.size } }
}

/** To be used once: the presentation goes on with the records of the snapshot. Those that it had until now belong to it no more. */
export function restoreSnapshot({ deck, archive }: OpenedDeck, { slides, entries, size }: TxnSnapshot): void {
  deck.slides = [...slides]
  deck.size = { ...size }
  archive.entries.clear()
  for (const [path, bytes] of entries) archive.entries.set(path, bytes)
}
