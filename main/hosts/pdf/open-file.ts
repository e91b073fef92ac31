// From the tab's file to the page, with the changes that a crash has left.

import { ToldError } from '../../../common'
import { tm } from '../../shell'
import { findStaticFormFills } from '../../pdf/saved-fills'
import type { PdfFile } from './channels'
import type { PdfContext, PdfView } from './context'
import { offerUnsaved } from './recovery-copy'

/**
 * Reads the tab's file and prefers the bytes of a recovery copy, if `offerUnsaved` returns one. It
 * fails only when neither has bytes, so a copy can still be opened after its file is gone.
 */
export async function openFile(context: PdfContext, view: PdfView): Promise<PdfFile> {
  const { shell, files } = context
  const { page, path } = view
  const found = await view.file.read()
  const unsaved = await offerUnsaved(context, view, found?.state)
  const bytes = unsaved?.bytes ?? found?.bytes
  if (!bytes) throw new ToldError(tm('errMissing'))
  view.bytes = bytes
  view.password = undefined
  view.content.close()
  // True when the bytes come from the recovery copy and so are not those just read.
  view.hasSaved = bytes !== found?.bytes
  shell.documents.shown(page, path)
  return {
    path,
    bytes,
    formFills: findStaticFormFills(bytes),
    isNew: files.untitled.has(path),
    ...(unsaved && { unsaved: unsaved.changes }),
  }
}
