// From a tab to its deck: that of another page which shows the same file, or a new one.

import { readFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { removeInterruptedWrites } from '../../../files'
import { askToRestore, offerCopy, readFileStatus, stateOf } from '../../../hosts/shared'
import { openPptx } from '../../../pptx'
import type { PackageArchive } from '../../../pptx/model'
import { listEmbeddedFonts } from '../../../pptx/reader'
import type { DeckState } from '../channels'
import { findSession, type SlidesContext, type SlidesView } from '../context'
import { scheduleRecoveryCopy } from '../saving/recovery-copies'
import { newDeck } from './new-deck'
import { DeckSession, newSessionId, type DeckSource } from './deck-session'
import { refuseDamaged, refusesCompound } from './refusals'

export async function openDeck(context: SlidesContext, view: SlidesView): Promise<DeckState | null> {
  // A page that loads again goes on with its deck, unsaved work included. What it told before counts no more.
  view.savesItself = false
  view.mayGo = false
  view.session ??= await findDeck(context, view)
  const { session, page } = view
  if (page.isDestroyed) return null
  if (!session) {
    // The user has been told why, and an empty page is of no use to him.
    void context.shell.closeDocument(resolve(view.startPath!))
    return null
  }
  session.pages.add(page)
  context.sessions.add(session)
  if (session.path !== undefined) context.shell.documentOpened(page, session.path)
  return session.describe()
}

/** The deck ends with its last page. */
export function leaveDeck({ sessions }: SlidesContext, { page, session }: SlidesView): void {
  if (!session) return
  session.pages.delete(page)
  if (session.pages.size > 0) return
  sessions.delete(session)
  session.close()
}

async function findDeck(context: SlidesContext, view: SlidesView): Promise<DeckSession | undefined> {
  if (view.startPath === undefined) return startSession(context, await newDeck(), { id: newSessionId() })
  const path = resolve(view.startPath)
  const shown = findSession(context, path)
  if (shown) return shown
  const opening = context.opening.get(path) ?? readDeck(context, view, path).finally(() => context.opening.delete(path))
  context.opening.set(path, opening)
  return opening
}

async function readDeck(context: SlidesContext, view: SlidesView, path: string): Promise<DeckSession | undefined> {
  try {
    const [status, bytes] = await Promise.all([readFileStatus(path), readFile(path), context.fonts.ready()])
    void removeInterruptedWrites(path)
    if (await refusesCompound(context, view, bytes)) return undefined
    const id = newSessionId()
    const restored = await offerCopy(context.recovery, {
      document: path,
      owner: id,
      fileTimeMs: status?.mtimeMs,
      read: async copy => copy,
      ask: isFileNewer => askToRestore(context.shell.runtime.dialogs, view.page.window, { document: path, isFileNewer }),
    })
    const file = { diskState: status && (await stateOf(path, status, bytes)) }
    return await startSession(context, restored ?? bytes, { id, path, file, isRestored: restored !== undefined })
  } catch (error) {
    await refuseDamaged(context, view, path, error)
    return undefined
  }
}

async function startSession(context: SlidesContext, bytes: Uint8Array, source: DeckSource): Promise<DeckSession> {
  const opened = await openPptx(bytes)
  await adoptFonts(context, opened.archive)
  const session = new DeckSession(opened, source)
  session.onEdited = () => scheduleRecoveryCopy(context, session)
  return session
}

/** Fonts that come with a deck serve all of them. */
async function adoptFonts({ fonts, sessions }: SlidesContext, archive: PackageArchive): Promise<void> {
  const hasNew = await fonts.registerEmbeddedFonts(listEmbeddedFonts(archive)).catch(error => {
    console.warn('[slides] the fonts of a presentation could not be used:', error)
    return false
  })
  if (!hasNew) return
  fonts.resetFontMetrics()
  for (const session of sessions) session.redraw()
}
