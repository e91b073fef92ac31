// Change tracking: edits recorded instead of made, and recorded changes accepted or rejected. Inserted and deleted text carries a mark;
// a paragraph that was begun or joined carries it as its `change`.

import { Slice, type Fragment, type Mark, type Node } from 'prosemirror-model'
import { TextSelection, type Command, type EditorState, type Transaction } from 'prosemirror-state'
import { Mapping, ReplaceStep } from 'prosemirror-transform'
import type { RevisionInfo, RevisionRecord } from '../../../main/docx'
import { blockChange, withBlockChange } from '../model/block-change'
import { formatOf } from './text-format'

const SETTLING = 'settle-changes'
/** Undo and redo bring recorded changes with them. */
const HISTORY = 'history$'

/** The same edit with its deletions kept and marked, and its insertions marked. Other steps stay as they are. */
export function recorded(tr: Transaction, state: EditorState, change: RevisionInfo): Transaction {
  const isOwn = tr.getMeta(SETTLING) || tr.getMeta(HISTORY)
  if (!tr.docChanged || isOwn || !tr.steps.some(step => step instanceof ReplaceStep)) return tr
  const next = state.tr
  let cursor: number | undefined
  tr.steps.forEach((step, index) => {
    // Back to the state before, then forward over what is recorded so far.
    const way = new Mapping([...tr.mapping.slice(0, index).invert().maps, ...next.mapping.maps])
    if (!(step instanceof ReplaceStep)) {
      const moved = step.map(way)
      if (moved) next.maybeStep(moved)
      return
    }
    const [from, to] = [way.map(step.from, -1), way.map(step.to, 1)]
    const kept = next.steps.length
    deleteRecorded(next, from, to, change)
    const at = next.mapping.slice(kept).map(to, 1)
    cursor =
      step.slice.size > 0
        ? insertRecorded(next, at, step.slice, change)
        : state.selection.head <= from
          ? at
          : next.mapping.slice(kept).map(from, -1)
  })
  if (cursor !== undefined) next.setSelection(TextSelection.near(next.doc.resolve(Math.min(cursor, next.doc.content.size)), -1))
  if (tr.storedMarks) next.setStoredMarks(tr.storedMarks)
  for (const key of ['uiEvent', 'composition', 'paste']) if (tr.getMeta(key) !== undefined) next.setMeta(key, tr.getMeta(key))
  return tr.scrolledIntoView ? next.scrollIntoView() : next
}

/**
 * Changes in the selection, or around the cursor; with `all` those of the whole document. What the page cannot edit is settled by the
 * engine when the document is saved, but only as a whole.
 */
export function settleChanges(isAccepted: boolean, all = false): Command {
  return (state, dispatch) => {
    const { doc, selection } = state
    const [from, to] = all ? [0, doc.content.size] : reachOf(state)
    const tr = state.tr.setMeta(SETTLING, true)
    const gone = isAccepted ? 'del' : 'ins'
    const places: { node: Node; at: number }[] = []
    doc.nodesBetween(from, to, (node, at) => {
      if (node.attrs.isLocked && !(all && node.isTextblock)) return false
      if (node.isInline ? hasChange(node) : changeOf(node)) places.push({ node, at })
      return true
    })
    for (const { node, at } of places.toReversed()) {
      const [start, end] = [Math.max(from, at), Math.min(to, at + node.nodeSize)]
      if (node.isInline) settleText(tr, node, start, end, isAccepted)
      else if (node.isTextblock) settleParagraph(tr, at, changeOf(node) === gone)
      else if (changeOf(node) === gone) removeBlock(tr, at)
      else if (node.isAtom) tr.setNodeMarkup(at, undefined, withBlockChange(node, undefined).attrs)
      else if (all) tr.setNodeAttribute(at, 'change', null)
    }
    if (all && doc.attrs.settled === null) tr.setDocAttribute('settled', isAccepted ? 'accepted' : 'rejected')
    if (!tr.docChanged) return false
    dispatch?.(all ? tr : tr.setSelection(selection.map(tr.doc, tr.mapping)).scrollIntoView())
    return true
  }
}

function settleText(tr: Transaction, node: Node, from: number, to: number, isAccepted: boolean): void {
  const { schema } = tr.doc.type
  if (node.marks.some(({ type }) => type.name === (isAccepted ? 'deleted' : 'inserted'))) {
    tr.delete(from, to)
    return
  }
  for (const name of ['inserted', 'deleted']) tr.removeMark(from, to, schema.marks[name])
  const { rPrChange, ...now } = formatOf(node.marks)
  if (!rPrChange) return
  const format = isAccepted ? now : { ...rPrChange.old, ...(now.rawRPr && { rawRPr: now.rawRPr }) }
  tr.removeMark(from, to, schema.marks.format)
  if (Object.keys(format).length > 0) tr.addMark(from, to, schema.mark('format', { format }))
}

function settleParagraph(tr: Transaction, at: number, isGone: boolean): void {
  const now = tr.doc.nodeAt(at)!
  const after = at + now.nodeSize
  const next = tr.doc.resolve(after).nodeAfter
  tr.setNodeAttribute(at, 'change', null)
  if (!isGone || !next) return
  if (now.content.size === 0) tr.delete(at, after)
  else if (next.isTextblock) joinNext(tr, at, after, next)
}

