// Writes a deck to the user's file. Edits go on meanwhile, and stay unsaved.

import { basename, parse } from 'node:path'
import { askToOverwrite, tFiles } from '../../shared'
import { tm, writeFailureText } from '../../../shell'
import type { SaveResult } from '../channels'
import { findSession, sessionOf, type SlidesContext, type SlidesView } from '../context'
import type { DeckSession } from '../sessions/deck-session'
import { tSlides } from '../../../slides/texts'
import { savingOf } from './deck-file'
import { makeFile } from './new-file'

export async function saveDeck(context: SlidesContext, view: SlidesView): Promise<SaveResult> {
  const session = sessionOf(view)
  return answerSave(session, async () => {
    const isSaved = await (session.path === undefined ? makeFile(context, session) : write(context, session, view))
    if (isSaved) await nameAfterFirstWords(context, session)
    return isSaved
  })
}

export async function saveDeckAs(context: SlidesContext, view: SlidesView): Promise<SaveResult> {
  const session = sessionOf(view)
  const path = await askForPlace(context, session)
  if (path === undefined) return { ok: false }
  // Two decks in one file would go on to replace each other.
  const isTaken = (findSession(context, path) ?? session) !== session
  if (isTaken) return { ok: false, error: tSlides('errOpenElsewhere', { name: basename(path) }) }
  return answerSave(session, () => write(context, session, view, path))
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
  // The deck's macros would not open under another extension.
  const extension = /\.pptm$/i.test(path ?? '') ? 'pptm' : 'pptx'
  const filters = [{ name: tm('filterPpt'), extensions: [extension] }]
  return shell.fileDialogs.save({ title: tFiles('dlgSaveAs'), startPath: `${base}.${extension}`, filters }, page!)
}

/** False when the user leaves the file to another program that has changed it. */
function write({ shell }: SlidesContext, session: DeckSession, { page }: SlidesView, chosenPath?: string): Promise<boolean> {
  const whenChanged = (): Promise<boolean> => askToOverwrite(shell.runtime.dialogs, page)
  return session.file.save({ ...savingOf(session), chosenPath, whenChanged })
}

/** Blank decks from the home screen have a file before they have a name. */
async function nameAfterFirstWords({ files }: SlidesContext, session: DeckSession): Promise<void> {
  if (!files.untitled.has(session.path!)) return
  if (await session.file.nameAfter(await session.thread.call('firstWords'))) session.announce()
}
