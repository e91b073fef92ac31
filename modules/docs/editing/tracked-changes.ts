// Change tracking: edits recorded instead of made, and recorded changes accepted or rejected. Inserted and deleted text carries a mark;
// a paragraph that was begun or joined carries it as its `change`.

import { Fragment, Mark, Slice, type Attrs, type Node, type ResolvedPos } from 'prosemirror-model'
import { EditorState, Selection, TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { CellSelection, cellAround } from 'prosemirror-tables'
import {
  AddMarkStep,
  Mapping,
  RemoveMarkStep,
  ReplaceAroundStep,
  ReplaceStep,
  type Step,
  type StepMap,
  type Transform,
} from 'prosemirror-transform'
import type { RevisionInfo, RevisionRecord } from '../../../main/docx'
import { allowPart } from '../layout/live-story'
import { blockChange, withBlockChange } from '../model/block-change'
import { isDeleted } from '../model/live-text'
import type { FormatChange } from '../model/schema'
import { storyAt, storyOf } from '../model/stories'
import { formatOf } from '../model/runs'
import { ManyEdits, editMany } from './many-edits'
import { recordFormat, withRecordedFormats } from './tracked-formats'
import {
  isPartOfTable,
  isReshaping,
  outerTable,
  outlivesRow,
  removeRow,
  selectedParts,
  takeOutParts,
  takenParts,
  withCellsKept,
  type Range,
} from './tracked-tables'

const SETTLING = 'settle-changes'
/** Undo and redo bring recorded changes with them. */
const HISTORY = 'history$'

/** The same edit with its deletions kept and marked, and its insertions marked. Other steps stay as they are. */
export function recorded(given: Transaction, state: EditorState, change: RevisionInfo): Transaction {
  const isOwn = given.getMeta(SETTLING) || given.getMeta(HISTORY)
  if (!given.docChanged || isOwn || isReshaping(given)) return given
  if (given.steps[0] instanceof ManyEdits) return recordedParts(given, state, change)
  const taken = takenParts(given)
  if (taken) return withoutParts(state, taken, change)
  const tr = withCellsKept(given, state)
  if (!tr.steps.some(isReplacing)) return withRecordedFormats(tr, state, change)
  const next = state.tr
  /** For each step the place among the new ones of that which inserts the same. */
  const twins: number[] = []
  /** Where the cursor stood after so many of the new steps. */
  let cursor: { at: number; steps: number } | undefined
  const heads = headAfterSteps(tr)
  /** What lies before it is still the same in both. Thousands of words are replaced from the last to the first. */
  let firstChange = Infinity
  let counted = 0
  tr.steps.forEach((step, index) => {
    const maps = [...tr.mapping.maps.slice(Math.max(0, index - 1), index), ...next.mapping.maps.slice(counted)]
    counted = next.mapping.maps.length
    for (const map of maps) map.forEach(from => (firstChange = Math.min(firstChange, from)))
    const isSame = step instanceof ReplaceStep && step.to < firstChange
    const way = isSame ? new Mapping() : wayToRecorded(tr.mapping.maps.slice(0, index), next.mapping.maps, twins)
    if (!isReplacing(step) || isNewStory(step)) {
      const moved = step.map(way)
      twins.push(next.steps.length)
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
    twins.push(next.steps.length)
    const beforeEnd = edit.from + edit.slice.size - heads[index]!
    const isHere = beforeEnd >= 0 && beforeEnd <= edit.slice.size
    const end =
      edit.slice.size > 0
        ? insertRecorded(next, at, edit.slice, change) - (isHere ? beforeEnd : 0)
        : state.selection.head <= from
          ? at
          : next.mapping.slice(kept).map(from, -1)
    if (isHere) cursor = { at: end, steps: next.steps.length }
  })
  if (cursor) next.setSelection(TextSelection.near(next.doc.resolve(next.mapping.slice(cursor.steps).map(cursor.at)), -1))
  else next.setSelection(tr.selection.map(next.doc, wayToRecorded(tr.mapping.maps, next.mapping.maps, twins)))
  const story = storyAt(tr.selection.$head)
  const isNew = story && !storyOf(state.doc, story.key) && storyOf(next.doc, story.key)
  // The cursor goes into a new note.
  if (isNew) allowPart(next.setSelection(TextSelection.create(next.doc, isNew.at + tr.selection.head - story.at)))
  if (tr.storedMarks) next.setStoredMarks(tr.storedMarks)
  for (const key of ['uiEvent', 'composition', 'paste']) if (tr.getMeta(key) !== undefined) next.setMeta(key, tr.getMeta(key))
  return tr.scrolledIntoView ? next.scrollIntoView() : next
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
  return alreadyRecorded(recorded(tr, state, change))
}

/** Its changes stand as they are, whether or not edits are recorded now. */
export function alreadyRecorded(tr: Transaction): Transaction {
  return tr.setMeta(SETTLING, 'suggested')
}

/** Whether it accepts or rejects changes. */
export function isDecision(tr: Transaction): boolean {
  return tr.getMeta(SETTLING) === 'decided'
}

/** It comes with the number of a note, which is recorded. */
function isNewStory({ slice }: ReplaceStep | ReplaceAroundStep): boolean {
  return slice.content.firstChild?.type.name === 'story' || slice.content.firstChild?.type.name === 'stories'
}

/** Rows and cells that go: they stay and say so, unless the same author has put them in. */
function withoutParts(state: EditorState, parts: readonly number[], change: RevisionInfo): Transaction {
  const next = state.tr
  const isOwn = (at: number): boolean => isInsertedBy(change.author, recordOf(state.doc.nodeAt(at)!))
  const kept: [from: number, to: number][] = []
  for (const at of parts.filter(part => !isOwn(part))) {
    const end = at + state.doc.nodeAt(at)!.nodeSize
    if (kept.at(-1)?.[1] === at) kept.at(-1)![1] = end
    else kept.push([at, end])
  }
  for (const [from, to] of kept.toReversed()) deleteRecorded(next, from, to, change)
  takeOutParts(next, parts.filter(isOwn), true, at => removeBlock(next, at))
  return next.scrollIntoView()
}

/** An edit may take the start or the end of a paragraph away and bring it back. Here it stays. */
function levelEdit({ from, to, slice }: ReplaceStep): TextEdit {
  const { openStart, openEnd } = slice
  let { content } = slice
  let levels = 0
  const open = Math.max(openStart, openEnd)
  for (; levels < open && content.childCount === 1 && !content.firstChild!.isAtom; levels++) content = content.firstChild!.content
  if (open - levels > 1) content = Fragment.from(withoutOpenTables(content, openStart - levels, openEnd - levels))
  if (open > levels) content = withTextAtEnds(content)
  const ends = Math.min(1, open - levels)
  return {
    from: from + Math.max(0, openEnd - openStart),
    to: to - Math.max(0, openStart - openEnd),
    slice: new Slice(content, ends, ends),
  }
}

/** Of a table that was copied from within one of its cells, only the text. */
function withoutOpenTables(content: Fragment, openStart: number, openEnd: number): Node[] {
  return content.content.flatMap((node, index) => {
    const [start, end] = [index === 0 ? openStart : 0, index === content.childCount - 1 ? openEnd : 0]
    const isWhole = node.isTextblock || node.isAtom || (start < 1 && end < 1 && !isPartOfTable(node))
    return isWhole ? [node] : withoutOpenTables(node.content, start - 1, end - 1)
  })
}

/** Deletes and puts in text. What it inserts from one cell into another, or into none, stands `isBefore` what it deletes. */
interface TextEdit {
  from: number
  to: number
  slice: Slice
  isBefore?: true
}

function textEdit(step: ReplaceStep | ReplaceAroundStep, doc: Node): TextEdit {
  const { from, slice } = step
  if (step instanceof ReplaceStep) {
    const [start, end] = [doc.resolve(from), doc.resolve(step.to)]
    const isAcross = start.parent.isTextblock && end.parent.isTextblock && cellAround(start)?.pos !== cellAround(end)?.pos
    return isAcross ? { from, to: step.to, slice: flatSlice(slice), isBefore: true } : levelEdit(step)
  }
  // What is left of the last paragraph would move into the first one.
  const content = slice.content.cut(0, step.insert + slice.openStart)
  return { from, to: step.gapFrom, slice: flatSlice(new Slice(content, slice.openStart, 0)), isBefore: true }
}

/** The paragraphs of a slice that begins or ends in a cell, to go on in the paragraph where they are put in. */
function flatSlice({ content }: Slice): Slice {
  const blocks: Node[] = []
  content.descendants(node => {
    if (node.isTextblock) blocks.push(node)
    return !node.isTextblock
  })
  if (blocks.length === 0) return new Slice(content.firstChild?.isInline ? content : Fragment.empty, 0, 0)
  return blocks.length === 1 ? new Slice(blocks[0]!.content, 0, 0) : new Slice(Fragment.from(blocks), 1, 1)
}

/** Other steps change what stands around text. */
function isReplacing(step: Step): step is ReplaceStep | ReplaceAroundStep {
  return step instanceof ReplaceStep || (step instanceof ReplaceAroundStep && step.toJSON().structure !== true)
}

/** What stands around the edit goes on in a paragraph, never in a picture or a table. */
function withTextAtEnds(content: Fragment): Fragment {
  const { firstChild: first, lastChild: last } = content
  const line = (): Node => first!.type.schema.node('paragraph')
  const begun = first?.isTextblock === false ? content.addToStart(line()) : content
  return last?.isTextblock === false ? begun.addToEnd(line()) : begun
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

/** Back to the state before, then forward over what is recorded so far. Places in inserted text find it again by its twin. */
function wayToRecorded(done: readonly StepMap[], now: readonly StepMap[], twins: readonly number[]): Mapping {
  const way = new Mapping()
  for (const map of done.toReversed()) way.appendMap(map.invert())
  now.forEach((map, index) => {
    const twin = twins.indexOf(index)
    way.appendMap(map, twin < 0 ? undefined : done.length - 1 - twin)
  })
  return way
}

/**
 * Changes in the selection, or around the cursor; with `all` those of the whole document. What the page cannot edit is settled by the
 * engine when the document is saved, but only as a whole.
 */
export function settleChanges(isAccepted: boolean, all = false): Command {
  return (state, dispatch) => {
    const tr = settled(state, isAccepted, ...(all ? [] : reachOf(state)))
    if (!tr) return false
    dispatch?.(all ? tr : tr.setSelection(state.selection.map(tr.doc, tr.mapping)).scrollIntoView())
    return true
  }
}

/** The changes in these ranges, and nothing of what lies around them; without any those of the whole document. */
export function settled(state: EditorState, isAccepted: boolean, ...ranges: readonly Range[]): Transaction | undefined {
  const { doc } = state
  const isWhole = ranges.length === 0
  const tr = state.tr.setMeta(SETTLING, 'decided')
  const gone = isAccepted ? 'del' : 'ins'
  const places = changedPlaces(doc, isWhole ? [[0, doc.content.size]] : ranges, gone, isWhole)
  editMany(tr, places, (part, { node, at: place, reach, parts }, offset) => {
    const at = place - offset
    const isGone = goesWith(recordOf(node), gone, isWhole)
    const left = isWhole || isAccepted ? undefined : insertedAgain(recordOf(node))
    const remove = (block: number): void => removeBlock(part, block)
    if (parts) {
      const here = parts.map(one => one - offset)
      takeOutParts(part, here, !isAccepted, remove)
    } else if (node.isInline) settleText(part, node, reach[0] - offset, reach[1] - offset, isAccepted, !isWhole)
    else if (node.isTextblock) settleParagraph(part, at, isAccepted, isGone, left)
    else if (isGone) remove(at)
    else markBlock(part, at, left)
  })
  if (isWhole && doc.attrs.settled === null) tr.setDocAttribute('settled', isAccepted ? 'accepted' : 'rejected')
  return tr.docChanged ? tr : undefined
}

interface ChangedPlace {
  node: Node
  at: number
  /** What of it is decided. */
  reach: Range
  /** What a decision may touch: what goes leaves its text or its place to a neighbour. */
  from: number
  to: number
  /** Of a table: rows and cells that go. They are taken out when all else in it is decided. */
  parts?: number[]
}

function changedPlaces(doc: Node, ranges: readonly Range[], gone: RevisionRecord['kind'], isWhole: boolean): ChangedPlace[] {
  const places: ChangedPlace[] = []
  const tables = new Map<number, ChangedPlace>()
  const placeOf = (node: Node, at: number, reach: Range, goes: boolean): ChangedPlace => {
    const more = goes ? 1 : 0
    return { node, at, reach, from: Math.max(0, at - more), to: Math.min(doc.content.size, at + node.nodeSize + more) }
  }
  for (const [from, to] of ranges.toSorted(([one], [other]) => one - other)) {
    doc.nodesBetween(from, to, (node, at, parent) => {
      if (node.attrs.isLocked && !(isWhole && node.isTextblock)) return false
      const end = at + node.nodeSize
      // The mark at the end of a paragraph is a change of its own.
      const isReached = node.isTextblock ? from < end && to >= end : from <= at && to >= end
      const record = recordOf(node)
      if (!(node.isInline ? hasChange(node) : isReached && (record || node.attrs.formatChange))) return true
      const goes = goesWith(record, gone, isWhole)
      if (goes && isPartOfTable(node)) {
        const table = outerTable(doc.resolve(at))
        const known = tables.get(table) ?? { ...placeOf(doc.nodeAt(table)!, table, [from, to], true), parts: [] }
        tables.set(table, known)
        known.parts!.push(at)
      } else places.push(placeOf(node, at, [Math.max(from, at), Math.min(to, end)], goes && parent === doc))
      return true
    })
  }
  return tables.size > 0 ? [...places, ...tables.values()].toSorted((one, other) => one.at - other.at) : places
}

/** Only the deletion of what somebody had inserted is rejected. */
function insertedAgain(record: RevisionRecord | undefined): RevisionRecord | undefined {
  return record?.insertion && { kind: 'ins', ...record.insertion }
}

/** What was inserted and then deleted goes in either case, unless only its deletion is rejected. */
function goesWith(record: RevisionRecord | undefined, gone: RevisionRecord['kind'], isWhole: boolean): boolean {
  return record !== undefined && (record.kind === gone || (isWhole && record.insertion !== undefined))
}

/** `isSingle`: somebody else may have deleted what was inserted, and only that is decided. */
function settleText(tr: Transform, node: Node, from: number, to: number, isAccepted: boolean, isSingle: boolean): void {
  const { schema } = tr.doc.type
  const has = (name: string): boolean => node.marks.some(({ type }) => type.name === name)
  if (isSingle && !isAccepted && has('deleted') && has('inserted')) {
    tr.removeMark(from, to, schema.marks.deleted)
    return
  }
  if (has(isAccepted ? 'deleted' : 'inserted')) {
    tr.delete(from, to)
    return
  }
  for (const mark of node.marks)
    if (mark.type.name === 'inserted' || mark.type.name === 'deleted') tr.step(new RemoveMarkStep(from, to, mark))
  const { rPrChange, ...now } = formatOf(node.marks)
  if (!rPrChange) return
  const format = isAccepted ? now : { ...rPrChange.old, ...(now.rawRPr && { rawRPr: now.rawRPr }) }
  tr.removeMark(from, to, schema.marks.format)
  if (Object.keys(format).length > 0) tr.addMark(from, to, schema.mark('format', { format }))
}

function settleParagraph(tr: Transform, at: number, isAccepted: boolean, isGone: boolean, change: RevisionRecord | null = null): void {
  const { attrs, marks } = tr.doc.nodeAt(at)!
  const old = isAccepted ? undefined : (attrs.formatChange as FormatChange | null)?.old
  tr.setNodeMarkup(at, undefined, { ...attrs, ...old, change, formatChange: null }, marks)
  if (isGone) removeMark(tr, at)
}

/** The paragraph goes on with the next one, whose mark is then that of both. */
function removeMark(tr: Transform, at: number): void {
  const now = tr.doc.nodeAt(at)!
  const end = at + now.nodeSize
  const { parent, nodeAfter: next } = tr.doc.resolve(end)
  // An empty paragraph gives way, unless the other one is new or was split off from it.
  const isOlder = next?.isTextblock && now.attrs.source !== null && [null, now.attrs.source].includes(next.attrs.source)
  const givesWay = now.content.size === 0 && !isOlder
  if (givesWay && parent.childCount > 1) tr.delete(at, end)
  else if (next?.isTextblock) {
    const { attrs } = now.attrs.source === null && next.attrs.source !== null ? next : now
    tr.join(end).setNodeMarkup(at, undefined, { ...attrs, change: next.attrs.change })
  }
}

/** A row, or a block that is one piece. A table goes with its last row, and the document keeps a paragraph. */
function removeBlock(tr: Transform, at: number): void {
  const $at = tr.doc.resolve(at)
  if ($at.parent.childCount > 1 && $at.parent.type.name === 'table') removeRow(tr, $at)
  else if ($at.parent.childCount > 1) tr.delete(at, at + $at.nodeAfter!.nodeSize)
  else if ($at.depth > 0 && $at.parent.type.name !== 'story') removeBlock(tr, $at.before())
  else tr.replaceWith(at, at + $at.nodeAfter!.nodeSize, tr.doc.type.schema.node('paragraph'))
}

/** Of a paragraph's end, of a row or a cell, and of a block that is one piece. */
function recordOf(node: Node): RevisionRecord | undefined {
  return node.attrs.change ?? blockChange(node)
}

/** Of what was inserted, whether or not somebody has deleted it since. */
function insertionOf(record: RevisionRecord | undefined): RevisionInfo | undefined {
  if (record?.kind !== 'ins') return record?.insertion
  const { kind: _, ...insertion } = record
  return insertion
}

function isInsertedBy(author: string, record: RevisionRecord | undefined): boolean {
  return insertionOf(record)?.author === author
}

/** The whole stretch that was inserted or deleted at once, when only the cursor stands in it. */
function reachOf({ selection }: EditorState): readonly Range[] {
  return selection instanceof CellSelection ? selectedParts(selection) : [textReachOf(selection)]
}

function textReachOf({ from, to, $from }: Selection): Range {
  if (from < to || !$from.parent.isTextblock) return [from, to]
  const [start, end] = [$from.start(), $from.end()]
  const pieces = $from.parent.children.map(node => ({ node, from: 0, to: 0 }))
  $from.parent.forEach((node, offset, index) => Object.assign(pieces[index]!, { from: start + offset, to: start + offset + node.nodeSize }))
  const touched = pieces.filter(piece => hasChange(piece.node) && piece.from <= from && piece.to >= from)
  if (touched.length === 0) return from === end ? [from, from + 1] : [from, from]
  const range: [number, number] = [touched[0]!.from, touched.at(-1)!.to]
  for (const piece of pieces) if (piece.from === range[1] && isSameChange(piece.node, touched.at(-1)!.node)) range[1] = piece.to
  for (const piece of pieces.toReversed()) if (piece.to === range[0] && isSameChange(piece.node, touched[0]!.node)) range[0] = piece.from
  const isWhole = range[0] === start && range[1] === end && touched.every(({ node }) => recordOf($from.parent)?.kind === kindOf(node))
  return isWhole ? [start, end + 1] : range
}

function kindOf({ marks }: Node): RevisionRecord['kind'] | undefined {
  const names = marks.map(({ type }) => type.name)
  return names.includes('deleted') ? 'del' : names.includes('inserted') ? 'ins' : undefined
}

function isSameChange(one: Node, other: Node): boolean {
  const changesOf = ({ marks }: Node): readonly Mark[] => marks.filter(({ type }) => type.name === 'inserted' || type.name === 'deleted')
  return changesOf(one).length > 0 && Mark.sameSet(changesOf(one), changesOf(other))
}

function hasChange({ marks }: Node): boolean {
  return marks.some(({ type }) => type.name === 'inserted' || type.name === 'deleted') || formatOf(marks).rPrChange !== undefined
}

/** What the same author has just inserted really goes. */
function deleteRecorded(tr: Transaction, from: number, to: number, change: RevisionInfo): void {
  const { schema } = tr.doc.type
  const { author } = change
  const goneFrom = (record: RevisionRecord | undefined): RevisionRecord => {
    const insertion = insertionOf(record)
    return { kind: 'del', ...change, ...(insertion && { insertion }) }
  }
  const own: { from: number; to: number; isRow?: true }[] = []
  const ended: number[] = []
  tr.doc.nodesBetween(from, to, (node, at) => {
    const [start, end] = [Math.max(from, at), Math.min(to, at + node.nodeSize)]
    if (node.isInline) {
      if (node.marks.some(({ type, attrs }) => type.name === 'inserted' && attrs.change.author === author))
        own.push({ from: start, to: end })
      else if (!isDeleted(node)) tr.step(new AddMarkStep(start, end, schema.mark('deleted', { change })))
      return false
    }
    const isWhole = end - start === node.nodeSize
    if (node.isTextblock && at + node.nodeSize <= to) ended.push(at)
    else if (isWhole && isPart(node, tr.doc.resolve(at), from)) {
      const record = recordOf(node)
      const isRow = node.type.name === 'table_row'
      if ((isRow || node.isAtom) && isInsertedBy(author, record)) {
        own.push({ from: start, to: end, ...(isRow && { isRow }) })
        return false
      }
      if (record?.kind !== 'del') markBlock(tr, at, goneFrom(record))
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
    const record = recordOf(tr.doc.nodeAt(at)!)
    if (isInsertedBy(author, record)) removeMark(tr, at)
    else if (record?.kind !== 'del') tr.setNodeAttribute(at, 'change', goneFrom(record))
  }
}

/** Rows and blocks that are one piece say themselves that they were deleted, and so do cells that go without their row, not only text. */
function isPart({ type, isAtom }: Node, $at: ResolvedPos, from: number): boolean {
  const goesAlone = (): boolean => from >= $at.start() && $at.doc.resolve(from).parent === $at.parent
  return isAtom || type.name === 'table_row' || (type.name === 'table_cell' && goesAlone())
}

/** With undefined it was neither inserted nor deleted. */
function markBlock(tr: Transform, at: number, record: RevisionRecord | undefined): void {
  const node = tr.doc.nodeAt(at)!
  if (node.isAtom) tr.setNodeMarkup(at, undefined, withBlockChange(node, record).attrs)
  else tr.setNodeAttribute(at, 'change', record ?? null)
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
