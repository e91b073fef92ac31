// Unsaved decks are kept in the program's own folder, so that a crash costs half a minute at most.

import type { SlidesContext } from '../context'
import type { DeckSession } from '../sessions/deck-session'
import { copyOf } from './deck-file'
import { makeFile } from './new-file'

const KEEP_AFTER_MS = 30_000
/** A full disk does not get emptier by trying. */
const RETRY_AFTER_MS = 5 * 60_000

/** After every edit; while one is waited for, it holds the later ones too. */
export function scheduleRecoveryCopy(context: SlidesContext, session: DeckSession, afterMs = KEEP_AFTER_MS): void {
  session.recoveryTimer ??= setTimeout(() => {
    session.recoveryTimer = undefined
    writeRecoveryCopy(context, session).catch(error => {
      console.warn('[slides] autosave failed, retrying in ~5 min:', error)
      scheduleRecoveryCopy(context, session, RETRY_AFTER_MS)
    })
  }, afterMs).unref()
}

/** What the file holds again, since the user has undone the rest, needs no copy. */
export async function writeRecoveryCopy(context: SlidesContext, session: DeckSession): Promise<void> {
  if (!context.sessions.has(session)) return
  const { path, file } = session
  if (path === undefined) await makeFile(context, session)
  else if (session.isUnsaved) await file.keep(() => copyOf(session, path))
  else await forgetRecoveryCopy(session)
}

/** The user may give the deck up while the copy is written. */
export async function forgetRecoveryCopy(session: DeckSession): Promise<void> {
  clearTimeout(session.recoveryTimer)
  session.recoveryTimer = undefined
  await session.file.giveUp()
}
