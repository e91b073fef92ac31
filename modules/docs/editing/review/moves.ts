// Paragraphs and sentences that somebody deleted here and inserted there: who decided on one place only would lose or double them.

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
  /** Only its words, as when a clause was taken without the end of its paragraph. */
  isPart?: boolean
}

/** So much of a clause is still there when some of its words were changed on the way. */
const LEAST_LIKENESS = 0.75
/** Shorter ones are alike by chance. */
const FEWEST_WORDS = 8
/** Comparing each with each takes longer than a key may. */
const MOST_COMPARED = 10_000

/** By their pieces. */
export function movesAmong(pieces: readonly Piece[]): ReadonlyMap<Piece, Move> {
  const whole = pieces.flatMap((end, at) => paragraphOf(end, pieces.slice(at - (end.wholeSince ?? 0), at + 1)))
  const paragraphs = [...whole, ...partsAmong(pieces, whole)].toSorted((one, other) => one.reach[0] - other.reach[0])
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

/** Stretches of text with enough words. The end of the paragraph before one belongs to it: it began a new line for it. */
function partsAmong(pieces: readonly Piece[], whole: readonly Paragraph[]): Paragraph[] {
  const taken = new Set(whole.flatMap(paragraph => paragraph.pieces))
  const parts: Piece[][] = []
  let last: Piece | undefined
  for (const piece of pieces) {
    if (piece.kind === 'format') continue
    const isSame = last && !taken.has(last) && last.kind === piece.kind && last.change.author === piece.change.author
    if (taken.has(piece) || piece.isOfTable) last = undefined
    else {
      if (isSame && !piece.isEnd && piece.from === last!.to + (last!.isEnd ? 1 : 0)) parts.at(-1)!.push(piece)
      else parts.push([piece])
      last = piece
    }
  }
  return parts.flatMap(part => {
    const text = part
      .map(piece => piece.text)
      .join('')
      .trim()
    if (wordsOf(text).length < FEWEST_WORDS) return []
    const { kind, change } = part[0]!
    return [
      { pieces: part, kind: kind as 'del' | 'ins', author: change.author, text, reach: [part[0]!.from, part.at(-1)!.to], isPart: true },
    ]
  })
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
    if (deleted!.length === inserted!.length) {
      for (const [index, from] of deleted!.entries()) if (!touch(from, inserted![index]!)) pairs.set(from, inserted![index]!)
    } else left.push(...alike.filter(({ isPart }) => !isPart))
  }
  const deleted = left.filter(({ kind }) => kind === 'del')
  const inserted = left.filter(({ kind }) => kind === 'ins')
  if (deleted.length * inserted.length > MOST_COMPARED) return pairs
  const words = new Map(left.map(paragraph => [paragraph, new Set(wordsOf(paragraph.text.toLowerCase()))]))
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

/** Words that were written anew in their place were not moved. */
function touch({ reach: one }: Paragraph, { reach: other }: Paragraph): boolean {
  return one[1] === other[0] || other[1] === one[0]
}

function wordsOf(text: string): readonly string[] {
  return text.match(/[\p{L}\p{N}]+/gu) ?? []
}

function likeness(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  if (Math.min(one.size, other.size) < FEWEST_WORDS) return 0
  const common = Array.from(one).filter(word => other.has(word)).length
  return (2 * common) / (one.size + other.size)
}
