// The bytes of a deck, and the check of them before they replace a file.

import { UnsoundFileError } from '../../../../common'
import { readBackOfficeFile } from '../../../hosts/shared'
import type { DeckFile } from '../../deck'
import type { DeckSession } from '../sessions/deck-session'

/** `source` is the file that the deck came from. Throws `UnsoundFileError`. */
export async function readBack({ thread }: DeckSession, { bytes, flaw }: DeckFile, source?: string): Promise<void> {
  if (flaw) throw new UnsoundFileError(flaw.code, flaw.message)
  await readBackOfficeFile(bytes, { source, opened: () => thread.source })
}

/** For a recovery copy: the one before is worth more than one that cannot be opened, and less than one that lacks something. */
export async function copyOf(session: DeckSession, source: string): Promise<Uint8Array> {
  const file = await session.thread.makeFile()
  await readBack(session, file, source).catch(error => {
    if (error instanceof UnsoundFileError && error.code === 'unreadable') throw error
    console.error('[slides] a recovery copy may lack something:', error)
  })
  return file.bytes
}
