// Asks whether the user wants unsaved work back.

import type { AppWindow, Dialogs } from '../../../../runtime/types'
import { tFiles } from '../file-texts'

const ANSWERS = ['restore', 'discard'] as const

/** "later": the box was closed without a button, so nothing is decided. */
export type RestoreAnswer = (typeof ANSWERS)[number] | 'later'

export async function askToRestore(dialogs: Dialogs, window: AppWindow | undefined, isFileNewer = false): Promise<RestoreAnswer> {
  const answer = await dialogs.message(window, {
    type: 'question',
    message: tFiles('autosaveFoundTitle'),
    detail: tFiles(isFileNewer ? 'autosaveOlderBody' : 'autosaveFoundBody'),
    buttons: [tFiles('autosaveRestore'), tFiles('autosaveDiscard')],
    defaultButton: 0,
    cancelButton: ANSWERS.length,
  })
  return ANSWERS[answer] ?? 'later'
}
