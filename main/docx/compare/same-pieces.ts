// Which pieces of two paragraphs are the same.

import { counterparts, type Pair } from './counterparts'
import type { Piece } from './pieces'

/** Lighter pieces say too little to hold on to. */
const LEAST_WEIGHT = 5

/** The end of a paragraph, with its properties, is one more piece: paragraphs are split and joined as words are written. */
type Line = { kind: 'end'; key: string; properties: string }
export type Part = Piece | Line

export function samePieces(old: readonly Part[], now: readonly Part[]): Pair[] {
  const sides = { old, new: now }
  const isSame = (one: number, other: number): boolean => old[one]!.kind === now[other]!.kind && old[one]!.key === now[other]!.key
  const pairs = counterparts({
    oldCount: old.length,
    newCount: now.length,
    isSame,
    gain: (one, other) => (isSame(one, other) ? weightOf(old[one]!) : 0),
    nameOf: (side, index) => {
      const part = sides[side][index]!
      return weightOf(part) >= LEAST_WEIGHT ? `${part.kind} ${part.key}` : undefined
    },
  })
  return readable(old, now, pairs)
}

/** Blanks and commas are everywhere, so that they say next to nothing. */
function weightOf(part: Part): number {
  if (part.kind !== 'word') return part.kind === 'end' ? 1 : 6
  return /[\p{L}\p{N}]/u.test(part.key) ? 1 + part.key.length : part.key.trim() === '' ? 0.1 : 0.5
}

/**
 * Single words that happen to be the same between others that are not make a text that nobody can read. They become part of the change, as
 * somebody would have written it who changed the sentence.
 */
function readable(old: readonly Part[], now: readonly Part[], pairs: readonly Pair[]): Pair[] {
  const islands: Pair[][] = []
  for (const pair of pairs) {
    const last = islands.at(-1)?.at(-1)
    if (last && pair[0] === last[0] + 1 && pair[1] === last[1] + 1) islands.at(-1)!.push(pair)
    else islands.push([pair])
  }
  const changeBetween = (from: Pair | undefined, to: Pair | undefined): number => {
    const size = (parts: readonly Part[], start: number, end: number): number =>
      parts.slice(start, end).reduce((letters, part) => letters + lettersOf(part), 0)
    return Math.max(size(old, (from?.[0] ?? -1) + 1, to?.[0] ?? old.length), size(now, (from?.[1] ?? -1) + 1, to?.[1] ?? now.length))
  }
  const isDrowned = (island: readonly Pair[], index: number, all: readonly Pair[][]): boolean => {
    if (!island.every(([at]) => old[at]!.kind === 'word')) return false
    const letters = island.reduce((sum, [at]) => sum + lettersOf(old[at]!), 0)
    const before = changeBetween(all[index - 1]?.at(-1), island[0])
    const after = changeBetween(island.at(-1), all[index + 1]?.[0])
    return before > 0 && after > 0 && letters * 2 <= Math.min(before, after)
  }
  // With each that goes, the changes around others grow.
  for (let left = islands; ;) {
    const above = left.filter((island, index) => !isDrowned(island, index, left))
    if (above.length === left.length) return left.flat()
    left = above
  }
}

function lettersOf(part: Part): number {
  return part.kind === 'word' ? part.key.replace(/[^\p{L}\p{N}]+/gu, '').length : part.kind === 'end' ? 0 : 1
}
