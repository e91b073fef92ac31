// Asks whether the user wants unsaved work back.

import { basename } from 'node:path'
import type { AppWindow, Dialogs } from '../../../../runtime/types'
import { tFiles } from '../file-texts'

const ANSWERS = ['restore', 'discard'] as const

/** "later": the box was closed without a button, so nothing is decided. */
export type RestoreAnswer = (typeof ANSWERS)[number] | 'later'

/** Several documents may ask at the start, so each says its name: `document` is its path, or what it is called before its first save. */
export async function askToRestore(
  dialogs: Dialogs,
  window: AppWindow | undefined,
  { document, isFileNewer = false }: { document: string; isFileNewer?: boolean },
): Promise<RestoreAnswer> {
  const body = tFiles(isFileNewer ? 'autosaveOlderBody' : 'autosaveFoundBody')
  const answer = await dialogs.message(window, {
    type: 'question',
    message: tFiles('autosaveFoundTitle'),
    detail: `${basename(document)}\n\n${body}`,
    buttons: [tFiles('autosaveRestore'), tFiles('autosaveDiscard')],
    defaultButton: 0,
    cancelButton: ANSWERS.length,
  })
  return ANSWERS[answer] ?? 'later'
}
