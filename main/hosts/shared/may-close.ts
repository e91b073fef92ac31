// Whether a page with unsaved changes may go. The page itself saves, since it has the document, and only it has what is being typed.

import { flag } from '../../../common'
import type { Dialogs, Page } from '../../../runtime/types'
import { DOCUMENT } from './channels'
import { askToCloseAnyway, askToSave } from './save-questions'

/** What the host itself knows of unsaved changes, once the page has told of all that was typed. Missing where only the page knows. */
export type Known = () => boolean | Promise<boolean>

export interface Closing {
  isUnsaved?: Known
  /** The page saves by itself and has a file: the user is asked only when that fails. */
  savesItself?: boolean
  /** What the question says; that the document has unsaved changes when not given. */
  message?: () => string | undefined
  /** Forgets what the user does not want to save. */
  giveUp: () => Promise<void> | void
  /** The user closes a page that hangs: what is kept of its work is for the next opening. */
  leave: () => Promise<void> | void
}

/** Time for a save with its dialogs. */
const SAVE_PATIENCE_MS = 120_000

/** Who waits for longer is told why. */
const TELL_PATIENCE_MS = 2_000

/** Also true when the page does not tell in time. */
export async function hasUnsavedWork(page: Page, isUnsaved?: Known): Promise<boolean> {
  const state = await workOf(page, isUnsaved)
  return !page.isDestroyed && state !== 'saved'
}

/** True when the work is saved or given up. */
export async function mayClose(dialogs: Dialogs, page: Page, closing: Closing): Promise<boolean> {
  const { isUnsaved, savesItself, message, giveUp } = closing
  const state = await workOf(page, isUnsaved)
  if (page.isDestroyed || state === 'saved') return true
  if (state === 'unknown') return mayLeave(dialogs, page, closing)
  // Who saves and closes at once has said all that there is to ask.
  if ((await page.ask(DOCUMENT.questions.endOfSave, { check: flag, patienceMs: SAVE_PATIENCE_MS })) === true) return true
  if (savesItself && (await saveThroughPage(page))) return true
  const answer = await askToSave(dialogs, page, message?.())
  if (answer === 'save') return saveThroughPage(page)
  if (answer === 'stay') return false
  page.push(DOCUMENT.events.givenUp)
  await giveUp()
  return true
}

/** The page hangs, or is only busy: then the question goes when it answers, and the usual one follows. */
async function mayLeave(dialogs: Dialogs, page: Page, closing: Closing): Promise<boolean> {
  let isOnlyBusy = false
  const answered = new Promise<void>(resolve => {
    const hear = (late: boolean | undefined): void => {
      // One that loads anew has nothing to say.
      if (late === undefined) return
      isOnlyBusy = true
      resolve()
    }
    askForWork(page).then(hear, () => undefined)
  })
  const isGivenUp = await askToCloseAnyway(dialogs, page, answered)
  if (isOnlyBusy && !isGivenUp) return mayClose(dialogs, page, closing)
  if (isGivenUp) await closing.leave()
  return isGivenUp
}

async function workOf(page: Page, isUnsaved: Known | undefined): Promise<'saved' | 'unsaved' | 'unknown'> {
  let timer: NodeJS.Timeout | undefined
  const isLate = new Promise<'unknown'>(resolve => (timer = setTimeout(resolve, TELL_PATIENCE_MS, 'unknown')))
  const failed = (error: unknown): 'unknown' => {
    console.error('[hosts] a page cannot tell what is unsaved:', error)
    return 'unknown'
  }
  const answer = await Promise.race([askForWork(page).catch(failed), isLate]).finally(() => clearTimeout(timer))
  if (answer === 'unknown' || (answer === undefined && !isUnsaved)) return 'unknown'
  // A page that is still loading, or has crashed, tells nothing.
  return answer || (await isUnsaved?.()) ? 'unsaved' : 'saved'
}

function askForWork(page: Page): Promise<boolean | undefined> {
  return page.ask(DOCUMENT.questions.unsavedWork, { check: flag })
}

/** True when the page's document is saved. */
export async function saveThroughPage(page: Page): Promise<boolean> {
  return (await page.ask(DOCUMENT.questions.saveToClose, { check: flag, patienceMs: SAVE_PATIENCE_MS })) === true
}
