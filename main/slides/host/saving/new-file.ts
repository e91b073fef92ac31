// A deck that has no file yet gets one where documents without a place of their own go.

import { writeNewFile } from '../../../files'
import { tm } from '../../../shell'
import type { SlidesContext } from '../context'
import type { DeckSession } from '../sessions/deck-session'
import { readBack } from './deck-file'

/** Saves it there, for one page or a recovery copy at a time. */
export function makeFile({ shell, saves, untitled }: SlidesContext, session: DeckSession): Promise<void> {
  return saves.take(`session ${session.id}`, async () => {
    if (session.path !== undefined) return
    const file = await session.thread.makeFile()
    await readBack(session, file)
    session.path = await writeNewFile(await shell.defaultSaveDir(), `${tm('untitledDeck')}.pptx`, file.bytes)
    untitled.add(session.path)
    session.saved(file.state)
    for (const page of session.pages) shell.documents.saved(page, session.path)
  })
}
