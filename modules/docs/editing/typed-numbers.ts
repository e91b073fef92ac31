// Numbers and bullets that were typed by hand. Once their paragraphs are a list, they would stand there twice.

import type { Node } from 'prosemirror-model'

export interface TypedNumber {
  kind: 'number' | 'letter' | 'bullet'
  /** "2.1" has two. */
  parts: readonly number[]
  /** With the blanks behind it. */
  length: number
  /** "(%)" of "(a)". */
  look: string
}

const TYPED = /^\s*(?:(\d{1,3}(?:\.\d{1,3})+)\.?|(\d{1,3})[.)]|\((\d{1,3})\)|\(?([a-z])\)|[•▪◦·*–-])\s+/u
/** What can stand there before the words. */
const MOST_LETTERS = 30

export function typedNumber(paragraph: Node): TypedNumber | undefined {
  const text = paragraph.textBetween(0, Math.min(MOST_LETTERS, paragraph.content.size), '', ({ type }) =>
    type.name === 'tab' ? '\t' : '\ufffc',
  )
  const [whole = '', number, plain, closed, letter] = TYPED.exec(text) ?? []
  const { length } = whole
  // Nothing but a number is what the line says.
  if (length === 0 || length === text.length) return undefined
  if (letter) return { kind: 'letter', parts: [letter.charCodeAt(0) - 96], length, look: whole.trim().replace(letter, '%') }
  const digits = number ?? plain ?? closed
  const parts = digits?.split('.').map(Number) ?? []
  return { kind: parts.length > 0 ? 'number' : 'bullet', parts, length, look: '' }
}

/** Points such as "(a)" that count on below clauses. One that does not, such as "(i)" below "(b)", is no such point. */
export function countedPoints<Typed extends { number: TypedNumber }>(typed: readonly Typed[]): Typed[] {
  let next = 1
  return typed.filter(({ number: { kind, parts } }) => {
    if (kind === 'number') next = 1
    const isNext = kind === 'letter' && parts[0] === next
    if (isNext) next++
    return isNext
  })
}
