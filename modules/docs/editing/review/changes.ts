// The tracked changes of a document as people speak of them: a replaced word is one, a deleted clause too.

import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { groupedBy } from '../../../../common'
import type { RevisionInfo, RevisionRecord } from '../../../../main/docx'
import type { Range } from '../tracking/tracked-tables'
import { blockChange } from '../../model/block-change'
import { wordsOfPiece } from '../../model/live-text'
import { oncePerNode } from '../../model/once-per-node'
import { formatOf } from '../../records/runs'
import type { FormatChange } from '../../model/schema'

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

/** A stretch that was changed at once. Its places count from its block. */
interface Piece {
  kind: 'ins' | 'del' | 'format'
  from: number
  to: number
  change: RevisionInfo
  text: string
  /** The end of a paragraph: what follows stands in the next one. */
  isEnd?: boolean
  isObject?: boolean
  isOfTable?: boolean
  cells?: readonly Range[]
}

/** In the order of the text; those of headers and notes come last. */
export function changesOf(doc: Node): Change[] {
  const changes: Change[] = []
  let last: Piece | undefined
  doc.forEach((block, offset) => {
    for (const piece of piecesIn(block)) {
      const here = movedBy(offset, piece)
      const open = changes.at(-1)
      if (open && last && goesOn(last, here)) extend(open, here)
      else changes.push(changeOf(here))
      last = here
    }
  })
  return withMoves(doc, changes)
}

function withMoves(doc: Node, changes: Change[]): Change[] {
  const alike = groupedBy(
    changes.filter(change => isOfParagraphs(doc, change)),
    ({ author, added, deleted }) => JSON.stringify([author, (added || deleted).trim()]),
  )
  for (const [one, other, ...more] of alike.values()) {
    if (!other || more.length > 0 || one!.kind === other.kind) continue
    one!.counterpart = [other.from, other.to]
    other.counterpart = [one!.from, one!.to]
  }
  return changes
}

/** Whole ones with words, added or deleted. */
function isOfParagraphs(doc: Node, { kind, from, to, added, deleted, isOfTable }: Change): boolean {
  if ((kind !== 'added' && kind !== 'deleted') || isOfTable || !(added || deleted).trim()) return false
  const $from = doc.resolve(from)
  return $from.parent.isTextblock && $from.parentOffset === 0 && !doc.resolve(to).parent.isTextblock
}

function movedBy(offset: number, { cells, ...piece }: Piece): Piece {
  const moved = cells && { cells: cells.map(([from, to]): Range => [offset + from, offset + to]) }
  return { ...piece, from: offset + piece.from, to: offset + piece.to, ...moved }
}

function goesOn(last: Piece, next: Piece): boolean {
  // Between two paragraphs lies the start of the second.
  const gap = next.from - last.to
  if (last.change.author !== next.change.author || gap < 0 || gap > (last.isEnd ? 1 : 0)) return false
  if ((last.kind === 'format') !== (next.kind === 'format') || !last.cells !== !next.cells) return false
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

const piecesIn = oncePerNode((block): readonly Piece[] => {
  const pieces: Piece[] = []
  readBlock(block, 0, pieces)
  return pieces
})

function readBlock(node: Node, at: number, pieces: Piece[]): void {
  // It can only be settled with all others.
  if (node.attrs.isLocked) return
  const end = at + node.nodeSize
  if (node.isTextblock) {
    node.forEach((child, offset) => readInline(child, at + 1 + offset, pieces))
    const { kind, ...change } = (node.attrs.change ?? {}) as Partial<RevisionRecord>
    const { old: _, ...formatted } = (node.attrs.formatChange ?? {}) as Partial<FormatChange>
    if (kind) pieces.push({ kind, from: end - 1, to: end, change: { author: '', ...change }, text: ' ', isEnd: true })
    else if (node.attrs.formatChange) {
      pieces.push({ kind: 'format', from: end - 1, to: end, change: { author: '', ...formatted }, text: '', isEnd: true })
    }
  } else if (node.type.name === 'table') readTable(node, at + 1, pieces)
  else if (node.isAtom) {
    const { kind, ...change } = blockChange(node) ?? {}
    if (kind) pieces.push({ kind, from: at, to: end, change: { author: '', ...change }, text: '', isObject: true })
  } else node.forEach((child, offset) => readBlock(child, at + 1 + offset, pieces))
}

/** A row that was changed tells all of its text; a column stands where its first cell is that lies in no such row. */
function readTable(table: Node, start: number, pieces: Piece[]): void {
  const columns = changedColumns(table, start)
  table.forEach((row, offset) => {
    const at = start + offset
    if (row.attrs.change) pieces.push(partOf(row.attrs.change, [at, at + row.nodeSize], row.children))
    else {
      row.forEach((cell, cellOffset) => {
        const from = at + 1 + cellOffset
        const column = columns.find(({ cells }) => cells!.some(([place]) => place === from))
        if (!column) readBlock(cell, from, pieces)
        else if (!pieces.some(({ cells }) => cells === column.cells)) pieces.push({ ...column, from, to: from + cell.nodeSize })
      })
    }
  })
}

function changedColumns(table: Node, start: number): Piece[] {
  const map = TableMap.get(table)
  const columns = new Map<string, { change: RevisionRecord; cells: Range[]; nodes: Node[] }>()
  for (const offset of new Set(map.map)) {
    const cell = table.nodeAt(offset)!
    const change = cell.attrs.change as RevisionRecord | null
    // Where a row ends before the others, its own place is told.
    if (cell.type.name !== 'table_cell' || !change) continue
    const key = JSON.stringify([map.findCell(offset).left, change.kind, change.author])
    const column = columns.get(key) ?? { change, cells: [], nodes: [] }
    columns.set(key, column)
    column.cells.push([start + offset, start + offset + cell.nodeSize])
    column.nodes.push(cell)
  }
  return Array.from(columns.values(), ({ change, cells, nodes }) => ({ ...partOf(change, cells[0]!, nodes), cells }))
}

function partOf({ kind, ...change }: RevisionRecord, [from, to]: Range, cells: readonly Node[]): Piece {
  const words = cells.map(cell => cell.textContent).filter(Boolean)
  return { kind, from, to, change, text: `${words.join(' ')} `, isOfTable: true }
}

function readInline(node: Node, from: number, pieces: Piece[]): void {
  const markOf = (name: string): RevisionInfo | undefined => node.marks.find(({ type }) => type.name === name)?.attrs.change
  const [deleted, inserted, formatted] = [markOf('deleted'), markOf('inserted'), formatOf(node.marks).rPrChange]
  const change = deleted ?? inserted ?? formatted
  if (!change) return
  const kind = deleted ? 'del' : inserted ? 'ins' : 'format'
  const text = node.text ?? wordsOfPiece(node)
  pieces.push({ kind, from, to: from + node.nodeSize, change, text })
}
