// The tracked changes of a document as people speak of them: a replaced word is one, a deleted clause too.

import type { Node } from 'prosemirror-model'
import type { Range } from '../tracking/tracked-tables'
import { piecesIn, type Piece } from './changed-pieces'
import { movesAmong } from './moves'

export interface Change {
  kind: 'added' | 'deleted' | 'replaced' | 'formatted'
  /** A decision touches exactly what lies between, or the `cells` of a column, of which this is the first. */
  from: number
  to: number
  cells?: readonly Range[]
  /** Where the same paragraphs were added or deleted when they were moved: who decided on one place only would lose or double them. */
  counterpart?: Range
  author: string
  date?: string
  added: string
  deleted: string
  /** Pictures, charts and the like, which have no words. */
  isObject: boolean
  /** Rows or columns of a table, which may be empty. */
  isOfTable: boolean
}

/** In the order of the text; those of headers and notes come last. */
export function changesOf(doc: Node): Change[] {
  const pieces: Piece[] = []
  doc.forEach((block, offset) => {
    for (const piece of piecesIn(block)) pieces.push(movedBy(offset, piece))
  })
  const isFormat = ({ kind }: Piece): boolean => kind === 'format'
  const formats = joined(pieces.filter(isFormat))
  const changes = joined(pieces.filter(piece => !isFormat(piece)))
  return formats.length > 0 ? [...changes, ...formats].toSorted((one, other) => one.from - other.from) : changes
}

function joined(pieces: readonly Piece[]): Change[] {
  const moves = movesAmong(pieces)
  const changes: Change[] = []
  for (const [index, piece] of pieces.entries()) {
    const [open, last, move] = [changes.at(-1), pieces[index - 1], moves.get(piece)]
    if (open && last && moves.get(last) === move && goesOn(last, piece)) extend(open, piece)
    else changes.push({ ...changeOf(piece), ...(move && { counterpart: piece.kind === 'del' ? move.ins : move.del }) })
  }
  return changes
}

/** What was moved is one change in two places. */
export function countChanges(doc: Node): number {
  return changesOf(doc).filter(({ kind, counterpart }) => !counterpart || kind === 'added').length
}

function movedBy(offset: number, { cells, ...piece }: Piece): Piece {
  const moved = cells && { cells: cells.map(([from, to]): Range => [offset + from, offset + to]) }
  return { ...piece, from: offset + piece.from, to: offset + piece.to, ...moved }
}

function goesOn(last: Piece, next: Piece): boolean {
  // Between two paragraphs lies the start of the second.
  const gap = next.from - last.to
  if (last.change.author !== next.change.author || gap < 0 || gap > (last.isEnd ? 1 : 0)) return false
  if (!last.cells !== !next.cells) return false
  return last.kind === next.kind || !(last.isEnd || next.isEnd || last.isObject || next.isObject)
}

function changeOf({ kind, from, to, cells, change: { author, date }, text, isObject = false, isOfTable = false }: Piece): Change {
  return {
    kind: kind === 'format' ? 'formatted' : kind === 'ins' ? 'added' : 'deleted',
    from,
    to,
    ...(cells && { cells }),
    author,
    ...(date && { date }),
    added: kind === 'ins' ? text : '',
    deleted: kind === 'del' ? text : '',
    isObject,
    isOfTable,
  }
}

function extend(change: Change, { kind, to, cells, change: { date }, text }: Piece): void {
  change.to = to
  if (cells) change.cells = [...change.cells!, ...cells]
  if (date && date > (change.date ?? '')) change.date = date
  if (kind === 'ins') change.added += text
  else if (kind === 'del') change.deleted += text
  if (change.kind !== 'formatted' && change.kind !== (kind === 'ins' ? 'added' : 'deleted')) change.kind = 'replaced'
}
