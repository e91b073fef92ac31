// What a copy holds: the text as it is read, without what was deleted under change tracking, and with the numbers of its paragraphs.

import { Fragment, Slice, type Node } from 'prosemirror-model'
import { TextSelection, type EditorState } from 'prosemirror-state'
import type { BlockMarkers } from '../../layout/numbers/list-numbers'
import { noteNumbers } from '../../layout/numbers/note-numbers'
import { blockChange, withBlockChange } from '../../model/block-change'
import { isDeleted, wordsOfPiece } from '../../model/live-text'
import type { PieceFields } from '../../records/runs'
import { bodyOf } from '../../model/stories'
import { PartSelection } from '../select-part'

export interface CopiedText {
  slice: Slice
  /** The numbers and bullets of its list paragraphs, as they stood in the document. */
  markers: ReadonlyMap<Node, string>
}

export function copiedText(slice: Slice, state: EditorState, markersOf: (doc: Node) => BlockMarkers): CopiedText {
  const markers = new Map<Node, string>()
  const shown = selectedMarkers(state, markersOf(bodyOf(state.doc)))
  const content = withNoteNumbers(liveContent(slice.content, shown, markers), markers, noteNumbers(state.doc))
  const most = Slice.maxOpen(content)
  const open = [Math.min(slice.openStart, most.openStart), Math.min(slice.openEnd, most.openEnd)] as const
  return { slice: withoutSectionEnd(new Slice(content, ...open)), markers }
}

/** The mark of the last paragraph, which may end a section, is not copied with a part of its text. */
export function withoutSectionEnd(slice: Slice): Slice {
  const { content, openStart, openEnd } = slice
  const last = content.lastChild
  if (openEnd === 0 || typeof last?.attrs.sectionEnd !== 'number') return slice
  const ended = last.type.create({ ...last.attrs, sectionEnd: null }, last.content)
  return new Slice(content.replaceChild(content.childCount - 1, ended), openStart, openEnd)
}

/** A paragraph a line, and a row of a table too, with tabs between its cells. */
export function plainText(content: Fragment, markers: ReadonlyMap<Node, string>): string {
  const merged: number[] = []
  const lines = content.content.map(node => {
    if (node.isTextblock || node.isInline) {
      const marker = markers.get(node)
      const text = node.isText
        ? node.text!
        : node.isInline
          ? wordsOfPiece(node)
          : node.textBetween(0, node.content.size, undefined, wordsOfPiece)
      return marker ? `${marker}\t${text}` : text
    }
    if (node.type.name !== 'table_row') return plainText(node.content, markers)
    return rowText(node, merged, cell => plainText(cell.content, markers).replaceAll('\n', ' '))
  })
  return lines.join(content.firstChild?.isInline ? '' : '\n')
}

/** Merged cells are followed by empty ones, as spreadsheets write them. `merged` tells in how many of the next rows each column has none. */
function rowText(row: Node, merged: number[], textOf: (cell: Node) => string): string {
  const texts: string[] = []
  const passMerged = (): void => {
    for (; merged[texts.length]; texts.push('')) merged[texts.length]!--
  }
  for (const cell of row.children) {
    passMerged()
    const { colspan, rowspan } = cell.attrs as { colspan: number; rowspan: number }
    merged.splice(texts.length, colspan, ...Array.from({ length: colspan }, () => rowspan - 1))
    texts.push(textOf(cell), ...Array.from({ length: colspan - 1 }, () => ''))
  }
  passMerged()
  return texts.join('\t')
}

/** The numbers of the selected paragraphs in their order. One that is selected from its middle on is copied without its number. */
function selectedMarkers({ doc, selection }: EditorState, markers: BlockMarkers): string[] {
  const { from, to, $from } = selection
  const found: string[] = []
  if (!(selection instanceof TextSelection || selection instanceof PartSelection)) return found
  bodyOf(doc).forEach((block, at, index) => {
    if (at + block.nodeSize <= from || at >= to) return
    let item = 0
    const add = (node: Node, place: number): boolean => {
      if (!node.isTextblock) return true
      const marker = node.attrs.list ? (markers[index]?.[item++] ?? '') : ''
      // The number of a paragraph that is only begun is not copied.
      if (place + node.nodeSize > from && place < to) found.push(to === place + 1 ? '' : marker)
      return false
    }
    if (add(block, at)) block.descendants((node, offset) => add(node, at + 1 + offset))
  })
  if ($from.parentOffset > 0) found[0] = ''
  return found
}

/** The file's own numbers may be old. */
function withNoteNumbers(content: Fragment, markers: Map<Node, string>, numbers: ReturnType<typeof noteNumbers>): Fragment {
  if (numbers.size === 0) return content
  const nodes = content.content.map(node => {
    const { noteRef } = (node.attrs.fields ?? {}) as PieceFields
    const text = noteRef && numbers.get(`${noteRef.kind}:${noteRef.id}`)
    if (text !== undefined) return node.type.create({ ...node.attrs, fields: { ...node.attrs.fields, text } }, null, node.marks)
    const inner = withNoteNumbers(node.content, markers, numbers)
    if (inner.eq(node.content)) return node
    const numbered = node.copy(inner)
    const marker = markers.get(node)
    if (marker) markers.set(numbered, marker)
    return numbered
  })
  return Fragment.fromArray(nodes)
}

function liveContent(content: Fragment, shown: string[], markers: Map<Node, string>): Fragment {
  const live: Node[] = []
  /** The end of the last paragraph was deleted, so the next one goes on in its line. */
  let isJoined = false
  const add = (node: Node, marker: string | undefined): void => {
    live.push(node)
    if (marker) markers.set(node, marker)
  }
  for (const node of content.content) {
    if (node.isInline) {
      if (!isDeleted(node)) live.push(node.mark(node.marks.filter(({ type }) => type.name !== 'inserted')))
    } else if (node.isAtom) {
      const change = blockChange(node)
      if (change?.kind !== 'del') live.push(change ? withBlockChange(node, undefined) : node)
    } else if (node.isTextblock) {
      const marker = shown.shift()
      const inner = liveContent(node.content, shown, markers)
      const last = isJoined ? live.pop() : undefined
      if (last && last.content.size > 0) add(last.copy(last.content.append(inner)), markers.get(last))
      else add(node.type.create({ ...node.attrs, change: null }, inner, node.marks), marker)
      isJoined = node.attrs.change?.kind === 'del'
    } else {
      const inner = liveContent(node.content, shown, markers)
      if (node.attrs.change?.kind === 'del' || inner.size === 0) continue
      live.push(node.type.create({ ...node.attrs, ...(node.attrs.change && { change: null }) }, inner, node.marks))
    }
  }
  return Fragment.fromArray(live)
}
