// From the file to the text that the page shows.

import { basename } from 'node:path'
import { ToldError, errorCode } from '../../../common'
import { readPlainFile, removeInterruptedWrites } from '../../files'
import { readFailureText, readFileStatus, stateOf } from '../shared'
import type { FileChange, MarkdownDocument } from './channels'
import type { MarkdownContext, MarkdownView } from './context'
import { readText } from './letters'

/** Nothing for a new document. */
export async function openMarkdown({ unsaved }: MarkdownContext, view: MarkdownView): Promise<MarkdownDocument | null> {
  const { path } = view
  // The page has loaded, maybe anew after a crash.
  view.isDirty = false
  const kept = await unsaved.find(view.keptAs)
  const withoutFile = kept ? { text: '', unsavedText: kept.text } : null
  if (path === undefined) return withoutFile
  const status = await readFileStatus(path)
  const bytes = await readPlainFile(path).catch((error: unknown) => {
    if (errorCode(error) === 'ENOENT') return undefined
    throw new ToldError(readFailureText(error, basename(path)), { cause: error })
  })
  if (!bytes || !status) {
    view.path = undefined
    return withoutFile
  }
  void removeInterruptedWrites(path)
  const { text, letters } = readText(bytes)
  view.letters = letters
  const isUnsaved = kept !== undefined && kept.text !== text
  // What others have changed since is not replaced unasked.
  view.diskState = (isUnsaved && kept.diskState) || (await stateOf(path, status, bytes))
  return { path, text, ...(isUnsaved && { unsavedText: kept.text }) }
}

/** Nothing for a document that has no file yet, or whose file cannot be read just now. */
export async function readChanges(view: MarkdownView): Promise<FileChange | null> {
  const { path, diskState } = view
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
