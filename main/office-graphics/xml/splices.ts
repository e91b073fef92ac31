// Changes of a text, all measured in that text. Every character outside of them stays as it was.

import { CodedError } from '../../../common'

export interface Splice {
  from: number
  to: number
  insert: string
}

export class SpliceError extends CodedError<'overlap' | 'unknown-child'> {}

/** Texts are joined in pieces of this many, so that millions of changes do not all wait as separate texts. */
const PIECES_A_CHUNK = 4096

/** Takes changes from the front to the back of a text and writes the new one as it goes. */
export class TextSplicer {
  readonly #text: string
  readonly #chunks: string[] = []
  readonly #to: number
  #pieces: string[] = []
  #at: number

  /** The new text is that of the range alone. */
  constructor(text: string, from = 0, to = text.length) {
    this.#text = text
    this.#at = from
    this.#to = to
  }

  replace(from: number, to: number, insert: string): void {
    if (from < this.#at || to < from) throw new SpliceError('overlap', `a change at ${from} after one that ends at ${this.#at}`)
    if (from === to && insert === '') return
    if (from > this.#at) this.#pieces.push(this.#text.slice(this.#at, from))
    if (insert !== '') this.#pieces.push(insert)
    this.#at = to
    if (this.#pieces.length >= PIECES_A_CHUNK) this.#closeChunk()
  }

  finish(): string {
    this.#pieces.push(this.#text.slice(this.#at, this.#to))
    this.#closeChunk()
    return this.#chunks.length === 1 ? this.#chunks[0]! : this.#chunks.join('')
  }

  #closeChunk(): void {
    this.#chunks.push(this.#pieces.join(''))
    this.#pieces = []
  }
}

/** The text without these places. */
export function cutOut(text: string, places: readonly Pick<Splice, 'from' | 'to'>[]): string {
  return applySplices(
    text,
    places.map(({ from, to }) => ({ from, to, insert: '' })),
  )
}

/** Applies changes given in any order. Insertions at one place keep theirs, and stand before what is replaced there. */
export function applySplices(text: string, splices: readonly Splice[]): string {
  const splicer = new TextSplicer(text)
  for (const { from, to, insert } of splices.toSorted((a, b) => a.from - b.from || a.to - b.to)) splicer.replace(from, to, insert)
  return splicer.finish()
}
