// What the keys of a writer do: new paragraphs, list levels, tabs, breaks.

import {
  chainCommands,
  deleteSelection,
  joinBackward,
  joinForward,
  selectNodeBackward,
  selectNodeForward,
  splitBlockAs,
} from 'prosemirror-commands'
import type { ResolvedPos } from 'prosemirror-model'
import { NodeSelection, Selection, TextSelection, type Command, type Transaction } from 'prosemirror-state'
import { cellAround, goToNextCell, isInTable } from 'prosemirror-tables'
import type { ParagraphAttrs } from '../../look/paragraph-look'
import { NO_BOOKMARKS } from '../../records/bookmarks'
import { isDeleted } from '../../model/live-text'
import { partAt } from '../../model/stories'
import { lineFormat, markOf, spellingFormat } from '../empty-lines'
import { changeLevel, listsOf, outOfList } from '../lists'
import { changeParagraphs, withChange, withoutIndents } from '../paragraph-format'
import { addRow } from '../tables'
import { isRangeMark, rangeMarksAt } from '../tracking/take-out'
import { contentsAt } from './select-contents'

/**
 * A new paragraph goes on like the old one, also in how its text looks, unless the file wants another after it. After a heading, and after
 * a page that was asked for, comes plain text.
 */
export const newParagraph: Command = (state, dispatch, view) => {
  const { $from, $to, empty } = state.selection
  const { parent } = $from
  if (empty && parent.attrs.list && parent.content.size === 0) return chainCommands(lowerLevel, outOfList)(state, dispatch, view)
  const isAtEnd = $to.parentOffset === $to.parent.content.size
  const other = isAtEnd ? listsOf(state)?.following(parent.attrs as ParagraphAttrs) : undefined
  const format = (other ? spellingFormat : lineFormat)(state.storedMarks ?? $from.marks())
  return splitBlockAs(({ type, attrs }) => {
    const same = { ...attrs, format: withChange(attrs.format, { pageBreakBefore: undefined, ...(isAtEnd && markOf(format)) }) }
    // Nobody has changed the look of a new one, and whoever rejects the old one as an insertion keeps it. A deleted end is the old one's.
    const change = attrs.change?.kind === 'ins' ? null : attrs.change
    const formatChange = change && attrs.formatChange
    return { type, attrs: other ?? (isAtEnd ? { ...same, bookmarks: NO_BOOKMARKS, formatChange, change } : same) }
  })(
    state,
    dispatch &&
      (tr => dispatch(isAtEnd && Object.keys(format).length > 0 ? tr.setStoredMarks([state.schema.mark('format', { format })]) : tr)),
    view,
  )
}

const lowerLevel: Command = (state, dispatch, view) =>
  state.selection.$from.parent.attrs.list?.ilvl > 0 && changeLevel(-1)(state, dispatch, view)

/** At the start of a list item or an indented paragraph first these go. */
const unindent: Command = (state, dispatch, view) => {
  const { $from, empty } = state.selection
  const { list, format } = $from.parent.attrs
  if (!empty || $from.parentOffset > 0 || !$from.parent.isTextblock) return false
  if (list) return outOfList(state, dispatch, view)
  if (!format?.indentLeft && !format?.indentFirstLine) return false
  return changeParagraphs(attrs => ({ format: withoutIndents(attrs.format) }))(state, dispatch, view)
}

/** Joins the paragraph with the one before or behind it where only the end of a bookmark, or the like, stands between them. */
export function joinOverMarks(direction: 'backward' | 'forward'): Command {
  return ({ selection: { $from, empty }, doc, tr }, dispatch) => {
    const isBackward = direction === 'backward'
    if (!empty || !$from.parent.isTextblock || $from.parentOffset !== (isBackward ? 0 : $from.parent.content.size)) return false
    let $end = doc.resolve(isBackward ? $from.before() : $from.after())
    while (isBackward && $end.nodeBefore && isRangeMark($end.nodeBefore)) $end = doc.resolve($end.pos - 1)
    const marks = rangeMarksAt($end).length
    if (marks === 0 || !$end.nodeBefore?.isTextblock) return false
    dispatch?.(tr.delete($end.pos - 1, $end.pos + marks + 1).scrollIntoView())
    return true
  }
}

