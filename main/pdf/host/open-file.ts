// From the tab's file to the page, with the changes that a crash has left.

import { ToldError } from '../../../common'
import { readPlainFile, removeInterruptedWrites } from '../../files'
import { readFileStatus, stateOf } from '../../hosts/shared'
import { tm } from '../../shell'
import { findStaticFormFills } from '../saved-fills'
import type { PdfFile } from './channels'
import type { PdfContext, PdfView } from './context'
import { offerUnsaved } from './recovery-copy'

export async function openFile(context: PdfContext, view: PdfView): Promise<PdfFile> {
  const { shell, untitled } = context
  const { page, path } = view
  // The page has loaded, maybe anew after a crash.
  view.isUnsaved = false
  const status = await readFileStatus(path)
  if (!status) throw new ToldError(tm('errMissing'))
  void removeInterruptedWrites(path)
  const onDisk = await readPlainFile(path)
  view.file = { diskState: await stateOf(path, status, onDisk) }
  const unsaved = await offerUnsaved(context, view, status.mtimeMs)
  const bytes = unsaved?.bytes ?? onDisk
  view.bytes = bytes
  view.content.close()
  view.hasSaved = bytes !== onDisk
  view.isEarlierKept = false
  shell.documents.shown(page, path)
  return { path, bytes, formFills: findStaticFormFills(bytes), isNew: untitled.has(path), ...(unsaved && { unsaved: unsaved.changes }) }
}
