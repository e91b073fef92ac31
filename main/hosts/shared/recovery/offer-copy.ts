// Offers what an earlier session, or a crashed page, has left unsaved of a document.

import type { RestoreAnswer } from './ask-to-restore'
import { SAME_TIME_MS, type RecoveryCopies } from './recovery-copies'

/** By the places of the copies: what this run has offered, and whether the user has said already that he wants it back. */
const offered = new Map<string, { isAgreed: boolean }>()

/** By the same places: the answer to a question about several documents. Whoever opens one of them meanwhile waits for it. */
const askedTogether = new Map<string, Promise<void>>()

export function isOffered(copy: string): boolean {
  return offered.has(copy)
}

/** The user is asked about all these at once. Answers a function to be called with his answer: documents that he restores ask no more. */
export function askTogether(copies: readonly string[]): (isAgreed: boolean) => void {
  let answered!: () => void
  const answer = new Promise<void>(resolve => (answered = resolve))
  for (const copy of copies) askedTogether.set(copy, answer)
  return isAgreed => {
    for (const copy of copies) {
      askedTogether.delete(copy)
      if (isAgreed) offered.set(copy, { isAgreed })
    }
    answered()
  }
}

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
  const place = copies.recoveryPathFor(document)
  await askedTogether.get(place)
  const copy = await copies.read(document)
  if (!copy) return undefined
  copies.handTo(owner, document)
  const isAgreed = offered.get(place)?.isAgreed === true
  offered.set(place, { isAgreed: false })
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
