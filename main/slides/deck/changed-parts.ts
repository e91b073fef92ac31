// What a save would write of a deck, told whenever it changes. Should the thread of the deck end, the next one begins with it.

import type { ReadonlyBytes } from '../../../common'
import { sharedBytes } from '../../files'
import type { OpenedDeck } from '../../pptx/model'
import { patchSlideXml, slideIsDirty } from '../../pptx/writer'

/** By path: the part as it is now, or null when it is gone. */
export type PartChanges = ReadonlyMap<string, ReadonlyBytes | string | null>

/** Pictures and films are held once by both sides. */
const SHARED_FROM_BYTES = 100_000

export class ChangedParts {
  #told: ReadonlyMap<string, ReadonlyBytes | string>

  constructor({ archive }: OpenedDeck) {
    this.#told = new Map(archive.entries)
  }

  /** Since the last call. */
  take({ deck, archive }: OpenedDeck): PartChanges {
    const changes = new Map<string, ReadonlyBytes | string | null>()
    for (const path of this.#told.keys()) if (!archive.has(path)) changes.set(path, null)
    for (const [path, bytes] of archive.entries) {
      if (bytes.length >= SHARED_FROM_BYTES && this.#told.get(path) !== bytes) archive.entries.set(path, sharedBytes(bytes))
    }
    const now = new Map<string, ReadonlyBytes | string>(archive.entries)
    for (const slide of deck.slides) {
      const xml = slideIsDirty(slide) ? patchSlideXml(slide) : undefined
      if (xml !== undefined && xml !== archive.readText(slide.path)) now.set(slide.path, xml)
    }
    for (const [path, content] of now) if (!isSame(this.#told.get(path), content)) changes.set(path, content)
    this.#told = now
    return changes
  }
}

/** Parts that are written anew may say what they said before. */
function isSame(told: ReadonlyBytes | string | undefined, content: ReadonlyBytes | string): boolean {
  if (told === content || told === undefined || typeof told === 'string' || typeof content === 'string') return told === content
  return told.length === content.length && told.every((byte, at) => byte === content[at])
}

/** In a package as it was opened. */
export function putParts({ archive }: OpenedDeck, parts: PartChanges): void {
  for (const [path, content] of parts) {
    if (content === null) archive.entries.delete(path)
    else if (typeof content === 'string') archive.writeText(path, content)
    else archive.entries.set(path, content)
  }
}
