// From a tab to its deck: that of another page which shows the same file, or a new one.

import { resolve } from 'node:path'
import { readWholeFile, removeInterruptedWrites } from '../../../files'
import { askToRestore, offerCopy, readFileStatus, soundPackage, stateOf } from '../../../hosts/shared'
import type { DeckState } from '../channels'
import { findSession, type SlidesContext, type SlidesView } from '../context'
import { scheduleRecoveryCopy } from '../saving/recovery-copies'
import { DeckSession, newSessionId, type DeckSource } from './deck-session'
import { refuseDamaged, refusesCompound } from './refusals'

export async function openDeck(context: SlidesContext, view: SlidesView): Promise<DeckState | null> {
  // A page that loads again goes on with its deck, unsaved work included. What it told before counts no more.
  view.savesItself = false
  view.mayGo = false
  view.session ??= await findDeck(context, view)
  const { session, page } = view
  // Another page shows the deck already, or there is none.
  view.thread?.close()
  if (page.isDestroyed) {
    if (session?.pages.size === 0) session.close()
    return null
  }
  if (!session) {
    // The user has been told why, and an empty page is of no use to him.
    void context.shell.documents.close(resolve(view.startPath!))
    return null
  }
  session.pages.add(page)
  context.sessions.add(session)
  if (session.path !== undefined) context.shell.documents.shown(page, session.path)
  return session.describe()
}

/** The deck ends with its last page. */
export function leaveDeck({ sessions }: SlidesContext, { page, session, thread }: SlidesView): void {
  thread?.close()
  if (!session) return
  session.pages.delete(page)
  if (session.pages.size > 0) return
  sessions.delete(session)
  session.close()
}

async function findDeck(context: SlidesContext, view: SlidesView): Promise<DeckSession | undefined> {
  if (view.startPath === undefined) return startSession(context, view, undefined, { id: newSessionId() })
  const path = resolve(view.startPath)
  const shown = findSession(context, path)
  if (shown) return shown
  const opening = context.opening.get(path) ?? readDeck(context, view, path).finally(() => context.opening.delete(path))
  context.opening.set(path, opening)
  return opening
}

async function readDeck(context: SlidesContext, view: SlidesView, path: string): Promise<DeckSession | undefined> {
  try {
    const [status, bytes] = await Promise.all([readFileStatus(path), readWholeFile(path, true)])
    void removeInterruptedWrites(path)
    if (await refusesCompound(context, view, bytes)) return undefined
    const id = newSessionId()
    const restored = await offerCopy(context.recovery, {
      document: path,
      owner: id,
      fileTimeMs: status?.mtimeMs,
      read: async copy => soundPackage(copy),
      ask: isFileNewer => askToRestore(context.shell.runtime.dialogs, view.page.window, { document: path, isFileNewer }),
    })
    const file = { diskState: status && (await stateOf(path, status, bytes)) }
    return await startSession(context, view, restored ?? bytes, { id, path, file, isRestored: restored !== undefined })
  } catch (error) {
    if (view.page.isDestroyed) return undefined
    await refuseDamaged(context, view, path, error)
    return undefined
  }
}

/** Without bytes, a new deck. */
async function startSession(
  context: SlidesContext,
  view: SlidesView,
  bytes: Uint8Array | undefined,
  source: DeckSource,
): Promise<DeckSession> {
  const thread = view.thread ?? context.threads.take()
  // It goes with its session.
  view.thread = undefined
  try {
    const session = new DeckSession(thread, await thread.open(source.id, bytes ?? (await thread.call('newDeck'))), source)
    session.onEdited = () => scheduleRecoveryCopy(context, session)
    return session
  } catch (error) {
    thread.close()
    throw error
  }
}
