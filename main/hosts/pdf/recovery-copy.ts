// The page's changes for the case of a crash. They belong to the document as the page read it, which may be on disk no more: a save, or
// somebody else, has changed the file. So that document is kept beside them, written once, however often the changes are.

import { forReading, type ReadonlyBytes } from '../../../common'
import { askToRestore, sha256Hex, type DiskState } from '../shared'
import type { PdfContext, PdfView } from './context'

interface UnsavedWork {
  /** In the page's own words. */
  changes: string
  /** Changes to an earlier document mean nothing without it beside them. */
  isOfEarlier: boolean
  /** The document to which they belong, in base64. */
  document?: string
}

export interface RestoredWork {
  changes: string
  /** The document to which they belong, where that is not the file. */
  bytes?: Uint8Array
}

/** False when it has to be tried again. */
export async function keepUnsaved({ bytes, hasSaved, file, password }: PdfView, changes: string): Promise<boolean> {
  // No save could write them into the file, and here they would be readable to whoever does not know the password.
  if (password !== undefined) return true
  const work: UnsavedWork = { changes, isOfEarlier: hasSaved }
  return file.keep(async () => Buffer.from(JSON.stringify(work)), bytes && { bytes, isInFile: !hasSaved })
}

/** A copy of the whole document, for as long as its file is written in place. */
export function finishedWork(bytes: ReadonlyBytes): Uint8Array {
  const work: UnsavedWork = { changes: '{}', isOfEarlier: false, document: Buffer.from(forReading(bytes)).toString('base64') }
  return Buffer.from(JSON.stringify(work))
}

/** What a crash has left, when the user wants it back. `state`: of the file, which may have been deleted. */
export function offerUnsaved({ shell }: PdfContext, view: PdfView, state: DiskState | undefined): Promise<RestoredWork | undefined> {
  const { page, path, file } = view
  return file.recover<RestoredWork>(state, {
    async read(copy, document) {
      const { changes, isOfEarlier, document: finished } = JSON.parse(new TextDecoder().decode(copy)) as UnsavedWork
      if (finished !== undefined) return { changes, bytes: new Uint8Array(Buffer.from(finished, 'base64')) }
      if (document && (await sha256Hex(document)) !== state?.hash) return { changes, bytes: document }
      return state && (document || !isOfEarlier) ? { changes } : undefined
    },
    ask: isFileNewer => askToRestore(shell.runtime.dialogs, page.window, { document: path, isFileNewer }),
  })
}
