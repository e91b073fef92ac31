// Threads for decks. One is kept ready, since a new one needs longer than a page to be there on a busy machine.

import { getUiLang, type Lang } from '../../../../common'
import { DeckThread, type DeckStart } from '../../../slides/deck'

/** The deck that has just been opened needs the processor for itself. */
const READY_AFTER_MS = 3_000

export class DeckThreads {
  #next: DeckThread | undefined
  #timer: NodeJS.Timeout | undefined
  #newDeck: { lang: Lang; bytes: Uint8Array } | undefined

  constructor(private readonly fonts: DeckStart['fonts']) {}

  take(): DeckThread {
    const thread = this.next
    this.#next = undefined
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.next, READY_AFTER_MS).unref()
    return thread
  }

  /** Stays here, for work without a deck. */
  get next(): DeckThread {
    this.#next ??= new DeckThread(this.fonts)
    return this.#next
  }

  /** All new presentations begin with the same bytes, but for their language. A thread that has just started takes long to make them. */
  async newDeck(): Promise<Uint8Array> {
    const lang = getUiLang()
    if (this.#newDeck?.lang !== lang) this.#newDeck = { lang, bytes: await this.next.call('newDeck') }
    return this.#newDeck.bytes
  }

  close(): void {
    clearTimeout(this.#timer)
    this.#next?.close()
  }
}
