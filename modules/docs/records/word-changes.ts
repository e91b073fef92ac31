// What differs between two wordings, word by word, so that a change touches nothing else: neither its look nor the reader's time.

import { commonEnds } from './common-ends'

export interface WordChange {
  /** In the old wording. */
  from: number
  to: number
  text: string
}

/** Amounts and dates, which nobody reads in parts, words, blanks, and every other sign by itself. */
const PIECES = /\p{N}+(?:[.,:/-]\p{N}+)+|[\p{L}\p{M}\p{N}]+|\s+|./gsu
/** Comparing takes memory for each pair of words; longer texts are one change. */
const MOST_PAIRS = 4_000_000

/** `alike` gives the same text for pieces that count as the same, such as two kinds of apostrophes. */
export function wordChanges(before: string, after: string, alike = (text: string): string => text): WordChange[] {
  const old = before.match(PIECES) ?? []
  const now = after.match(PIECES) ?? []
  const { head, tail } = commonEnds(old.map(alike), now.map(alike))
  const [oldMiddle, newMiddle] = [old, now].map(pieces => pieces.slice(head, pieces.length - tail)) as [string[], string[]]
  if (oldMiddle.length + newMiddle.length === 0) return []
  const start = lengthOf(old.slice(0, head))
  if (oldMiddle.length * newMiddle.length > MOST_PAIRS) return [{ from: start, to: start + lengthOf(oldMiddle), text: newMiddle.join('') }]
  return joinedOverBlanks(before, changesBetween(oldMiddle, newMiddle, start, alike))
}

function changesBetween(old: readonly string[], now: readonly string[], start: number, alike: (text: string) => string): WordChange[] {
  const [oldKeys, newKeys] = [old.map(alike), now.map(alike)]
  const longest = commonLengths(oldKeys, newKeys)
  const width = now.length + 1
  const changes: WordChange[] = []
  let open: WordChange | undefined
  let at = start
  for (let i = 0, j = 0; i < old.length || j < now.length;) {
    if (i < old.length && j < now.length && oldKeys[i] === newKeys[j]) {
      open = undefined
      at += old[i]!.length
      i++
      j++
      continue
    }
    if (!open) changes.push((open = { from: at, to: at, text: '' }))
    const isDeleted = j === now.length || (i < old.length && longest[(i + 1) * width + j]! >= longest[i * width + j + 1]!)
    if (isDeleted) open.to = at += old[i++]!.length
    else open.text += now[j++]!
  }
  return changes
}

/** How many pieces two wordings have in common from each pair on. */
function commonLengths(old: readonly string[], now: readonly string[]): Uint16Array | Uint32Array {
  const width = now.length + 1
  const lengths = new Uint32Array((old.length + 1) * width)
  for (let i = old.length - 1; i >= 0; i--) {
    for (let j = now.length - 1; j >= 0; j--) {
      const at = i * width + j
      lengths[at] = old[i] === now[j] ? lengths[at + width + 1]! + 1 : Math.max(lengths[at + width]!, lengths[at + 1]!)
    }
  }
  return lengths
}

/** "two | three words" that are all replaced are one change and not three. */
function joinedOverBlanks(before: string, changes: readonly WordChange[]): WordChange[] {
  const joined: WordChange[] = []
  for (const change of changes) {
    const last = joined.at(-1)
    const between = last && before.slice(last.to, change.from)
    if (last && /^\s*$/.test(between!)) Object.assign(last, { to: change.to, text: last.text + between + change.text })
    else joined.push({ ...change })
  }
  return joined
}

/** "of the", which any two sentences have in common. */
const SMALL_WORDS = /^\s*\p{Ll}{1,3}(?:\s+\p{Ll}{1,3}){0,2}\s*$/u
const WORDS_OF_A_PHRASE = 3
const TIMES_LONGER = 5

/**
 * Changes as somebody reads them: between phrases that are replaced, a lone "or" that both wordings happen to have would make a riddle of
 * them. `mayJoin`: not over what would lose its look.
 */
export function inPhrases(before: string, changes: readonly WordChange[], mayJoin: (from: number, to: number) => boolean): WordChange[] {
  const joined: WordChange[] = []
  for (const change of changes) {
    const last = joined.at(-1)
    const between = last ? before.slice(last.to, change.from) : ''
    const sides = last ? [last, change].flatMap(({ from, to, text }) => [before.slice(from, to), text]) : []
    const arePhrases = sides.some(side => side.trim().split(/\s+/).length >= WORDS_OF_A_PHRASE)
    const isLost = SMALL_WORDS.test(between) && arePhrases && sides.join('').length >= TIMES_LONGER * between.trim().length
    if (last && isLost && mayJoin(last.from, change.to)) Object.assign(last, { to: change.to, text: last.text + between + change.text })
    else joined.push({ ...change })
  }
  return joined
}

function lengthOf(pieces: readonly string[]): number {
  return pieces.reduce((sum, { length }) => sum + length, 0)
}
