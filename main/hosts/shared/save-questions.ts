// What the user is asked and told when a document is written.

import { errorCode, errorText } from '../../../common'
import type { Dialogs, Page } from '../../../runtime/types'
import { tFiles, type FileTextKey } from './file-texts'

const WRITE_FAILURES: Readonly<Record<string, FileTextKey>> = {
  ENOSPC: 'errDiskFull',
  EDQUOT: 'errDiskFull',
  ENOENT: 'errFolderGone',
  ENOTDIR: 'errFolderGone',
  EACCES: 'errNoAccess',
  EPERM: 'errNoAccess',
  EROFS: 'errNoAccess',
  ENAMETOOLONG: 'errBadName',
  // Sticks and shares know fewer letters than the user's own disk.
  EINVAL: 'errBadName',
  unreadable: 'errUnsound',
  incomplete: 'errUnsound',
}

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

/** The page hangs, and may have unsaved changes. */
export async function askToCloseAnyway(dialogs: Dialogs, page: Page): Promise<boolean> {
  const answer = await dialogs.message(page.window, {
    type: 'warning',
    message: tFiles('closeNoReplyMsg'),
    detail: tFiles('closeNoReplyDetail'),
    buttons: [tFiles('btnCloseAnyway'), tFiles('btnCancel')],
    defaultButton: 1,
    cancelButton: 1,
  })
  return answer === 0
}

/** Another program has changed the file since the page read it. */
export async function askToOverwrite(dialogs: Dialogs, page: Page): Promise<boolean> {
  const answer = await dialogs.message(page.window, {
    type: 'warning',
    message: tFiles('extModifiedMsg'),
    detail: tFiles('extModifiedDetail'),
    buttons: [tFiles('btnOverwrite'), tFiles('btnCancel')],
    defaultButton: 0,
    cancelButton: 1,
  })
  return answer === 0
}

/** A sentence for the user where the reason is a common one. */
export function writeFailureText(error: unknown): string {
  const text = WRITE_FAILURES[errorCode(error) ?? '']
  return text ? tFiles(text) : errorText(error)
}