/** Nobody could write below a table that is the last of the text. */
const leaveLastLine: Command = ({ doc, selection: { $from, empty }, tr }, dispatch) => {
  if (!empty || !$from.parent.isTextblock || $from.parent.content.size > 0) return false
  const $line = doc.resolve($from.before())
  const next = $line.parent.maybeChild($line.index() + 1)
  if ($line.nodeBefore?.type.name !== 'table' || (next && next.type.name !== 'stories')) return false
  dispatch?.(tr.setSelection(Selection.near($line, -1)).scrollIntoView())
  return true
}

/** Who wants two paragraphs closer together must not lose the picture or chart between them at a single key. */
function selectDrawing(direction: 'backward' | 'forward'): Command {
  return ({ selection: { $from, empty }, doc, tr }, dispatch) => {
    const { parent, parentOffset } = $from
    const isBackward = direction === 'backward'
    if (!empty || !parent.isTextblock || parent.content.size === 0) return false
    if (parentOffset !== (isBackward ? 0 : parent.content.size)) return false
    const $edge = doc.resolve(isBackward ? $from.before() : $from.after())
    const drawing = isBackward ? $edge.nodeBefore : $edge.nodeAfter
    if (!drawing?.isAtom || !NodeSelection.isSelectable(drawing)) return false
    dispatch?.(tr.setSelection(NodeSelection.create(doc, isBackward ? $edge.pos - drawing.nodeSize : $edge.pos)).scrollIntoView())
    return true
  }
}

/** Between two pages that a user has parted, the first key only takes that back. */
function joinPages(direction: 'backward' | 'forward'): Command {
  return ({ doc, selection: { $from, empty }, tr }, dispatch) => {
    const { parent, parentOffset } = $from
    const isBackward = direction === 'backward'
    if (!empty || !parent.isTextblock || parentOffset !== (isBackward ? 0 : parent.content.size)) return false
    const at = isBackward ? $from.before() : $from.after()
    const next = doc.nodeAt(at)
    if (!next?.isTextblock || (next.attrs as ParagraphAttrs).format.pageBreakBefore !== true) return false
    dispatch?.(tr.setNodeAttribute(at, 'format', withChange(next.attrs.format, { pageBreakBefore: undefined })).scrollIntoView())
    return true
  }
}

/** A text and a table have nothing to join. The library would select all of its cells, and the next letter would take their place. */
function stayBesideTable(direction: 'backward' | 'forward'): Command {
  return ({ doc, selection: { $from, empty } }) => {
    const { parent, parentOffset } = $from
    const isBackward = direction === 'backward'
    if (!empty || !parent.isTextblock || parent.content.size === 0 || parentOffset !== (isBackward ? 0 : parent.content.size)) return false
    const $edge = doc.resolve(isBackward ? $from.before() : $from.after())
    return (isBackward ? $edge.nodeBefore : $edge.nodeAfter)?.type.name === 'table'
  }
}

export const eraseBackward = chainCommands(
  deleteSelection,
  joinPages('backward'),
  unindent,
  leaveLastLine,
  joinOverMarks('backward'),
  selectDrawing('backward'),
  stayBesideTable('backward'),
  joinBackward,
  selectNodeBackward,
)

export const eraseForward = chainCommands(
  deleteSelection,
  joinPages('forward'),
  joinOverMarks('forward'),
  selectDrawing('forward'),
  stayBesideTable('forward'),
  joinForward,
  selectNodeForward,
)

/** Over the room that a row may leave before or behind its cells. */
function goToCell(direction: 1 | -1): Command {
  return (state, dispatch) => {
    let step = state.tr
    if (!goToNextCell(direction)(state, tr => (step = tr))) return false
    if (cellAround(step.selection.$head)?.nodeAfter?.attrs.isGap) return goToCell(direction)(state.apply(step), dispatch)
    dispatch?.(step)
    return true
  }
}

export const tabForward: Command = (state, dispatch, view) => {
  if (isInTable(state)) {
    if (goToCell(1)(state, dispatch)) return true
    // Beyond the last cell the table goes on.
    return addRow('after')(state, dispatch, view)
  }
  const { $from, empty } = state.selection
  if ((!empty || $from.parentOffset === 0) && changeLevel(1)(state, dispatch, view)) return true
  return insertInline('tab')(state, dispatch, view)
}

