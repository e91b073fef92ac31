// Offers what an earlier session, or a crashed page, has left unsaved of a document.

import type { RestoreAnswer } from './ask-to-restore'
import { SAME_TIME_MS, type RecoveryCopies } from './recovery-copies'

export interface Offer<Work> {
  /** The name of the copy. */
  document: string
  /** Who gets it. */
  owner: number
  /** Of the document's file; nothing for a document without one, or whose file is damaged. */
  fileTimeMs?: number
  /** Nothing for a copy that cannot be read any more; it stays on disk. */
  read: (copy: Uint8Array) => Promise<Work | undefined>
  ask: (isFileNewer: boolean, savedAtMs: number) => Promise<RestoreAnswer>
}

/** The unsaved work, if the user wants it back. Only "discard" destroys it. */
export async function offerCopy<Work>(
  copies: RecoveryCopies,
  { document, owner, fileTimeMs, read, ask }: Offer<Work>,
): Promise<Work | undefined> {
  const isAgreed = await copies.takeAnswer(document)
  const copy = await copies.read(document)
  if (!copy) return undefined
  copies.handTo(owner, document)
  const ageMs = fileTimeMs === undefined ? undefined : fileTimeMs - copy.mtimeMs
  // The program ended between the replacement of the file and the removal of the copy.
  if (ageMs !== undefined && Math.abs(ageMs) < SAME_TIME_MS) {
    await copies.clearRecoveryCopy(document)
    return undefined
  }
  const work = await read(copy.bytes)
  const isFileNewer = ageMs !== undefined && ageMs > 0
  const answer = work && (isAgreed && !isFileNewer ? 'restore' : await ask(isFileNewer, copy.mtimeMs))
  if (answer === 'restore') return work
  if (answer === 'discard') await copies.clearRecoveryCopy(document)
  else copies.putOff(document)
  return undefined
}
