// The tracked changes of a document as people speak of them: a replaced word is one, a deleted clause too.

import type { Node } from 'prosemirror-model'
import type { RevisionInfo, RevisionRecord } from '../../../main/docx'
import { blockChange } from '../model/block-change'
import { oncePerNode } from '../model/once-per-node'
import { formatOf } from '../model/runs'
import type { FormatChange } from '../model/schema'

export interface Change {
  kind: 'added' | 'deleted' | 'replaced' | 'formatted'
  /** A decision touches exactly what lies between. */
  from: number
  to: number
  author: string
  date?: string
  added: string
  deleted: string
  /** Pictures, charts and the like, which have no words. */
  isObject: boolean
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
}

/** In the order of the text; those of headers and notes come last. */
export function changesOf(doc: Node): Change[] {
  const changes: Change[] = []
  let last: Piece | undefined
  doc.forEach((block, offset) => {
    for (const piece of piecesIn(block)) {
      const here = { ...piece, from: offset + piece.from, to: offset + piece.to }
      const open = changes.at(-1)
      if (open && last && goesOn(last, here)) extend(open, here)
      else changes.push(changeOf(here))
      last = here
    }
  })
  return changes
}

function goesOn(last: Piece, next: Piece): boolean {
  // Between two paragraphs lies the start of the second.
  const gap = next.from - last.to
  if (last.change.author !== next.change.author || gap < 0 || gap > (last.isEnd ? 1 : 0)) return false
  if ((last.kind === 'format') !== (next.kind === 'format')) return false
  return last.kind === next.kind || !(last.isEnd || next.isEnd || last.isObject || next.isObject)
}

function changeOf({ kind, from, to, change: { author, date }, text, isObject = false }: Piece): Change {
  return {
    kind: kind === 'format' ? 'formatted' : kind === 'ins' ? 'added' : 'deleted',
    from,
    to,
    author,
    ...(date && { date }),
    added: kind === 'ins' ? text : '',
    deleted: kind === 'del' ? text : '',
    isObject,
  }
}

function extend(change: Change, { kind, to, change: { date }, text }: Piece): void {
  change.to = to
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
  } else if (node.type.name === 'table_row' && node.attrs.change) {
    const { kind, ...change } = node.attrs.change as RevisionRecord
    pieces.push({ kind, from: at, to: end, change, text: `${wordsOfRow(node)} ` })
  } else if (node.isAtom) {
    const { kind, ...change } = blockChange(node) ?? {}
    if (kind) pieces.push({ kind, from: at, to: end, change: { author: '', ...change }, text: '', isObject: true })
  } else node.forEach((child, offset) => readBlock(child, at + 1 + offset, pieces))
}

function readInline(node: Node, from: number, pieces: Piece[]): void {
  const markOf = (name: string): RevisionInfo | undefined => node.marks.find(({ type }) => type.name === name)?.attrs.change
  const [deleted, inserted, formatted] = [markOf('deleted'), markOf('inserted'), formatOf(node.marks).rPrChange]
  const change = deleted ?? inserted ?? formatted
  if (!change) return
  const kind = deleted ? 'del' : inserted ? 'ins' : 'format'
  const text = node.text ?? node.type.spec.leafText?.(node) ?? ''
  pieces.push({ kind, from, to: from + node.nodeSize, change, text })
}

function wordsOfRow(row: Node): string {
  return row.children
    .map(cell => cell.textContent)
    .filter(Boolean)
    .join(' ')
}