export const tabBackward: Command = (state, dispatch, view) =>
  isInTable(state) ? goToCell(-1)(state, dispatch) : changeLevel(-1)(state, dispatch, view) || true

export function insertInline(type: 'tab' | 'break', attrs?: { kind: 'line' | 'page' | 'column' }): Command {
  return (state, dispatch) => {
    if (!state.selection.$from.parent.isTextblock) return false
    const node = state.schema.node(type, attrs, undefined, state.storedMarks ?? state.selection.$from.marks())
    dispatch?.(state.tr.replaceSelectionWith(node, false).scrollIntoView())
    return true
  }
}

/** What stands there is then two places further. A clause that goes on as a whole leaves no number behind, unless words went before. */
export function splitForPage(tr: Transaction, at: number): void {
  const { parent, parentOffset } = tr.doc.resolve(at)
  if (tr.docChanged || parentOffset > 0 || parent.content.size === 0) tr.split(at)
  else tr.insert(at - 1, parent.type.create())
}

/** The text goes on at the top of the next page. */
export const insertPageBreak: Command = (state, dispatch) => {
  const { $from } = state.selection
  if (!$from.parent.isTextblock || $from.depth > 1) return false
  if (dispatch) {
    const tr = state.tr.deleteSelection()
    const at = behindDeleted(tr.selection.$from)
    splitForPage(tr, at)
    const { parent } = tr.doc.resolve(at + 2)
    tr.setNodeAttribute(at + 1, 'format', { ...parent.attrs.format, pageBreakBefore: true })
    dispatch(tr.setSelection(TextSelection.create(tr.doc, at + 2)).scrollIntoView())
  }
  return true
}

/** Where the text goes on that stands here: a paragraph that goes when its deletion is accepted would take the new page with it. */
function behindDeleted($at: ResolvedPos): number {
  const { nodeAfter: next, parent } = $at
  if (next && isDeleted(next)) return behindDeleted($at.doc.resolve($at.pos + next.nodeSize))
  const $end = next || parent.attrs.change?.kind !== 'del' ? undefined : $at.doc.resolve($at.after())
  return $end?.nodeAfter?.isTextblock ? behindDeleted($at.doc.resolve($end.pos + 1)) : $at.pos
}

/**
 * Keys that lead to a picture or a chart select it. Text that is then written begins a line of its own, or the picture would be lost: above
 * the first block of a text, which could have none there otherwise, and below all others.
 */
export function writeBesideBlock(text: string): Command {
  return (state, dispatch) => {
    const { doc, selection, schema, tr } = state
    if (!(selection instanceof NodeSelection) || !/^(?:picture|kept)$/.test(selection.node.type.name)) return false
    const { $from } = selection
    // Of a table of contents only the first line is selected.
    const $to = doc.resolve(contentsAt(state)?.to ?? selection.to)
    const isFirst = $from.index() === 0 && $to.nodeAfter !== null && $to.nodeAfter.type.name !== 'stories'
    const at = isFirst ? $from.pos : $to.pos
    tr.insert(at, schema.node('paragraph'))
    dispatch?.(
      tr
        .setSelection(TextSelection.create(tr.doc, at + 1))
        .insertText(text)
        .scrollIntoView(),
    )
    return true
  }
}

/** The browser only knows the blocks near the screen, so the far ends are ours. */
export function goToEnd(end: 'start' | 'end', extend: boolean): Command {
  return (state, dispatch) => {
    const { doc, selection, tr } = state
    const part = partAt(selection.$head)
    const [$end, direction] = end === 'start' ? [doc.resolve(part.from), 1] : [doc.resolve(part.to), -1]
    const first = Selection.near($end, direction)
    // Nothing can be written where the page only shows a block.
    const isShown = first instanceof NodeSelection && first.node.type.name === 'kept'
    const target = (isShown && Selection.findFrom($end, direction, true)) || first
    dispatch?.(tr.setSelection(extend ? TextSelection.between(selection.$anchor, target.$head) : target).scrollIntoView())
    return true
  }
}
