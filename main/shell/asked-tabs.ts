// Tabs that pages ask for. Each takes more than a hundred megabytes, so one that was taken over could fill the computer's memory with them.

import type { Page } from '../../runtime/types'

/** More than the assistant makes in a few answers. */
const MOST_UNPRESSED = 20
const FORGOTTEN_MS = 10 * 60_000

export class AskedTabs {
  /** When, since the user last pressed something there. */
  readonly #asked = new WeakMap<Page, number[]>()

  /** Counts one more. False when the page has asked for too many. */
  async take(page: Page): Promise<boolean> {
    const isPressed = await page.takePress()
    const now = Date.now()
    const earlier = isPressed ? [] : (this.#asked.get(page) ?? []).filter(time => now - time < FORGOTTEN_MS)
    if (earlier.length >= MOST_UNPRESSED) return false
    this.#asked.set(page, [...earlier, now])
    return true
  }
}
