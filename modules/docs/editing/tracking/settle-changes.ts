// Recorded changes accepted or rejected: those at the cursor, in a range, or all.

import { Mark, type Node } from 'prosemirror-model'
import type { Command, EditorState, Selection, Transaction } from 'prosemirror-state'
import { CellSelection } from 'prosemirror-tables'
import { RemoveMarkStep, type Transform } from 'prosemirror-transform'
import { settleRevisions, type RevisionRecord } from '../../../../main/docx'
import { formatOf } from '../../records/runs'
import type { SectionEdits } from '../../records/sections'
import type { FormatChange, OldLooks } from '../../model/schema'
import { editMany } from '../many-edits'
import { formatChangeOf, isFormattedAsInserted, markBlock, recordOf } from './change-records'
import { rangeMarksAt, removeBlock, removeMark, takeOutParts } from './take-out'
import { alreadyRecorded } from './tracked-changes'
import { isPartOfTable, outerTable, selectedParts, type Range } from './tracked-tables'

const DECISION = 'decision'

/**
 * Changes in the selection, or around the cursor; with `all` those of the whole document. What the page cannot edit is settled by the
 * engine when the document is saved, but only as a whole.
 */
export function settleChanges(isAccepted: boolean, all = false): Command {
  return (state, dispatch) => {
    const tr = settled(state, isAccepted, all ? undefined : reachOf(state))
    if (!tr) return false
    dispatch?.(all ? tr : tr.setSelection(state.selection.map(tr.doc, tr.mapping)).scrollIntoView())
    return true
  }
}

/**
 * The changes in these ranges, and nothing of what lies around them; without any those of the whole document. How somebody has formatted
 * what another put in is left to be decided by itself, when only the text is.
 */
export function settled(state: EditorState, isAccepted: boolean, ranges?: readonly Range[], isOnlyText = false): Transaction | undefined {
  const { doc } = state
  const isWhole = ranges === undefined
  const tr = alreadyRecorded(state.tr).setMeta(DECISION, true)
  const gone = isAccepted ? 'del' : 'ins'
  const places = changedPlaces(doc, ranges ?? [[0, doc.content.size]], gone, isWhole)
  editMany(tr, places, (part, { node, at: place, reach: [from, to], parts }, offset) => {
    const at = place - offset
    const isGone = goesWith(recordOf(node), gone, isWhole)
    const left = isWhole || isAccepted ? undefined : insertedAgain(recordOf(node))
    const here = parts?.map(one => one - offset)
    const hasFormat = !isOnlyText || isFormattedAsInserted(node)
    if (here) takeOutParts(part, here, !isAccepted)
    else if (node.isInline) settleText(part, node, from - offset, to - offset, isAccepted, !isWhole, hasFormat)
    else if (node.isTextblock) settleParagraph(part, at, isAccepted, hasFormat, isGone, left)
    else if (isGone || node.type.name === 'table') removeBlock(part, at)
    else markBlock(part, at, left)
  })
  if (isWhole && doc.attrs.settled === null) {
    tr.setDocAttribute('settled', isAccepted ? 'accepted' : 'rejected')
    if (!isAccepted) restoreLooks(tr)
  }
  return tr.docChanged ? tr : undefined
}

/** The engine does so in the file when that is saved: tables and pages are to look like that at once. What the user has set himself stays. */
function restoreLooks(tr: Transaction): void {
  const { oldLooks, sections } = tr.doc.attrs as { oldLooks: OldLooks | null; sections: SectionEdits }
  if (!oldLooks) return
  const pages = Object.entries(oldLooks.sections).map(([name, old]) => [name, { ...old, ...sections[Number(name)] }])
  tr.setDocAttribute('sections', { ...sections, ...Object.fromEntries(pages) })
  tr.doc.descendants((node, at) => {
    const old = oldLooks.parts.get(node.attrs.source)
    if (old) tr.setNodeMarkup(at, undefined, { ...node.attrs, ...old }, node.marks)
    return !node.isTextblock
  })
}

/** Only how text and paragraphs look, whatever else was changed there. */
export function settledFormats({ doc, tr }: EditorState, isAccepted: boolean, ranges: readonly Range[]): Transaction | undefined {
  alreadyRecorded(tr).setMeta(DECISION, true)
  for (const [from, to] of ranges) {
    doc.nodesBetween(from, to, (node, at) => {
      if (node.attrs.isLocked) return false
      const end = at + node.nodeSize
      if (node.isInline) settleFormat(tr, node, Math.max(from, at), Math.min(to, end), isAccepted)
      else if (node.isTextblock && formatChangeOf(node) && from < end && to >= end)
        settleParagraph(tr, at, isAccepted, true, false, node.attrs.change)
      return true
    })
  }
  return tr.docChanged ? tr : undefined
}

