// Offers what an earlier session, or a crashed page, has left unsaved of a document.

import type { DiskState } from '../saving'
import type { RestoreAnswer } from './ask-to-restore'
import { isOfOneMoment, type RecoveryCopies } from './recovery-copies'

export interface Offer<Work> {
  /** The name of the copy. */
  document: string
  /** Who gets it. */
  owner: number
  /** The document's file as it lies there now; nothing for a document without one, or whose file is damaged. */
  file?: DiskState | undefined
  /** Which opens the file. */
  password?: string | null | undefined
  /** Fails, or answers nothing, for a copy that cannot be read any more; it stays on disk. */
  read: (copy: Uint8Array, base: Uint8Array | undefined) => Promise<Work | undefined>
  ask: (isFileNewer: boolean, savedAtMs: number, work: Work) => Promise<RestoreAnswer> | RestoreAnswer
}

export interface RestoredWork<Work> {
  work: Work
  /** The version from which it was made, where others have written the file since: theirs must not be replaced unasked. */
  madeFrom?: DiskState
}

/** The unsaved work, if the user wants it back. Only "discard" destroys it. */
export async function offerCopy<Work>(
  copies: RecoveryCopies,
  { document, owner, file, password, read, ask }: Offer<Work>,
): Promise<RestoredWork<Work> | undefined> {
  const isAgreed = await copies.takeAnswer(document)
  const copy = await copies.read(document, password)
  if (!copy) return undefined
  copies.handTo(owner, document)
  // The program ended between the replacement of the file and the removal of the copy.
  if (file && isOfOneMoment(copy, file)) {
    await copies.clearRecoveryCopy(document)
    return undefined
  }
  // One that came to harm on its disk keeps nobody from opening the file.
  const work = await read(copy.bytes, copy.base).catch(error => console.warn('[recovery] a recovery copy cannot be read:', error))
  const { versions } = copy
  const isMadeFrom = versions.some(({ hash }) => hash === file?.hash)
  const isOfOthers = file !== undefined && versions.length > 0 && !isMadeFrom
  // Clocks differ, and programs touch files.
  const isFileNewer = file !== undefined && file.mtimeMs > copy.mtimeMs && !isMadeFrom
  const answer = work && (isAgreed && !isFileNewer ? 'restore' : await ask(isFileNewer || isOfOthers, copy.mtimeMs, work))
  if (answer === 'restore') return { work: work!, ...(isOfOthers && { madeFrom: versions.at(-1) }) }
  if (answer === 'discard') await copies.clearRecoveryCopy(document)
  else copies.putOff(document)
  return undefined
}
