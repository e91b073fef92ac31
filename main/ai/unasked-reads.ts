// What is fetched for a page without asking the user, from addresses that a search has given. Whoever owns many of them learns something by
// which of them are asked for: a letter with each.

import type { Page } from '../../runtime/types'

const FORGOTTEN_MS = 10 * 60_000

export class UnaskedReads {
  /** When it was, for each page. */
  readonly #moments = new WeakMap<Page, number[]>()

  constructor(private readonly most: number) {}

  /** Counts one more. False when there were too many in the last minutes. */
  take(page: Page): boolean {
    const now = performance.now()
    const earlier = (this.#moments.get(page) ?? []).filter(moment => now - moment < FORGOTTEN_MS)
    if (earlier.length >= this.most) return false
    this.#moments.set(page, [...earlier, now])
    return true
  }
}
