// What a host keeps for each of its living pages.

import type { Page } from '../../../runtime/types'

export class PageRecords<Kept> {
  readonly #records = new Map<number, Kept>()

  add(page: Page, record: Kept): void {
    this.#records.set(page.id, record)
    page.destroyed.listen(() => void this.#records.delete(page.id))
  }

  /** Fails for the pages of others, so that a request of theirs is not answered. */
  of(page: Page): Kept {
    const record = this.#records.get(page.id)
    if (record === undefined) throw new Error('this page shows no document')
    return record
  }

  /** By the page's number; nothing when it has gone. */
  find(pageId: number): Kept | undefined {
    return this.#records.get(pageId)
  }
}
