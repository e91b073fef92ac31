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
export async function keepUnsaved({ earlier }: PdfContext, view: PdfView, changes: string): Promise<boolean> {
  const { page, path, bytes, hasSaved, file } = view
  if (!view.isEarlierKept) {
    const source = async () => ({ path, diskState: file.state })
    const kept = earlier.write(path, async () => (view.isUnsaved ? bytes : undefined), page.id, earlier.now(), source)
    view.isEarlierKept = await kept.catch((error: unknown) => {
      if (hasSaved) throw error
      // A disk that has no room for the document may have some for the changes, and the file has it as well.
      console.warn('[pdf] a document is not kept beside its changes:', error)
      return true
    })
  }
  const work: UnsavedWork = { changes, isOfEarlier: hasSaved }
  return file.keep(async () => (view.isUnsaved ? Buffer.from(JSON.stringify(work)) : undefined))
}

/** A copy of the whole document, for as long as its file is written in place. */
export function finishedWork(bytes: ReadonlyBytes): Uint8Array {
  const work: UnsavedWork = { changes: '{}', isOfEarlier: false, document: Buffer.from(forReading(bytes)).toString('base64') }
  return Buffer.from(JSON.stringify(work))
}

/** What a crash has left, when the user wants it back. `state`: of the file, which may have been deleted. */
export async function offerUnsaved(context: PdfContext, view: PdfView, state: DiskState | undefined): Promise<RestoredWork | undefined> {
  const { shell, earlier } = context
  const { page, path, file } = view
  if (state) await earlier.followMoved(path, state)
  if (earlier.ownerOf(path) === undefined) earlier.handTo(page.id, path)
  const restored = await file.recover<RestoredWork>(state, {
    async read(copy) {
      const { changes, isOfEarlier, document: finished } = JSON.parse(new TextDecoder().decode(copy)) as UnsavedWork
      if (finished !== undefined) return { changes, bytes: new Uint8Array(Buffer.from(finished, 'base64')) }
      const document = await earlier.read(path)
      if (document && (await sha256Hex(document.bytes)) !== state?.hash) return { changes, bytes: document.bytes }
      return state && (document || !isOfEarlier) ? { changes } : undefined
    },
    async ask(isFileNewer) {
      const answer = await askToRestore(shell.runtime.dialogs, page.window, { document: path, isFileNewer })
      if (answer === 'later') earlier.putOff(path)
      return answer
    },
  })
  await dropEarlier(context, view)
  return restored
}

/** Without the changes of a page the document beside them is of no use. What was put off has its own. */
export async function dropEarlier({ files, earlier }: PdfContext, view: PdfView): Promise<void> {
  const { page, path } = view
  const owner = files.recovery.ownerOf(path)
  if (owner !== undefined && files.isOwnerThere(owner)) return
  view.isEarlierKept = false
  await earlier.clearRecoveryCopy(path, { by: page.id, askedAt: earlier.now() })
}

/** The user gives the changes up, or they are in the file. */
export async function forgetUnsaved({ earlier }: PdfContext, view: PdfView): Promise<void> {
  const { page, path, bytes, file } = view
  // Until the page has its document, what is kept is of an earlier session.
  if (!bytes) return
  view.isEarlierKept = false
  await file.giveUp()
  await earlier.clearRecoveryCopy(path, { by: page.id, askedAt: earlier.now() })
}
