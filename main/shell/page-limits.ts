// What a page may do without a question to the user has its limits: one that was taken over by a document could fill the computer's
// memory with tabs, each of which takes more than a hundred megabytes, and its disk with pasted pictures, chats and documents.

import { ToldError } from '../../common'
import type { Page } from '../../runtime/types'
import { tm } from './texts'

/** More than the assistant makes in a few answers. */
const MOST_UNPRESSED_TABS = 20
const TABS_FORGOTTEN_MS = 10 * 60_000

/** Some hundred photographs. */
const MOST_STORED_BYTES = 2e9
/** Small things take room and time, too. */
const LEAST_STORED_BYTES = 50_000

export class PageLimits {
  /** When each page has opened tabs, since the user last pressed something there. */
  readonly #tabs = new WeakMap<Page, number[]>()
  readonly #storedBytes = new WeakMap<Page, number>()

  /** Asked before a tab that a page wants, which is counted. False when it has got many without a press of the user. */
  async mayOpenTab(page: Page): Promise<boolean> {
    const isPressed = await page.takePress()
    const now = Date.now()
    const earlier = isPressed ? [] : (this.#tabs.get(page) ?? []).filter(time => now - time < TABS_FORGOTTEN_MS)
    if (earlier.length >= MOST_UNPRESSED_TABS) return false
    this.#tabs.set(page, [...earlier, now])
    return true
  }

  /**
   * Told before something is written that a page wants stored and the user has not been asked about. Fails with a sentence for him when
   * the page has stored too much.
   */
  countStored(page: Page, bytes: number): void {
    const stored = (this.#storedBytes.get(page) ?? 0) + Math.max(bytes, LEAST_STORED_BYTES)
    if (stored > MOST_STORED_BYTES) throw new ToldError(tm('errStoredTooMuch'))
    this.#storedBytes.set(page, stored)
  }
}
