// What the page of every editor asks, whichever host it has.

import { flag } from '../../../common'
import { ANY_PAGE, answerPages, checked } from '../../../runtime/channel-table'
import type { Page, Runtime } from '../../../runtime/types'
import { DOCUMENT } from './channels'
import { showMade, stopTask } from './long-task'
import { filesOf } from './open-file'

/** A document that can never be drawn must not load for ever. */
const LOADS_AGAIN_AFTER_MS = 10 * 60_000

const loadedAgainAt = new WeakMap<Page, number>()

export function answerDocumentRequests({ channels, desktop, printing }: Pick<Runtime, 'channels' | 'desktop' | 'printing'>): void {
  answerPages(channels, DOCUMENT, ANY_PAGE, {
    stopTask,
    reportUnsaved: checked([flag], (page, isUnsaved) => {
      for (const file of filesOf(page)) file.tellUnsaved(isUnsaved)
    }),
    mayPrint: page => printing.hasPrinter(page.window),
    showMade: page => showMade(desktop, page),
    loadAgain(page) {
      const now = performance.now()
      if (now - (loadedAgainAt.get(page) ?? -Infinity) < LOADS_AGAIN_AFTER_MS) return
      loadedAgainAt.set(page, now)
      void page.reload()
    },
  })
}
