// A deck that has no file yet gets one where documents without a place of their own go.

import { titleOfDraft } from '../../shared'
import { tm } from '../../../shell'
import type { SlidesContext } from '../context'
import type { DeckSession } from '../sessions/deck-session'
import { savingOf } from './deck-file'

/** Saves it there. */
export async function makeFile({ shell }: SlidesContext, session: DeckSession): Promise<boolean> {
  const title = titleOfDraft(session.file.draftName)
  const place = { folder: await shell.defaultSaveDir(), name: `${title ?? tm('untitledDeck')}.pptx`, isUntitled: title === undefined }
  return session.file.saveNew(place, { ...savingOf(session), whenChanged: async () => false })
}
