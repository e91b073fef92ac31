// Formats that are changed while changes are tracked: the text and its paragraphs keep how they looked before.

import { Mark, type Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import { AddMarkStep, AttrStep, RemoveMarkStep, ReplaceAroundStep, type Step } from 'prosemirror-transform'
import type { CharacterFormat, RevisionInfo } from '../../../../main/docx'
import { formatOf } from '../../records/runs'
import type { FormatChange } from '../../model/schema'
import { isInsertedBy } from './change-records'

/** For edits that move no text, so that all places are the same before and after. */
export function withRecordedFormats(tr: Transaction, { doc: before }: EditorState, change: RevisionInfo): Transaction {
  for (const step of tr.steps.slice()) recordFormat(tr, before, step, change)
  return tr
}

/** Records a step that moves no text. */
export function recordFormat(tr: Transaction, before: Node, step: Step, change: RevisionInfo): void {
  if (step instanceof AddMarkStep || step instanceof RemoveMarkStep) {
    if (step.mark.type.name === 'format') recordText(tr, before, step.from, step.to, change)
  } else if (step instanceof ReplaceAroundStep) recordParagraph(tr, before, step.from, change)
  else if (step instanceof AttrStep) recordParagraph(tr, before, step.pos, change)
}

function recordText(tr: Transaction, before: Node, from: number, to: number, change: RevisionInfo): void {
  const { schema } = before.type
  const pieces: { from: number; to: number; format: CharacterFormat }[] = []
  before.nodesBetween(from, to, (old, at) => {
    if (!old.isInline) return true
    const [start, end] = [Math.max(from, at), Math.min(to, at + old.nodeSize)]
    tr.doc.nodesBetween(start, end, (node, place) => {
      if (!node.isInline) return true
      const format = isInsertedBy(change.author, node)
        ? formatOf(node.marks)
        : recordedFormat(formatOf(old.marks), formatOf(node.marks), change)
      pieces.push({ from: Math.max(start, place), to: Math.min(end, place + node.nodeSize), format })
      return false
    })
    return false
  })
  for (const { from: start, to: end, format } of pieces) {
    const mark = schema.mark('format', { format })
    if (
      !Mark.sameSet(
        [mark],
        tr.doc.nodeAt(start)!.marks.filter(({ type }) => type.name === 'format'),
      )
    ) {
      if (Object.keys(format).length > 0) tr.addMark(start, end, mark)
      else tr.removeMark(start, end, schema.marks.format)
    }
  }
}

/** What goes back to how it was is no change any more. */
function recordedFormat(before: CharacterFormat, now: CharacterFormat, change: RevisionInfo): CharacterFormat {
  const { rPrChange, rawRPr: _, ...old } = before
  const { rPrChange: __, ...next } = now
  const { rawRPr: ___, ...shown } = next
  const first = rPrChange?.old ?? old
  return isSame(shown, first) ? next : { ...next, rPrChange: rPrChange ?? { ...change, old: first } }
}

function recordParagraph(tr: Transaction, before: Node, at: number, change: RevisionInfo): void {
  const [old, now] = [before.nodeAt(at), tr.doc.nodeAt(at)]
  if (!old?.isTextblock || !now?.isTextblock) return
  // The first part of one that was split looks like the whole one again when that is rejected.
  const { change: own, source } = now.attrs
  if (own?.kind === 'ins' && own.author === change.author && source === null) return
  // What stands in a new row goes with it.
  const $at = tr.doc.resolve(at)
  const isInNewRow = Array.from({ length: $at.depth }, (_, depth) => $at.node(depth + 1)).some(
    ({ type, attrs }) => /^table_(?:row|cell)$/.test(type.name) && attrs.change?.kind === 'ins' && attrs.change.author === change.author,
  )
  if (isInNewRow) return
  const lookOf = ({ attrs: { styleId, list, format } }: Node): FormatChange['old'] => ({ styleId, list, format })
  if (isSame(lookOf(old), lookOf(now))) return
  const known = old.attrs.formatChange as FormatChange | null
  const first = known?.old ?? lookOf(old)
  const formatChange = isSame(first, lookOf(now)) ? null : (known ?? ({ ...change, old: first } satisfies FormatChange))
  if (!isSame(now.attrs.formatChange, formatChange)) tr.setNodeAttribute(at, 'formatChange', formatChange)
}

/** Whatever order the fields were set in. */
function isSame(one: unknown, other: unknown): boolean {
  const sorted = (_: string, value: unknown): unknown =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).toSorted(([a], [b]) => (a < b ? -1 : 1)))
      : value
  return JSON.stringify(one, sorted) === JSON.stringify(other, sorted)
}
