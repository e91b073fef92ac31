// Asks whether the user wants unsaved work back.

import type { AppWindow, Dialogs } from '../../../../runtime/types'
import { tDocs } from '../texts'

export async function askToRestore(
  dialogs: Dialogs,
  window: AppWindow | undefined,
  detail: 'autosaveFoundBody' | 'autosaveOlderBody',
): Promise<boolean> {
  const answer = await dialogs.message(window, {
    type: 'question',
    message: tDocs('autosaveFoundTitle'),
    detail: tDocs(detail),
    buttons: [tDocs('autosaveRestore'), tDocs('autosaveDiscard')],
    defaultButton: 0,
    cancelButton: 1,
  })
  return answer === 0
}
