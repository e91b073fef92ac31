// What a new tab is to become, until its page asks.

import type { Page } from '../../../runtime/types'
import type { QueuedFileTemplate } from '../records/file-templates'

const queued = new WeakMap<Page, QueuedFileTemplate>()

/** `offerBrief`: the page then offers to fill the template in. */
export function queueFileTemplateForTab(page: Page, id: string, offerBrief = false): void {
  queued.set(page, { id, offerBrief })
}

/** Told once. */
export function consumeFileTemplateForTab(page: Page): QueuedFileTemplate | null {
  const template = queued.get(page) ?? null
  queued.delete(page)
  return template
}
