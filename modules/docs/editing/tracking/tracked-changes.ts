// Change tracking: edits recorded instead of made. Inserted and deleted text carries a mark; a paragraph that was begun or joined carries it
// as its `change`.

import { isHistoryTransaction } from 'prosemirror-history'
import { Fragment, Slice, type Attrs, type Node, type ResolvedPos } from 'prosemirror-model'
import { EditorState, Selection, TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { AddMarkStep, ReplaceStep, type ReplaceAroundStep } from 'prosemirror-transform'
import type { RevisionInfo, RevisionRecord } from '../../../../main/docx'
import { allowPart } from '../../layout/live-story'
import { withBlockChange } from '../../model/block-change'
import { isDeleted } from '../../model/live-text'
import { storyAt, storyOf } from '../../model/stories'
import { ManyEdits } from '../many-edits'
import { insertionOf, isInsertedBy, markBlock, recordOf } from './change-records'
import { putBack } from './put-back'
import { RecordedPlaces } from './recorded-places'
import { isRangeMark, removeBlock, removeMark, takeOutParts } from './take-out'
import { isReplacing, textEdit } from './text-edit'
import { recordFormat, withRecordedFormats } from './tracked-formats'
import { outlivesRow, takenParts, withCellsKept } from './tracked-tables'

const RECORDED = 'already-recorded'

/** The same edit with its deletions kept and marked, and its insertions marked. Other steps stay as they are. */
export function recorded(given: Transaction, state: EditorState, change: RevisionInfo): Transaction {
  // Undo and redo bring recorded changes with them.
  if (!given.docChanged || given.getMeta(RECORDED) || isHistoryTransaction(given)) return given
  if (given.steps[0] instanceof ManyEdits) return recordedParts(given, state, change)
  const taken = takenParts(given)
  if (taken) return withoutParts(state, taken, change)
  const tr = withCellsKept(given, state)
  if (!tr.steps.some(isReplacing)) return withRecordedFormats(tr, state, change)
  const next = state.tr
  const places = new RecordedPlaces(tr, next)
  const heads = headAfterSteps(tr)
  /** Where the cursor stood after so many of the new steps. */
  let cursor: { at: number; steps: number } | undefined
  tr.steps.forEach((step, index) => {
    const way = places.before(index)
    if (!isReplacing(step) || isNewStory(step)) {
      const moved = step.map(way)
      places.addTwin()
      const before = next.doc
      if (moved && !next.maybeStep(moved).failed && !isReplacing(step)) recordFormat(next, before, moved, change)
      return
    }
    const edit = textEdit(step, tr.docs[index]!)
    const [from, to] = [way.map(edit.from, -1), way.map(edit.to, 1)]
    const kept = next.steps.length
    if (edit.from < edit.to) deleteRecorded(next, from, to, change)
    // The row where it began may have gone.
    const at = edit.isBefore ? Selection.near(next.doc.resolve(from)).from : next.mapping.slice(kept).map(to, 1)
    places.addTwin()
    const { size } = edit.slice
    const end = size > 0 ? insertRecorded(next, at, edit.slice, change) : undefined
    const beforeEnd = edit.from + size - heads[index]!
    if (beforeEnd < 0 || beforeEnd > size) return
    // Deleted text stays, so the cursor goes on behind it or before it.
    const behindDeleted = state.selection.head <= from ? at : next.mapping.slice(kept).map(from, -1)
    cursor = { at: end === undefined ? behindDeleted : end - beforeEnd, steps: next.steps.length }
  })
  if (cursor) next.setSelection(TextSelection.near(next.doc.resolve(next.mapping.slice(cursor.steps).map(cursor.at)), -1))
  else next.setSelection(tr.selection.map(next.doc, places.before(tr.steps.length)))
  const story = storyAt(tr.selection.$head)
  const isNew = story && !storyOf(state.doc, story.key) && storyOf(next.doc, story.key)
  // The cursor goes into a new note.
  if (isNew) allowPart(next.setSelection(TextSelection.create(next.doc, isNew.at + tr.selection.head - story.at)))
  if (tr.storedMarks) next.setStoredMarks(tr.storedMarks)
  for (const key of ['uiEvent', 'composition', 'paste']) if (given.getMeta(key) !== undefined) next.setMeta(key, given.getMeta(key))
  return given.scrolledIntoView ? next.scrollIntoView() : next
}

/** Each as if there were no others. */
function recordedParts({ steps, selection }: Transaction, state: EditorState, change: RevisionInfo): Transaction {
  const next = state.tr
  for (const step of steps) {
    const recordedStep = (step as ManyEdits).remade(next.doc, part => {
      const start = EditorState.create({ doc: part.before })
      const edit = start.tr
      for (const own of part.steps) edit.step(own)
      return recorded(edit, start, change)
    })
    next.step(recordedStep)
  }
  return selection.empty ? next.setSelection(Selection.near(next.selection.$to, -1)) : next
}

/** The same whether or not edits are recorded now. */
export function suggested(tr: Transaction, state: EditorState, change: RevisionInfo): Transaction {
  return alreadyRecorded(putBack(recorded(tr, state, change), change.author))
}

/** The transaction's changes stand as they are, whether or not edits are recorded now. */
export function alreadyRecorded(tr: Transaction): Transaction {
  return tr.setMeta(RECORDED, true)
}

/** Cells that are merged or split stand at once: the format can only tell of those merged downwards. Their text keeps its changes. */
export function reshaping(command: Command): Command {
  return (state, dispatch, view) => command(state, dispatch && (tr => dispatch(alreadyRecorded(tr))), view)
}

/** A new story comes with the number of a note, which is recorded. */
function isNewStory({ slice }: ReplaceStep | ReplaceAroundStep): boolean {
  return slice.content.firstChild?.type.name === 'story' || slice.content.firstChild?.type.name === 'stories'
}

/** Rows and cells that go: they stay and say so, unless the same author has put them in. */
function withoutParts(state: EditorState, parts: readonly number[], change: RevisionInfo): Transaction {
  const next = state.tr
  const isOwn = (at: number): boolean => isInsertedBy(change.author, state.doc.nodeAt(at)!)
  const kept: [from: number, to: number][] = []
  for (const at of parts.filter(part => !isOwn(part))) {
    const end = at + state.doc.nodeAt(at)!.nodeSize
    if (kept.at(-1)?.[1] === at) kept.at(-1)![1] = end
    else kept.push([at, end])
  }
  for (const [from, to] of kept.toReversed()) deleteRecorded(next, from, to, change)
  takeOutParts(next, parts.filter(isOwn), true)
  return next.scrollIntoView()
}

/** After each step the place of what the cursor stands at in the end. */
function headAfterSteps({ selection, mapping }: Transaction): number[] {
  let { head } = selection
  const heads = mapping.maps.toReversed().map(map => {
    const after = head
    head = map.invert().map(head)
    return after
  })
  return heads.toReversed()
}

/** What the same author has just inserted really goes. */
function deleteRecorded(tr: Transaction, from: number, to: number, change: RevisionInfo): void {
  const { schema } = tr.doc.type
  const { author } = change
  const deletionOf = (node: Node): RevisionRecord => {
    const insertion = insertionOf(node)
    return { kind: 'del', ...change, ...(insertion && { insertion }) }
  }
  const own: { from: number; to: number; isRow?: true }[] = []
  const ended: number[] = []
  tr.doc.nodesBetween(from, to, (node, at) => {
    const [start, end] = [Math.max(from, at), Math.min(to, at + node.nodeSize)]
    if (node.isInline) {
      if (isInsertedBy(author, node)) own.push({ from: start, to: end })
      else if (!isDeleted(node)) tr.step(new AddMarkStep(start, end, schema.mark('deleted', { change })))
      return false
    }
    if (isRangeMark(node)) return false
    const isWhole = end - start === node.nodeSize
    if (node.isTextblock && at + node.nodeSize <= to) ended.push(at)
    else if (isWhole && isPart(node, tr.doc.resolve(at), from)) {
      const isRow = node.type.name === 'table_row'
      if ((isRow || node.isAtom) && isInsertedBy(author, node)) {
        own.push({ from: start, to: end, ...(isRow && { isRow }) })
        return false
      }
      if (recordOf(node)?.kind !== 'del') markBlock(tr, at, deletionOf(node))
    }
    return node.type.name !== 'table_cell' || !outlivesRow(tr.doc.resolve(at), from, to)
  })
  const before = tr.steps.length
  for (const piece of own.toReversed()) {
    if (piece.isRow) removeBlock(tr, piece.from)
    else tr.delete(piece.from, piece.to)
  }
  const moved = tr.mapping.slice(before)
  for (const old of ended.toReversed()) {
    const at = moved.map(old)
    const paragraph = tr.doc.nodeAt(at)!
    if (isInsertedBy(author, paragraph)) removeMark(tr, at, true)
    else if (isBegunLine(tr.doc.resolve(at), author)) removeMark(tr, at - tr.doc.resolve(at).nodeBefore!.nodeSize, true)
    else if (recordOf(paragraph)?.kind !== 'del') markBlock(tr, at, deletionOf(paragraph))
  }
}

/** An empty line that the author has begun behind a paragraph: it ends with the mark of that one, which gets it back when the line goes. */
function isBegunLine({ nodeBefore: above, nodeAfter: line }: ResolvedPos, author: string): boolean {
  const isEmpty = line!.content.size === 0 && line!.attrs.change === null
  return isEmpty && above?.isTextblock === true && recordOf(above)?.kind === 'ins' && isInsertedBy(author, above)
}

/** Rows and blocks that are one piece say themselves that they were deleted, and so do cells that go without their row, not only text. */
function isPart({ type, isAtom }: Node, $at: ResolvedPos, from: number): boolean {
  const goesAlone = (): boolean => from >= $at.start() && $at.doc.resolve(from).parent === $at.parent
  return isAtom || type.name === 'table_row' || (type.name === 'table_cell' && goesAlone())
}

/** Answers where the insertion ends. */
function insertRecorded(tr: Transaction, at: number, slice: Slice, change: RevisionInfo): number {
  const { size } = tr.doc.content
  const $at = tr.doc.resolve(at)
  // A paragraph that is split in two ends where it did not end before, and its old end is that of the last piece.
  const isSplit = $at.parent.isTextblock && slice.openStart > 0 && slice.content.childCount > 1
  const content = insertedFragment(slice.content, change, slice.openEnd, $at)
  const marked = new Slice($at.parent.type.name === 'table_row' ? insertedCells(content, change) : content, slice.openStart, slice.openEnd)
  if (tr.maybeStep(new ReplaceStep(at, at, marked)).failed) tr.replace(at, at, marked)
  const end = at + tr.doc.content.size - size
  if (isSplit) tr.setNodeAttribute($at.before(), 'change', { kind: 'ins', ...change })
  return end
}

/** `openEnd` counts the nodes that end behind the fragment, which is put in at `$at`. */
function insertedFragment(content: Fragment, change: RevisionInfo, openEnd: number, $at: ResolvedPos): Fragment {
  return Fragment.fromArray(
    content.content.map((node, index) => {
      const { schema } = node.type
      if (node.isInline) {
        const marks = node.marks.filter(mark => mark.type.name !== 'deleted')
        return node.mark(schema.mark('inserted', { change }).addToSet(marks))
      }
      if (node.isAtom) return withBlockChange(node, { kind: 'ins', ...change })
      const isOpen = openEnd > 0 && index === content.childCount - 1
      const inner = insertedFragment(node.content, change, isOpen ? openEnd - 1 : 0, $at)
      if (node.type.name === 'table_row') return node.type.create({ ...node.attrs, change: { kind: 'ins', ...change } }, inner)
      if (node.type.name === 'table_cell' && !isOpen) return node.copy(withCellEnd(inner))
      if (!node.isTextblock) return node.copy(inner)
      const attrs = isOpen ? attrsOfRest(node, $at) : { ...node.attrs, change: { kind: 'ins', ...change } }
      return node.type.create(attrs, inner, node.marks)
    }),
  )
}

function insertedCells(cells: Fragment, change: RevisionInfo): Fragment {
  return Fragment.from(cells.content.map(cell => cell.type.create({ ...cell.attrs, change: { kind: 'ins', ...change } }, cell.content)))
}

/** The last paragraph of a cell ends with it, which is no change that anybody could decide on. */
function withCellEnd(content: Fragment): Fragment {
  const { lastChild: last, childCount } = content
  return last?.isTextblock
    ? content.replaceChild(childCount - 1, last.type.create({ ...last.attrs, change: null }, last.content, last.marks))
    : content
}

/** What stood behind the cursor keeps its paragraph's look, or rejecting the change could not bring that back. */
function attrsOfRest(last: Node, { parent, parentOffset }: ResolvedPos): Attrs {
  if (!parent.isTextblock) return last.attrs
  const isNewLine = parentOffset === parent.content.size && last.attrs.source === null
  const isOther = !isNewLine && last.attrs.source !== parent.attrs.source
  return isOther ? parent.attrs : { ...last.attrs, change: parent.attrs.change }
}
