// A page that hangs or dies takes nothing else with it: the user may wait, load it again, or close its tab. On a busy machine pages
// out of sight get little time, so only the one in sight is asked about for not answering.

import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { MessageOptions, Page, Runtime } from '../../runtime/types'
import { writeFileAtomic } from '../files'
import { tm } from './texts'

export interface WatchedPage {
  page: Page
  /** What the user knows it as. */
  name: () => string
  isInSight: () => boolean
  /** Missing for the shell's own page, which cannot go. */
  close?: () => void
}

const DIAGNOSTICS = 'freeze-diagnostics-'
const MOST_DIAGNOSTICS = 20

type Failure = 'hung' | 'crashed'

export interface PageWatch {
  /** To be called when the page comes into sight. */
  ask(): Promise<void>
  /** In a process of its own that is new, too. */
  restart(): Promise<void>
}

export function watchForFailures(runtime: Runtime, { page, name, isInSight, close }: WatchedPage): PageWatch {
  let failure: Failure | undefined
  let isAsking = false
  /** The question about it is answered then. */
  let hangingEnds = (): void => undefined

  const ask = async (): Promise<void> => {
    if (isAsking || !failure || (failure === 'hung' && !isInSight())) return
    isAsking = true
    try {
      // A page that hangs may die while the user thinks about it; then there is nothing to wait for.
      for (let asked: Failure | undefined; failure && failure !== asked && !page.isDestroyed;) {
        asked = failure
        if (asked === 'hung') void keepDiagnostics(runtime, page, name())
        const until = asked === 'hung' ? new Promise<void>(resolve => (hangingEnds = resolve)) : undefined
        const answer = await runtime.dialogs.message(page.window, { ...questionAbout(asked, name(), close !== undefined), until })
        if (answer === 1) {
          if (asked === 'crashed') close?.()
        } else if (failure) {
          await page.restart()
          failure = undefined
        }
      }
    } catch (error) {
      console.error('[shell] a failed page could not be loaded again:', error)
    } finally {
      isAsking = false
    }
  }

  page.hungChanged.listen(isHung => {
    if (failure !== 'crashed') failure = isHung ? 'hung' : undefined
    if (isHung) void ask()
    else hangingEnds()
  })
  page.crashed.listen(() => {
    failure = 'crashed'
    hangingEnds()
    void ask()
  })
  return {
    ask,
    async restart() {
      // The end of the old page is no failure.
      isAsking = true
      await page.restart().finally(() => (isAsking = false))
      failure = undefined
    },
  }
}

/** For whoever looks for the reason: the last of them. */
async function keepDiagnostics({ program }: Runtime, { id, kind }: Page, document: string): Promise<void> {
  const at = new Date()
  const { userData } = program.folders
  const path = join(userData, `${DIAGNOSTICS}${at.getTime()}.json`)
  try {
    const record = { at: at.toISOString(), pageId: id, kind, document, ...(await program.diagnose()) }
    await writeFileAtomic(path, JSON.stringify(record, null, 2))
    const kept = (await readdir(userData)).filter(name => name.startsWith(DIAGNOSTICS)).toSorted()
    for (const name of kept.slice(0, -MOST_DIAGNOSTICS)) await rm(join(userData, name))
  } catch (error) {
    console.warn('[shell] nothing could be written about a page that hangs:', error)
  }
}

function questionAbout(failure: Failure, name: string, canClose: boolean): MessageOptions {
  const question = { type: 'warning', detail: tm('pageReloadDetail') } as const
  if (failure === 'hung') {
    return { ...question, message: tm('pageHung', { name }), buttons: [tm('btnLoadAgain'), tm('btnWait')], defaultButton: 1 }
  }
  const buttons = canClose ? [tm('btnLoadAgain'), tm('closeTab')] : [tm('btnLoadAgain')]
  return { ...question, message: tm('pageCrashed', { name }), buttons, cancelButton: 0 }
}
