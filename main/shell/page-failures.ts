// A page that hangs or dies takes nothing else with it: the user may wait, load it again, or close its tab.

import type { Page, Runtime } from '../../runtime/types'
import { tm } from './texts'

export interface WatchedPage {
  page: Page
  /** What the user knows it as. */
  name: () => string
  /** Missing for the shell's own page, which cannot go. */
  close?: () => void
}

export function watchForFailures(runtime: Runtime, { page, name, close }: WatchedPage): void {
  let isHung = false
  let isAsking = false

  const ask = async (message: string, buttons: readonly string[]): Promise<number | undefined> => {
    if (isAsking || page.isDestroyed) return undefined
    isAsking = true
    try {
      return await runtime.dialogs.message(page.window, { type: 'warning', message, detail: tm('pageReloadDetail'), buttons })
    } finally {
      isAsking = false
    }
  }

  const askAboutHang = async (): Promise<void> => {
    const answer = await ask(tm('pageHung', { name: name() }), [tm('btnLoadAgain'), tm('btnWait')])
    if (answer === 0 && isHung && !page.isDestroyed) await page.restart()
  }

  const askAboutCrash = async (): Promise<void> => {
    const buttons = close ? [tm('btnLoadAgain'), tm('btnCloseTab')] : [tm('btnLoadAgain')]
    const answer = await ask(tm('pageCrashed', { name: name() }), buttons)
    if (answer === 1) close?.()
    else if (answer === 0 && !page.isDestroyed) await page.restart()
  }

  page.hungChanged.listen(isNow => {
    isHung = isNow
    if (isNow) run(askAboutHang)
  })
  page.crashed.listen(() => run(askAboutCrash))
}

function run(step: () => Promise<void>): void {
  step().catch(error => console.error('[shell] a failed page could not be loaded again:', error))
}
