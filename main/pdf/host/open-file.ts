// From the tab's file to the page, with the changes that a crash has left.

import { readPlainFile } from '../../files'
import { askToRestore, offerCopy, readFileStatus, stateOf } from '../../hosts/shared'
import type { PdfFile } from './channels'
import type { PdfContext, PdfView } from './context'
import { readRecoveryCopy } from './recovery-copy'

export async function openFile({ shell, recovery, untitled }: PdfContext, view: PdfView): Promise<PdfFile> {
  const { page, path } = view
  // The page has loaded, maybe anew after a crash.
  view.isUnsaved = false
  const status = await readFileStatus(path)
  const onDisk = await readPlainFile(path)
  view.file = status ? { diskState: await stateOf(path, status, onDisk) } : {}
  const unsaved = await offerCopy(recovery, {
    document: path,
    owner: page.id,
    fileTimeMs: status?.mtimeMs,
    read: async copy => readRecoveryCopy(copy),
    ask: isFileNewer => askToRestore(shell.runtime.dialogs, page.window, { path, isFileNewer }),
  })
  const bytes = unsaved?.bytes ?? onDisk
  view.bytes = bytes
  view.hasSaved = bytes !== onDisk
  shell.documentOpened(page, path)
  return { path, bytes, isNew: untitled.has(path), ...(unsaved && { unsaved: unsaved.changes }) }
}