/** A row, or a block that is one piece. A table goes with its last row, and the document keeps a paragraph. */
function removeBlock(tr: Transaction, at: number): void {
  const $at = tr.doc.resolve(at)
  if ($at.parent.childCount > 1) tr.delete(at, at + $at.nodeAfter!.nodeSize)
  else if ($at.depth > 0) removeBlock(tr, $at.before())
  else tr.replaceWith(at, at + $at.nodeAfter!.nodeSize, tr.doc.type.schema.node('paragraph'))
}

/** Of a paragraph's end, of a row, and of a block that is one piece. */
function changeOf(node: Node): RevisionRecord['kind'] | undefined {
  const change = (node.attrs.change ?? blockChange(node)) as RevisionRecord | RevisionRecord['kind'] | undefined
  return typeof change === 'object' ? change.kind : change
}

/** The whole stretch that was inserted or deleted at once, when only the cursor stands in it. */
function reachOf({ selection, doc }: EditorState): [from: number, to: number] {
  const { from, to, $from } = selection
  if (from < to) return [from, to]
  const range: [number, number] = [from, to]
  $from.parent.forEach((node, offset) => {
    const at = $from.start() + offset
    if (node.isInline && hasChange(node) && at <= from && at + node.nodeSize >= from) {
      range[0] = Math.min(range[0], at)
      range[1] = Math.max(range[1], at + node.nodeSize)
    }
  })
  return range[0] === range[1] ? [from, Math.min(doc.content.size, to + 1)] : range
}

/** The mark at the end of both is that of the second. */
function joinNext(tr: Transaction, at: number, end: number, next: Node): void {
  tr.join(end).setNodeAttribute(at, 'change', next.attrs.change)
}

function hasChange({ marks }: Node): boolean {
  return marks.some(({ type }) => type.name === 'inserted' || type.name === 'deleted') || formatOf(marks).rPrChange !== undefined
}

/** What the same author has just inserted really goes. */
function deleteRecorded(tr: Transaction, from: number, to: number, change: RevisionInfo): void {
  if (from >= to) return
  const { schema } = tr.doc.type
  const isOwn = (mark: Mark): boolean => mark.type.name === 'inserted' && mark.attrs.change.author === change.author
  const own: [number, number][] = []
  const joined: { at: number; node: Node }[] = []
  tr.doc.nodesBetween(from, to, (node, at) => {
    const [start, end] = [Math.max(from, at), Math.min(to, at + node.nodeSize)]
    if (node.isInline) {
      if (node.marks.some(isOwn)) own.push([start, end])
      else if (!node.marks.some(mark => mark.type.name === 'deleted')) tr.addMark(start, end, schema.mark('deleted', { change }))
      return false
    }
    if (node.isAtom) {
      const old = blockChange(node)
      if (old?.kind === 'ins' && old.author === change.author) own.push([start, end])
      else tr.setNodeMarkup(at, undefined, withBlockChange(node, { kind: 'del', ...change }).attrs)
    }
    if (node.isTextblock && at + node.nodeSize <= to) joined.push({ at, node })
    return true
  })
  const before = tr.steps.length
  for (const { at, node } of joined.toReversed()) {
    const { kind, author } = (node.attrs.change ?? {}) as Partial<RevisionRecord>
    const end = at + node.nodeSize
    const next = tr.doc.resolve(end).nodeAfter
    if (kind === 'ins' && author === change.author && next?.isTextblock) joinNext(tr, at, end, next)
    else tr.setNodeAttribute(at, 'change', { kind: 'del', ...change })
  }
  const moved = tr.mapping.slice(before)
  for (const [start, end] of own.toReversed()) tr.delete(moved.map(start, 1), moved.map(end, -1))
}

function insertRecorded(tr: Transaction, at: number, slice: Slice, change: RevisionInfo): number {
  const size = tr.doc.content.size
  const marked = new Slice(insertedFragment(slice.content, change), slice.openStart, slice.openEnd)
  tr.replace(at, at, marked)
  const end = at + tr.doc.content.size - size
  // A paragraph that was split in two ends where it did not end before.
  if (slice.openStart > 0 && slice.content.childCount > 1) {
    const $at = tr.doc.resolve(at)
    if ($at.parent.isTextblock) tr.setNodeAttribute($at.before(), 'change', { kind: 'ins', ...change })
  }
  return end
}

function insertedFragment(content: Fragment, change: RevisionInfo): Fragment {
  let marked = content
  content.forEach((node, _, index) => {
    const { schema } = node.type
    if (node.isInline) {
      const marks = schema.mark('inserted', { change }).addToSet(node.marks.filter(mark => mark.type.name !== 'deleted'))
      marked = marked.replaceChild(index, node.mark(marks))
    } else if (node.isAtom) marked = marked.replaceChild(index, withBlockChange(node, { kind: 'ins', ...change }))
    else marked = marked.replaceChild(index, node.copy(insertedFragment(node.content, change)))
  })
  return marked
}
