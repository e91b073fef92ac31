// From a tab to its deck: that of another page which shows the same file, or a new one.

import { parse, resolve } from 'node:path'
import { CodedError } from '../../../../common'
import type { Page } from '../../../../runtime/types'
import { readWholeFile } from '../../../files'
import { askToRestore, newDraftName, soundPackage } from '../../shared'
import type { DeckState } from '../channels'
import { findSession, type SlidesContext, type SlidesView } from '../context'
import { DeckSession, newSessionId, type DeckSource } from './deck-session'
import { refuseDamaged, refusesCompound } from './refusals'

export async function openDeck(context: SlidesContext, view: SlidesView): Promise<DeckState | null> {
  // A page that loads again goes on with its deck, unsaved work included, or with what others have written. What it told before counts no more.
  view.savesItself = false
  view.mayGo = false
  if ((await isOld(view)) && !(await view.session!.isUnsavedAtLast())) {
    view.startPath = view.session!.path
    leaveDeck(context, view)
    view.session = undefined
    view.thread = undefined
  }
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

/** Others have written the file. While several pages show the deck, none of them lets go of it. */
export async function isOld({ session }: SlidesView): Promise<boolean> {
  return session?.pages.size === 1 && session.file.isOld()
}

/** The deck ends with its last page. */
export function leaveDeck({ sessions, files }: SlidesContext, { page, session, thread }: SlidesView): void {
  thread?.close()
  if (!session) return
  session.pages.delete(page)
  if (session.pages.size > 0) return
  sessions.delete(session)
  files.remove(session.file)
  session.close()
}

async function findDeck(context: SlidesContext, view: SlidesView): Promise<DeckSession | undefined> {
  if (view.startPath === undefined) {
    const source = newSource(context, undefined, view.draftName ?? newDraftName())
    const restored = await source.file.readDraft()
    return startSession(context, view, restored, { ...source, isRestored: restored !== undefined })
  }
  const path = resolve(view.startPath)
  const shown = findSession(context, path)
  if (shown) return shown
  const opening = context.opening.get(path) ?? readDeck(context, view, path).finally(() => context.opening.delete(path))
  context.opening.set(path, opening)
  return opening
}

async function readDeck(context: SlidesContext, view: SlidesView, path: string): Promise<DeckSession | undefined> {
  const source = newSource(context, path, newDraftName(parse(path).name))
  const { file } = source
  try {
    const found = await file.read(place => readWholeFile(place, true))
    if (!found) throw new CodedError('ENOENT', `${path} is missing`)
    if (await refusesCompound(context, view, found.bytes)) {
      context.files.remove(file)
      return undefined
    }
    const restored = await file.recover(found.state, {
      read: async copy => soundPackage(copy),
      ask: isFileNewer => askToRestore(context.shell.runtime.dialogs, view.page.window, { document: path, isFileNewer }),
    })
    // Desktops make a new presentation as a file without a byte.
    const bytes = restored ?? (found.bytes.length > 0 ? found.bytes : undefined)
    return await startSession(context, view, bytes, { ...source, isRestored: restored !== undefined })
  } catch (error) {
    context.files.remove(file)
    if (view.page.isDestroyed) return undefined
    await refuseDamaged(context, view, path, error)
    return undefined
  }
}

function newSource({ files }: SlidesContext, path: string | undefined, draftName: string): DeckSource {
  const pages = new Set<Page>()
  return { pages, file: files.add({ id: newSessionId(), pages: () => pages }, path, draftName) }
}

/** Without bytes, a new deck. */
async function startSession(
  context: SlidesContext,
  view: SlidesView,
  bytes: Uint8Array | undefined,
  source: DeckSource,
): Promise<DeckSession> {
  const thread = view.thread ?? context.threads.take()
  // The thread goes with its session.
  view.thread = undefined
  try {
    return new DeckSession(thread, await thread.open(source.file.owner.id, bytes ?? (await thread.call('newDeck'))), source)
  } catch (error) {
    thread.close()
    throw error
  }
}
