// What the user is asked and told when a document is written.

import type { Dialogs, Page } from '../../../runtime/types'
import { tFiles } from './file-texts'

/** Before a page with unsaved changes goes. */
export async function askToSave(dialogs: Dialogs, page: Page, message = tFiles('closeUnsavedMsg')): Promise<'save' | 'drop' | 'stay'> {
  const answer = await dialogs.message(page.window, {
    type: 'warning',
    message,
    detail: tFiles('closeUnsavedDetail'),
    buttons: [tFiles('btnSave'), tFiles('btnDontSave'), tFiles('btnCancel')],
    defaultButton: 0,
    cancelButton: 2,
  })
  return (['save', 'drop', 'stay'] as const)[answer] ?? 'stay'
}

/** The page hangs, and may have unsaved changes. The question goes when the page answers after all. */
export async function askToCloseAnyway(dialogs: Dialogs, page: Page, until: Promise<unknown>): Promise<boolean> {
  const answer = await dialogs.message(page.window, {
    type: 'warning',
    message: tFiles('closeNoReplyMsg'),
    detail: tFiles('closeNoReplyDetail'),
    buttons: [tFiles('btnCloseAnyway'), tFiles('btnCancel')],
    defaultButton: 1,
    cancelButton: 1,
    until,
  })
  return answer === 0
}

/**
 * Another program has changed the file since the page read it. Who saves and goes on with a new line must not replace that by his Enter.
 * Workbooks do not ask: they can only be saved elsewhere then.
 */
export async function askToOverwrite(dialogs: Dialogs, page: Page): Promise<boolean> {
  const answer = await dialogs.message(page.window, {
    type: 'warning',
    message: tFiles('extModifiedMsg'),
    detail: tFiles('extModifiedDetail'),
    buttons: [tFiles('btnOverwrite'), tFiles('btnCancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return answer === 0
}
