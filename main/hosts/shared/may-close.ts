// Whether a page with unsaved changes may go. The page itself saves, since it has the document.

import { flag } from '../../../common'
import type { Dialogs, Page } from '../../../runtime/types'
import { DOCUMENT } from './channels'
import { askToSave } from './save-questions'

export interface Closing {
  /** The page saves by itself and has a file: the user is asked only when that fails. */
  savesItself?: boolean
  /** What the question says; that the document has unsaved changes when not given. */
  message?: string
  /** Forgets what the user does not want to save. */
  giveUp: () => Promise<void> | void
}

/** Time for a save with its dialogs. */
const SAVE_PATIENCE_MS = 120_000

/** True when the work is saved or given up. */
export async function mayClose(dialogs: Dialogs, page: Page, { savesItself, message, giveUp }: Closing): Promise<boolean> {
  // Who saves and closes at once has said all that there is to ask.
  if ((await page.ask(DOCUMENT.questions.endOfSave, { check: flag, patienceMs: SAVE_PATIENCE_MS })) === true) return true
  if (savesItself && (await saveThroughPage(page))) return true
  const answer = await askToSave(dialogs, page, message)
  if (answer === 'save') return saveThroughPage(page)
  if (answer === 'stay') return false
  page.push(DOCUMENT.events.givenUp)
  await giveUp()
  return true
}

/** True when the page's document is saved. */
export async function saveThroughPage(page: Page): Promise<boolean> {
  return (await page.ask(DOCUMENT.questions.saveToClose, { check: flag, patienceMs: SAVE_PATIENCE_MS })) === true
}
