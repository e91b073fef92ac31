// Numbers and bullets that were typed by hand. Once their paragraphs are a list, they would stand there twice.

import type { Node } from 'prosemirror-model'

export interface TypedNumber {
  kind: 'number' | 'letter' | 'bullet'
  /** "2.1" has two. */
  parts: readonly number[]
  /** With the blanks behind it. */
  length: number
}

const TYPED = /^\s*(?:(\d{1,3}(?:\.\d{1,3})+)\.?|(\d{1,3})[.)]|\((\d{1,3})\)|\(?([a-z])\)|[•▪◦·*–-])\s+/u
/** What can stand there before the words. */
const MOST_LETTERS = 30

export function typedNumber(paragraph: Node): TypedNumber | undefined {
  const text = paragraph.textBetween(0, Math.min(MOST_LETTERS, paragraph.content.size), '', ({ type }) =>
    type.name === 'tab' ? '\t' : '\ufffc',
  )
  const [{ length } = '', number, plain, closed, letter] = TYPED.exec(text) ?? []
  // Nothing but a number is what the line says.
  if (length === 0 || length === text.length) return undefined
  if (letter) return { kind: 'letter', parts: [letter.charCodeAt(0) - 96], length }
  const digits = number ?? plain ?? closed
  return digits === undefined ? { kind: 'bullet', parts: [], length } : { kind: 'number', parts: digits.split('.').map(Number), length }
}