/** Whether it accepts or rejects changes. */
export function isDecision(tr: Transaction): boolean {
  return tr.getMeta(DECISION) === true
}

interface ChangedPlace {
  node: Node
  at: number
  /** What of it is decided. */
  reach: Range
  /** What a decision may touch: what goes leaves its text or its place to a neighbour. */
  from: number
  to: number
  /** Rows and cells of a table that go. They are taken out when all else in it is decided. */
  parts?: number[]
}

function changedPlaces(doc: Node, ranges: readonly Range[], gone: RevisionRecord['kind'], isWhole: boolean): ChangedPlace[] {
  const places: ChangedPlace[] = []
  const tables = new Map<number, ChangedPlace>()
  const placeOf = (node: Node, at: number, reach: Range, goes: boolean): ChangedPlace => {
    const more = goes ? 1 : 0
    const end = at + node.nodeSize
    const marks = goes && node.isTextblock ? rangeMarksAt(doc.resolve(end)).length : 0
    return { node, at, reach, from: Math.max(0, at - more), to: Math.min(doc.content.size, end + marks + more) }
  }
  for (const [from, to] of ranges.toSorted(([one], [other]) => one - other)) {
    doc.nodesBetween(from, to, (node, at, parent) => {
      if (node.attrs.isLocked && !(isWhole && node.isTextblock)) return false
      const end = at + node.nodeSize
      // Before the paragraphs around it, which are joined once it is gone.
      if (from <= at + 1 && to >= end - 1 && goesAsTable(node, gone, isWhole)) {
        places.push(placeOf(node, at, [at, end], parent === doc))
        return false
      }
      // The mark at the end of a paragraph is a change of its own.
      const isReached = node.isTextblock ? from < end && to >= end : from <= at && to >= end
      const record = recordOf(node)
      if (!(node.isInline ? hasChange(node) : isReached && (record || formatChangeOf(node)))) return true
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

/** With all of its rows. */
function goesAsTable({ type, children }: Node, gone: RevisionRecord['kind'], isWhole: boolean): boolean {
  return type.name === 'table' && children.every(row => goesWith(recordOf(row), gone, isWhole))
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
function settleText(tr: Transform, node: Node, from: number, to: number, isAccepted: boolean, isSingle: boolean, hasFormat: boolean): void {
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
  for (const mark of changeMarks(node)) tr.step(new RemoveMarkStep(from, to, mark))
  if (hasFormat) settleFormat(tr, node, from, to, isAccepted)
}

function settleFormat(tr: Transform, node: Node, from: number, to: number, isAccepted: boolean): void {
  const { schema } = tr.doc.type
  const { rPrChange, ...now } = formatOf(node.marks)
  if (!rPrChange) return
  const rawRPr = isAccepted ? undefined : oldProperties(now.rawRPr)
  const format = isAccepted ? now : { ...rPrChange.old, ...(rawRPr && { rawRPr }) }
  tr.removeMark(from, to, schema.marks.format)
  if (Object.keys(format).length > 0) tr.addMark(from, to, schema.mark('format', { format }))
}

/** The properties from before a change that the file had; one that was made since has left them alone. */
function oldProperties(rawRPr: string | undefined): string | undefined {
  return rawRPr?.includes('<w:rPrChange') ? settleRevisions(rawRPr, false) : rawRPr
}

function settleParagraph(
  tr: Transform,
  at: number,
  isAccepted: boolean,
  hasFormat: boolean,
  isGone: boolean,
  change: RevisionRecord | null = null,
): void {
  const { attrs, marks } = tr.doc.nodeAt(at)!
  const old = isAccepted ? undefined : (attrs.formatChange as FormatChange | null)?.old
  tr.setNodeMarkup(at, undefined, { ...attrs, ...(hasFormat && { ...old, formatChange: null }), change }, marks)
  if (isGone) removeMark(tr, at, !isAccepted)
}

/** The whole stretch that was inserted or deleted at once, when only the cursor stands in it. */
function reachOf({ selection }: EditorState): readonly Range[] {
  return selection instanceof CellSelection ? selectedParts(selection) : [textReachOf(selection)]
}

function textReachOf({ from, to, $from }: Selection): Range {
  if (from < to || !$from.parent.isTextblock) return [from, to]
  const [start, end] = [$from.start(), $from.end()]
  const pieces: { node: Node; from: number; to: number }[] = []
  $from.parent.forEach((node, offset) => pieces.push({ node, from: start + offset, to: start + offset + node.nodeSize }))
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
  return changeMarks(one).length > 0 && Mark.sameSet(changeMarks(one), changeMarks(other))
}

function hasChange(node: Node): boolean {
  return changeMarks(node).length > 0 || formatChangeOf(node) !== undefined
}

function changeMarks({ marks }: Node): readonly Mark[] {
  return marks.filter(({ type }) => type.name === 'inserted' || type.name === 'deleted')
}
