// The same words read by the page's viewer and by PDFium differ in blanks, ligatures and other forms of letters. What is left after
// folding is compared, and remembers where in the text it came from.

import { compatibleForm } from './radicals'

export const BLANK = /^\s*$/
/** Those that bind words and the narrow ones. Fonts have one sign for them and the usual blank, of which PDFium knows a single name. */
const SPECIAL_BLANKS = /[\u00a0\u2000-\u200a\u202f\u205f]/g
/** Letters that are written without blanks between words, and their signs. */
export const UNSPACED = String.raw`\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\u3000-\u303f\uff00-\uffef`

export interface FoldedText {
  /** One character each. */
  units: readonly string[]
  /** Where in the text each unit's character begins, and last the text's length. A ligature gives several units of one place. */
  idx: readonly number[]
  /** Where it ends. */
  end: readonly number[]
}

/** PDFium has marks of its own for hyphens at the ends of lines. */
export function withHyphens(text: string): string {
  return text.replaceAll(/[\u0002\ufffe]/g, '-')
}

export function withPlainBlanks(text: string): string {
  return text.replaceAll(SPECIAL_BLANKS, ' ')
}

/** Two texts with the same key are the same to their readers. */
export function norm(text: string): string {
  return compatibleForm(withHyphens(text)).replaceAll(/\s+/g, '')
}

/** With `keepSpaces`, blanks between letters are one unit " ". */
export function foldMap(text: string, keepSpaces = false): FoldedText {
  const units: string[] = []
  const idx: number[] = []
  const end: number[] = []
  let at = 0
  let isInBlanks = false
  for (const character of text) {
    const next = at + character.length
    const isBlank = BLANK.test(character)
    const folded = isBlank ? (keepSpaces && !isInBlanks ? ' ' : '') : norm(character)
    for (const unit of folded) {
      units.push(unit)
      idx.push(at)
      end.push(next)
    }
    isInBlanks = isBlank
    at = next
  }
  return { units, idx: [...idx, text.length], end }
}

/** Whether the unit comes of the same character as the one before it. */
export function isSplit({ units, idx, end }: FoldedText, at: number): boolean {
  return at > 0 && at < units.length && idx[at]! < end[at - 1]!
}

/** Where `wanted` stands in `units` for the first time from `from` on; -1 for nowhere and for nothing. */
export function indexOfUnits(units: readonly string[], wanted: readonly string[], from = 0): number {
  if (wanted.length === 0) return -1
  for (let at = from; at + wanted.length <= units.length; at++) if (wanted.every((unit, index) => unit === units[at + index])) return at
  return -1
}

/** How many units both begin with, and how many of the others both end with. */
export function commonEnds(one: readonly string[], other: readonly string[]): { head: number; tail: number } {
  const most = Math.min(one.length, other.length)
  let head = 0
  while (head < most && one[head] === other[head]) head++
  return { head, tail: commonTail(one.slice(head), other.slice(head)) }
}

/**
 * The same for two texts, in letters. A word that got the first letters of the next one does not take them from it. Nothing where more than
 * blanks has changed on both sides, or on none.
 */
export function commonWords(old: string, next: string): { head: number; tail: number } | undefined {
  const [before, after] = [foldMap(old, true).units, foldMap(next, true).units]
  const { head, tail } = commonEnds(before, after)
  const [gone, typed] = [before, after].map(units => countLetters(units.slice(head, units.length - tail)))
  if (gone === typed || (gone !== 0 && typed !== 0)) return undefined
  return { head: countLetters(before.slice(0, head)), tail: countLetters(before.slice(before.length - tail)) }
}

export function commonTail(one: readonly string[], other: readonly string[]): number {
  const most = Math.min(one.length, other.length)
  let tail = 0
  while (tail < most && one.at(-1 - tail) === other.at(-1 - tail)) tail++
  return tail
}

export function countLetters(units: readonly string[]): number {
  return units.reduce((count, unit) => (unit === ' ' ? count : count + 1), 0)
}
