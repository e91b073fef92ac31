// What was changed in a block, as the document stores it: stretches of text, ends of paragraphs, rows and columns.

import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { RevisionInfo, RevisionRecord } from '../../../../main/docx'
import { formatChangeOf, isFormattedAsInserted } from '../tracking/change-records'
import type { Range } from '../tracking/tracked-tables'
import { blockChange } from '../../model/block-change'
import { wordsOfPiece } from '../../model/live-text'
import { oncePerNode } from '../../model/once-per-node'
import type { PieceFields } from '../../records/runs'

/** A stretch that was changed at once. Its places count from its block. */
export interface Piece {
  kind: 'ins' | 'del' | 'format'
  from: number
  to: number
  change: RevisionInfo
  text: string
  /** The end of a paragraph: what follows stands in the next one. */
  isEnd?: boolean
  /** For an end: the whole paragraph was changed at once, in so many pieces before this one. */
  wholeSince?: number
  isObject?: boolean
  isOfTable?: boolean
  cells?: readonly Range[]
}

/** The pieces of a block, in the order of its text. */
export const piecesIn = oncePerNode((block): readonly Piece[] => {
  const pieces: Piece[] = []
  readBlock(block, 0, pieces)
  return pieces
})

function readBlock(node: Node, at: number, pieces: Piece[]): void {
  // A locked block can only be settled with all others.
  if (node.attrs.isLocked) return
  const end = at + node.nodeSize
  if (node.isTextblock) {
    const before = pieces.length
    node.forEach((child, offset) => readInline(child, at + 1 + offset, pieces))
    const { kind, ...change } = (node.attrs.change ?? {}) as Partial<RevisionRecord>
    if (kind) {
      const own = pieces.slice(before).filter(one => one.kind !== 'format')
      const isWhole = own.length === node.childCount && own.every(one => one.kind === kind && one.change.author === (change.author ?? ''))
      const whole = isWhole && { wholeSince: own.length }
      pieces.push({ kind, from: end - 1, to: end, change: { author: '', ...change }, text: ' ', isEnd: true, ...whole })
    }
    const formatted = kind === 'del' ? undefined : formatToDecide(node)
    if (formatted) pieces.push({ kind: 'format', from: end - 1, to: end, change: formatted, text: '', isEnd: true })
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
  const changeOf = (name: string): RevisionInfo | undefined => node.marks.find(({ type }) => type.name === name)?.attrs.change
  const [deleted, inserted] = [changeOf('deleted'), changeOf('inserted')]
  const formatted = deleted ? undefined : formatToDecide(node)
  const text = node.text ?? wordsOfPiece(node)
  const { image, drawing } = (node.attrs.fields ?? {}) as Partial<PieceFields>
  const piece = { from, to: from + node.nodeSize, text, ...(!text && (image ?? drawing) && { isObject: true }) }
  if (deleted ?? inserted) pieces.push({ ...piece, kind: deleted ? 'del' : 'ins', change: (deleted ?? inserted)! })
  if (formatted) pieces.push({ ...piece, kind: 'format', change: formatted })
}

function formatToDecide(node: Node): RevisionInfo | undefined {
  return isFormattedAsInserted(node) ? undefined : formatChangeOf(node)
}
