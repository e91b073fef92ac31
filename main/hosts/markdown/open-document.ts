// From the file to the text that the page shows.

import { basename } from 'node:path'
import { ToldError, errorCode } from '../../../common'
import { readPlainFile } from '../../files'
import { askToRestore, readFailureText, readFileStatus, stateOf } from '../shared'
import type { FileChange, MarkdownDocument } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { readText } from './letters'
import { readUnsavedText } from './unsaved-texts'

/** Nothing for a new document. */
export async function openMarkdown({ shell }: MarkdownContext, view: MarkdownView): Promise<MarkdownDocument | null> {
  const { file } = view
  if (file.path === undefined) return openDraft(view)
  const { path } = file
  const found = await file.read().catch((error: unknown) => {
    if (errorCode(error) === 'ENOENT') return undefined
    throw new ToldError(readFailureText(error, basename(path)), { cause: error })
  })
  if (!found) {
    await file.lose()
    return openDraft(view)
  }
  const { text, letters } = readText(found.bytes)
  view.letters = letters
  const unsavedText = await file.recover(found.state, {
    read: async copy => readUnsavedText(copy),
    ask(isFileNewer, _, unsaved) {
      if (unsaved === text) return 'discard'
      // The page shows what it is, and one step takes it back.
      if (!isFileNewer) return 'restore'
      return askToRestore(shell.runtime.dialogs, view.page.window, { document: path, isFileNewer })
    },
  })
  return { path, text, ...(unsavedText !== undefined && { unsavedText }) }
}

async function openDraft({ file }: MarkdownView): Promise<MarkdownDocument | null> {
  const copy = await file.readDraft()
  const unsavedText = copy && readUnsavedText(copy)
  return unsavedText === undefined ? null : { text: '', unsavedText }
}

/** Nothing for a document that has no file yet, or whose file cannot be read just now. */
export async function readChanges(view: MarkdownView): Promise<FileChange | null> {
  const { path } = view
  const diskState = view.file.state
  if (path === undefined || !diskState) return null
  const status = await readFileStatus(path)
  if (!status) return { isGone: true }
  if (status.mtimeMs === diskState.mtimeMs && status.size === diskState.size) return null
  const bytes = await readPlainFile(path).catch(() => undefined)
  if (!bytes) return null
  const state = await stateOf(path, status, bytes)
  if (state.hash === diskState.hash) return null
  view.offeredState = state
  const { text, letters } = readText(bytes)
  view.letters = letters
  return { text }
}
