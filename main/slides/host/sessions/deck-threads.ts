// Threads for decks. One is kept ready, since a new one needs longer than a page to be there on a busy machine.

import { DeckThread, type DeckStart } from '../../deck'

/** The deck that has just been opened needs the processor for itself. */
const READY_AFTER_MS = 3_000

export class DeckThreads {
  #next: DeckThread | undefined
  #timer: NodeJS.Timeout | undefined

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

  close(): void {
    clearTimeout(this.#timer)
    this.#next?.close()
  }
}
