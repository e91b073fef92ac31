// What a page has not saved yet is kept in the program's own folder, until it is saved or given up.

import type { Ok } from './channels'
import { writableFile, type DocsView } from './docs-view'
import { isSoundDocx } from './sound-docx'

/** Without a path: of the document that has no file yet. */
export async function writeRecoveryCopy(view: DocsView, path: string | null, bytes: Uint8Array): Promise<Ok> {
  const file = writableFile(view, path)
  return { ok: file !== undefined && isSoundDocx(bytes) && (await file.keep(async () => bytes)) }
}

export async function forgetUnsavedWork({ files }: DocsView): Promise<void> {
  for (const file of files) await file.giveUp()
}
