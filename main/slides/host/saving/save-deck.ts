// Writes a deck to the user's file. Edits go on meanwhile, and stay unsaved.

import { basename, parse } from 'node:path'
import { askToOverwrite, nameNewDocument, replaceFile, tFiles, type KnownFile } from '../../../hosts/shared'
import { tm, writeFailureText } from '../../../shell'
import type { SaveResult } from '../channels'
import { findSession, sessionOf, type SlidesContext, type SlidesView } from '../context'
import type { DeckSession } from '../sessions/deck-session'
import { tSlides } from '../../texts'
import { readBack } from './deck-file'
import { makeFile } from './new-file'

/** The file got another name while the deck was on its way: a second one of the old name must not appear. */
class FileRenamed extends Error {}

export async function saveDeck(context: SlidesContext, view: SlidesView): Promise<SaveResult> {
  const session = sessionOf(view)
  return answerSave(session, async () => {
    if (session.path === undefined) await makeFile(context, session)
    else if (!(await context.saves.take(session.path, () => write(context, session, view)))) return false
    await nameAfterFirstWords(context, session)
    return true
  })
}

export async function saveDeckAs(context: SlidesContext, view: SlidesView): Promise<SaveResult> {
  const session = sessionOf(view)
  const path = await askForPlace(context, session)
  if (path === undefined) return { ok: false }
  // Two decks in one file would go on to replace each other.
  const isTaken = (findSession(context, path) ?? session) !== session
  if (isTaken) return { ok: false, error: tSlides('errOpenElsewhere', { name: basename(path) }) }
  return answerSave(session, () => context.saves.take(path, () => write(context, session, view, path)))
}

/** `save` answers false when the user has thought better of it. */
async function answerSave(session: DeckSession, save: () => Promise<boolean>): Promise<SaveResult> {
  try {
    return (await save()) ? { ok: true, path: session.path! } : { ok: false }
  } catch (error) {
    console.error('[slides] a presentation could not be saved:', error)
    return { ok: false, error: writeFailureText(error) }
  }
}

function askForPlace({ shell }: SlidesContext, { path, pages }: DeckSession): Promise<string | undefined> {
  // The first has the deck's tab. Others may stand in windows of their own.
  const [page] = pages
  const base = path === undefined ? tm('untitledDeck') : parse(path).name
  // Its macros would not open under another extension.
  const extension = /\.pptm$/i.test(path ?? '') ? 'pptm' : 'pptx'
  const filters = [{ name: tm('filterPpt'), extensions: [extension] }]
  return shell.fileDialogs.save({ title: tFiles('dlgSaveAs'), startPath: `${base}.${extension}`, filters }, page!)
}

/** False when the user leaves the file to another program that has changed it. */
async function write(
  { shell, recovery }: SlidesContext,
  session: DeckSession,
  { page }: SlidesView,
  chosenPath?: string,
): Promise<boolean> {
  const by = session.id
  const oldPath = session.path
  const askedAt = recovery.now()
  const made = await session.thread.makeFile()
  // Whoever chooses a file for it has agreed already.
  const file: KnownFile = chosenPath === undefined ? session.file : {}
  for (;;) {
    const path = chosenPath ?? session.path!
    try {
      const isReplaced = await replaceFile(path, file, {
        makeBytes: async () => made.bytes,
        readBack: () => readBack(session, made, oldPath),
        whenChanged: () => askToOverwrite(shell.runtime.dialogs, page),
        async beforeReplace(mtimeMs) {
          await recovery.dateLikeFile(path, mtimeMs, { by, askedAt })
          if (chosenPath === undefined && session.path !== path) throw new FileRenamed()
        },
        keepSafe: () => recovery.keepSafe(path, async () => made.bytes, by, askedAt),
      })
      if (!isReplaced) return false
      session.file = file
      if (chosenPath !== undefined) session.path = path
      break
    } catch (error) {
      if (!(error instanceof FileRenamed)) throw error
    }
  }
  session.saved(made.state)
  for (const name of new Set([oldPath, session.path])) {
    if (name !== undefined) await recovery.clearRecoveryCopy(name, { by, askedAt })
  }
  for (const shown of session.pages) shell.documents.saved(shown, session.path!)
  return true
}

/** Blank decks from the home screen have a file before they have a name. */
async function nameAfterFirstWords(context: SlidesContext, session: DeckSession): Promise<void> {
  if (!context.untitled.has(session.path!)) return
  if (await nameNewDocument(context, session, session.pages, await session.thread.call('firstWords'))) session.announce()
}
