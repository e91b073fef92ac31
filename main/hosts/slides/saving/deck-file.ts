// The bytes of a deck, and the check of them before they replace a file.

import { UnsoundFileError } from '../../../../common'
import { readBackOfficeFile, type FileSave } from '../../shared'
import type { DeckFile } from '../../../slides/deck'
import type { DeckSession } from '../sessions/deck-session'

/** The deck as it is when its turn comes. Edits go on meanwhile, and stay unsaved. */
export function savingOf(session: DeckSession): Pick<FileSave, 'makeBytes' | 'readBack' | 'written'> {
  let made: DeckFile
  return {
    async makeBytes() {
      made = await session.thread.makeFile()
      return made.bytes
    },
    readBack: () => readBack(session, made, session.path),
    written: () => session.saved(made.state),
  }
}

/** `source` is the file that the deck came from. Throws `UnsoundFileError`. */
async function readBack({ thread }: DeckSession, { bytes, flaw }: DeckFile, source?: string): Promise<void> {
  if (flaw) throw new UnsoundFileError(flaw.code, flaw.message)
  await readBackOfficeFile(bytes, { source, opened: () => thread.source })
}

/** For the case of a crash. The copy before is worth more than one that cannot be opened, and less than one that lacks something. */
export function keepUnsaved(session: DeckSession): Promise<boolean> {
  return session.file.keep(async () => {
    const file = await session.thread.makeFile()
    await readBack(session, file, session.path).catch(error => {
      if (error instanceof UnsoundFileError && error.code === 'unreadable') throw error
      console.error('[slides] a recovery copy may lack something:', error)
    })
    return file.bytes
  })
}
