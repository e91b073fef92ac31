// Asks whether the user wants unsaved work back.

import { basename } from 'node:path'
import type { AppWindow, Dialogs } from '../../../../runtime/types'
import { tFiles } from '../file-texts'

const ANSWERS = ['restore', 'discard'] as const

/** "later": the box was closed without a button, so nothing is decided. */
export type RestoreAnswer = (typeof ANSWERS)[number] | 'later'

/**
 * Several documents may ask at the start, so each says its name: `document` is its path, or what it is called before its first save.
 * `restore` opens them: what is typed behind the answer is for the one in front.
 */
export async function askToRestore(
  dialogs: Dialogs,
  window: AppWindow | undefined,
  { document, isFileNewer = false, restore }: { document: string; isFileNewer?: boolean; restore?: () => Promise<unknown> },
): Promise<RestoreAnswer> {
  const body = tFiles(isFileNewer ? 'autosaveOlderBody' : 'autosaveFoundBody')
  const answer = await dialogs.message(window, {
    type: 'question',
    message: tFiles('autosaveFoundTitle'),
    detail: `${basename(document)}\n\n${body}`,
    buttons: [tFiles('autosaveRestore'), tFiles('autosaveDiscard')],
    defaultButton: 0,
    cancelButton: ANSWERS.length,
    ...(restore && { leadsAway: { button: 0, run: restore } }),
  })
  return ANSWERS[answer] ?? 'later'
}
