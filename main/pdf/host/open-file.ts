// From the tab's file to the page, with the changes that a crash has left.

import { readPlainFile } from '../../files'
import { askToRestore, offerCopy, readFileStatus, stateOf } from '../../hosts/shared'
import type { PdfFile } from './channels'
import type { PdfContext, PdfView } from './context'

export async function openFile({ shell, recovery }: PdfContext, view: PdfView): Promise<PdfFile> {
  const { page, path } = view
  // The page has loaded, maybe anew after a crash.
  view.isUnsaved = false
  const status = await readFileStatus(path)
  const bytes = await readPlainFile(path)
  view.bytes = bytes
  view.file = status ? { diskState: await stateOf(path, status, bytes) } : {}
  const unsaved = await offerCopy(recovery, {
    document: path,
    owner: page.id,
    fileTimeMs: status?.mtimeMs,
    read: async copy => new TextDecoder().decode(copy),
    ask: isFileNewer => askToRestore(shell.runtime.dialogs, page.window, { path, isFileNewer }),
  })
  shell.documentOpened(page, path)
  return { path, bytes, ...(unsaved !== undefined && { unsaved }) }
}
