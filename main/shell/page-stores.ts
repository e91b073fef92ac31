// What pages store without a question to the user: pasted pictures, chats, documents that the assistant writes. One that was taken over
// could fill the disk with them.

import { ToldError } from '../../common'
import type { Page } from '../../runtime/types'
import { tm } from './texts'

/** Some hundred photographs. */
const MOST_BYTES = 2e9
/** Small things take room and time, too. */
const LEAST_BYTES = 50_000

export class PageStores {
  readonly #bytes = new WeakMap<Page, number>()

  /** Counts what is about to be written. Fails with a sentence for the user when the page has stored too much already. */
  count(page: Page, bytes: number): void {
    const stored = (this.#bytes.get(page) ?? 0) + Math.max(bytes, LEAST_BYTES)
    if (stored > MOST_BYTES) throw new ToldError(tm('errStoredTooMuch'))
    this.#bytes.set(page, stored)
  }
}
