// How an op is refused: in words that help whoever sent it, often a language model, to send a better one.

import type { EditOp } from './edit-op'

/** The message goes to the sender as it is. */
export class GuidedError extends Error {}

/** Refuses an op that lacks something. */
export function needs(op: EditOp, isThere: unknown, what: string): asserts isThere {
  insist(op, isThere, `needs ${what}`)
}

/** Refuses an op for what its fields say, or for a deck that does not allow it. */
export function ensure(op: EditOp, isTrue: unknown, message: string): asserts isTrue {
  if (!isTrue) throw new GuidedError(`op "${op.op}": ${message}`)
}

/** The same, where the words go on after the op's name. */
export function insist(op: EditOp, isTrue: unknown, words: string): asserts isTrue {
  if (!isTrue) throw new GuidedError(`op "${op.op}" ${words}`)
}
