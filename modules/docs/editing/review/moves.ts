// Paragraphs that somebody deleted here and inserted there: who decided on one place only would lose or double them.

import { groupedBy } from '../../../../common'
import type { Range } from '../tracking/tracked-tables'
import type { Piece } from './changed-pieces'

/** Several paragraphs that went together. */
export interface Move {
  del: Range
  ins: Range
}

interface Paragraph {
  pieces: readonly Piece[]
  kind: 'del' | 'ins'
  author: string
  text: string
  reach: Range
}

/** So much of a clause is still there when some of its words were changed on the way. */
const LEAST_LIKENESS = 0.75
/** Shorter ones are alike by chance. */
const FEWEST_WORDS = 8
/** Comparing each with each takes longer than a key may. */
const MOST_COMPARED = 10_000

/** By their pieces. */
export function movesAmong(pieces: readonly Piece[]): ReadonlyMap<Piece, Move> {
  const paragraphs = pieces.flatMap((end, at) => paragraphOf(end, pieces.slice(at - (end.wholeSince ?? 0), at + 1)))
  const pairs = pairsOf(paragraphs)
  const places = new Map(paragraphs.map((paragraph, index) => [paragraph, index]))
  const moves = new Map<Piece, Move>()
  let last: { from: Paragraph; to: Paragraph; move: Move } | undefined
  for (const [index, from] of paragraphs.entries()) {
    if (from.kind !== 'del') continue
    const next = last && paragraphs[places.get(last.to)! + 1]
    // An empty line goes with the paragraph before it.
    const isLine = from.text === '' && next?.kind === 'ins' && next.text === '' && paragraphs[index - 1] === last?.from
    const to = pairs.get(from) ?? (isLine ? next : undefined)
    if (!to) continue
    const goesOn = last && follows(last.from, from) && follows(last.to, to)
    const move: Move = goesOn ? last!.move : { del: [...from.reach], ins: [...to.reach] }
    if (goesOn) Object.assign(move, { del: [move.del[0], from.reach[1]], ins: [move.ins[0], to.reach[1]] })
    for (const piece of [...from.pieces, ...to.pieces]) moves.set(piece, move)
    last = { from, to, move }
  }
  return moves
}

function paragraphOf({ kind, wholeSince, change }: Piece, pieces: readonly Piece[]): Paragraph[] {
  if (wholeSince === undefined || kind === 'format') return []
  const text = pieces.map(piece => piece.text).join('')
  return [{ pieces, kind, author: change.author, text: text.trim(), reach: [pieces[0]!.from, pieces.at(-1)!.to] }]
}

function follows({ reach: [, end] }: Paragraph, { reach: [start] }: Paragraph): boolean {
  return start === end + 1
}

function pairsOf(paragraphs: readonly Paragraph[]): Map<Paragraph, Paragraph> {
  const pairs = new Map<Paragraph, Paragraph>()
  const left: Paragraph[] = []
  const withWords = paragraphs.filter(({ text }) => text !== '')
  for (const alike of groupedBy(withWords, ({ author, text }) => JSON.stringify([author, text])).values()) {
    const [deleted, inserted] = (['del', 'ins'] as const).map(kind => alike.filter(paragraph => paragraph.kind === kind))
    if (deleted!.length === inserted!.length) deleted!.forEach((paragraph, index) => pairs.set(paragraph, inserted![index]!))
    else left.push(...alike)
  }
  const deleted = left.filter(({ kind }) => kind === 'del')
  const inserted = left.filter(({ kind }) => kind === 'ins')
  if (deleted.length * inserted.length > MOST_COMPARED) return pairs
  const words = new Map(left.map(paragraph => [paragraph, new Set(paragraph.text.toLowerCase().match(/[\p{L}\p{N}]+/gu))]))
  for (const from of deleted) {
    const taken = new Set(pairs.values())
    const others = inserted.filter(
      to => to.author === from.author && !taken.has(to) && likeness(words.get(from)!, words.get(to)!) >= LEAST_LIKENESS,
    )
    // Nobody could tell which of several it is.
    if (others.length === 1) pairs.set(from, others[0]!)
  }
  return pairs
}

function likeness(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  if (Math.min(one.size, other.size) < FEWEST_WORDS) return 0
  const common = Array.from(one).filter(word => other.has(word)).length
  return (2 * common) / (one.size + other.size)
}
