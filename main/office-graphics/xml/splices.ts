// Changes of a text, all measured in that same text and made together. Every character outside them stays as it was.

import { CodedError } from '../../../common'

export class SpliceError extends CodedError<'overlap'> {}

export interface Splice {
  from: number
  to: number
  insert: string
}

/** In any order; of two insertions at one place the earlier in the list comes first. */
export function applySplices(text: string, splices: readonly Splice[]): string {
  const pieces: string[] = []
  let at = 0
  for (const { from, to, insert } of splices.toSorted((a, b) => a.from - b.from || a.to - b.to)) {
    if (from < at || to < from) throw new SpliceError('overlap', `a splice at ${from} begins before ${at}`)
    pieces.push(text.slice(at, from), insert)
    at = to
  }
  pieces.push(text.slice(at))
  return pieces.join('')
}
