// What stands before an item: bullets, numbers and letters, such as "3.", "2.1", "(a)" and "iv)".

import { isEastAsianScript, romanValue, scriptOf } from '../layout/measures'
import { beginsWithAbbreviation, endsWithAbbreviation } from './abbreviations'

export type NumberFormat = 'decimal' | 'lowerLetter' | 'upperLetter' | 'lowerRoman' | 'upperRoman'

export interface Label {
  format: NumberFormat
  /** All numbers: 2 and 1 of "2.1". */
  values: number[]
  before: string
  after: string
  /** With the white space that follows. */
  text: string
  /** What the labels of one level share. */
  style: string
}

/** Each has a blank behind it. */
const LABELS = [
  // Bullets and other signs.
  /[^\p{L}\p{N}\s"'“„«(]/u,
  /(?:\d{1,4}\p{L}?|\p{L}|[ivxIVX]{1,6})(?:\.\d{1,3})*[.)]/u,
  // "(p. 5" is a reference.
  /\((?:\d{1,4}\p{L}?|\p{L}|[ivxIVX]{1,6})(?:\.\d{1,3})*\.?\)/u,
  // With a point it would be an abbreviation.
  /\(?\p{L}{2}\)/u,
  /\d{1,3}(?:\.\d{1,3})+/u,
  /\[(?:\d{1,3}|\p{L})\]/u,
  /§\s?\d{1,3}\p{L}?/u,
  /\d{1,3}\.?[ºª]/u,
]
const ITEM_START = new RegExp(`^(?:${LABELS.map(({ source }) => source).join('|')})\\s`, 'u')
/** A label that fills the room before its text, as in "10.Name". */
const FULL = /^\d{1,3}[.)]\p{Lu}/u
const MAX_LABEL_LENGTH = 8
const INITIAL = /^\p{L}\.\s/u
const PUNCTUATED = /\p{P}\s*$/u

/** Those that are counted. No numbering writes "010". */
const COUNTED = /^([([]?)(?:([1-9]\d{0,2}(?:\.[1-9]\d{0,2}){0,4})|(\p{L}{1,6}))([.)\]]?)\s*/u
/** Up to 39. */
const ROMAN = /^x{0,3}(?:ix|iv|v?i{0,3})$/i
/** After "z" follows "aa". */
const SAME_LETTERS = /^([a-z])\1?$/i
const LETTERS = 26

/** Whether the text begins with a label, and goes on. */
export function beginsItem(text: string): boolean {
  return (ITEM_START.test(text) || FULL.test(text)) && !beginsWithAbbreviation(text)
}

/**
 * The same for a line below others. The letter of a name, or of an abbreviation that began on the line before, is a label only if it counts
 * on from that of the `first` line.
 */
export function beginsItemBelow(text: string, { first, before }: { first: string; before: string }): boolean {
  const mayBeInitial = INITIAL.test(text) && (!PUNCTUATED.test(before) || endsWithAbbreviation(before))
  return beginsItem(text) && (!mayBeInitial || countsOn(readLabels(first), readLabels(text)))
}

/** Whether a text that stands apart is the label of an item and nothing else. */
export function isItemLabel(text: string): boolean {
  return text.length <= MAX_LABEL_LENGTH && beginsItem(`${text} `)
}

/** An "i" is the first Roman number as well as the ninth letter. */
export function readLabels(line: string): Label[] {
  const found = COUNTED.exec(line)
  if (!found || beginsWithAbbreviation(line)) return []
  const [text, before = '', digits, letters, after = ''] = found
  // "1.5 m" begins with a label, "1.5m", "(1 m)" and "(p. 1)" with none.
  if (before === '' ? after === '' && !/\s$/.test(text) : !/[)\]]/.test(after)) return []
  if (!standsApart(line, text) && !FULL.test(line)) return []
  const label = (format: NumberFormat, values: number[]): Label => {
    const shown = { format, values, before, after }
    return { ...shown, text, style: labelStyleOf(shown) }
  }
  if (digits !== undefined) return [label('decimal', digits.split('.').map(Number))]
  if (letters === undefined || after === '') return []
  const isLower = letters === letters.toLowerCase()
  if (!isLower && letters !== letters.toUpperCase()) return []
  return [
    ...(ROMAN.test(letters) ? [label(isLower ? 'lowerRoman' : 'upperRoman', [romanValue(letters)])] : []),
    ...(SAME_LETTERS.test(letters) ? [label(isLower ? 'lowerLetter' : 'upperLetter', [letterValue(letters)])] : []),
  ]
}

/** Whether one may come right after the other: "2.2" after "2.1", and "b)" after "a)". */
export function countsOn(before: readonly Label[], next: readonly Label[]): boolean {
  return next.some(({ style, values }) =>
    before.some(
      other =>
        other.style === style && values.every((value, index) => value === other.values[index]! + (index === values.length - 1 ? 1 : 0)),
    ),
  )
}

/** Before an ideograph no label needs a space. */
export function standsApart(line: string, label: string): boolean {
  const next = line.codePointAt(label.length)
  return /\s$/.test(label) || (next !== undefined && isEastAsianScript(scriptOf(next)))
}

export function labelStyleOf({ format, values, before, after }: Omit<Label, 'text' | 'style'>): string {
  return [format, values.length, before, after].join()
}

function letterValue(letters: string): number {
  return (letters.length - 1) * LETTERS + letters.toLowerCase().charCodeAt(0) - 'a'.charCodeAt(0) + 1
}
