// Formats of characters: set on what is selected, or for what is typed next.

import type { Mark, Node, Schema } from 'prosemirror-model'
import type { Command, EditorState, Transaction } from 'prosemirror-state'
import type { CharacterFormat } from '../../../main/docx'
import type { DocumentLook } from '../look/document-look'
import { formatOf } from '../records/runs'

export type TextChange = { [Field in keyof CharacterFormat]?: CharacterFormat[Field] | undefined }
export type Toggle = 'bold' | 'italic' | 'underline' | 'strike'

/** A field that is undefined goes back to what the style says. */
export function setTextFormat(change: TextChange): Command {
  return changeText(format => ({ ...format, ...change }))
}

/** On unless all of the selection has it. What the style has is switched off explicitly. */
export function toggleText(field: Toggle, look: DocumentLook): Command {
  return (state, dispatch, view) => {
    const isOn = !isAll(state, look, field)
    return changeText((format, paragraph) => {
      const isOfStyle = Boolean(look.styleText(paragraph.attrs.styleId)[field])
      return { ...format, [field]: isOn === isOfStyle ? undefined : isOn }
    })(state, dispatch, view)
  }
}

export const clearTextFormat: Command = changeText(({ cs, rtl }) => ({ cs, rtl }))

export function setFont(family: string): Command {
  return setTextFormat({ font: family, fontAscii: family, themeRFonts: undefined, eaSlotEmpty: undefined })
}

export function setColour(hex: string | undefined): Command {
  return setTextFormat({ color: hex, derivedColor: undefined })
}

/** What was switched on for the next letters stays so while other commands change their paragraph. */
export function keepNextFormat(tr: Transaction, { storedMarks, selection: { $from } }: EditorState): void {
  if (!storedMarks || tr.storedMarksSet || !tr.docChanged) return
  const { selection } = tr
  const isSamePlace = selection.empty && selection.$from.parentOffset === $from.parentOffset
  if (isSamePlace && selection.$from.parent.content.eq($from.parent.content)) tr.setStoredMarks(storedMarks)
}

/** Whether all of the selected text has it, or what is typed next will. */
export function isAll(state: EditorState, look: DocumentLook, field: Toggle): boolean {
  const { doc, selection } = state
  let isOn = shownFormat(state, look)[field] === true
  for (const { $from, $to } of selection.ranges) {
    if (!isOn) return false
    doc.nodesBetween($from.pos, $to.pos, (node, _, parent) => {
      if (node.isText) isOn &&= (look.themed(formatOf(node.marks))[field] ?? look.styleText(parent!.attrs.styleId)[field]) === true
      return isOn && !node.attrs.isLocked
    })
  }
  return isOn
}

/** The format at the start of the selection, with that of the paragraph's style where it says nothing itself. */
export function shownFormat(state: EditorState, look: DocumentLook): CharacterFormat {
  const { $from } = state.selection
  const paragraph = $from.parent
  const marks = firstSelected(state)?.marks ?? state.storedMarks ?? $from.marks()
  return { ...(look.styleText(paragraph.isTextblock ? paragraph.attrs.styleId : null) as CharacterFormat), ...look.themed(formatOf(marks)) }
}

function firstSelected({ doc, selection }: EditorState): Node | undefined {
  let first: Node | undefined
  doc.nodesBetween(selection.from, selection.to, (node, at) => {
    if (!first && !selection.empty && node.isInline && at + node.nodeSize > selection.from) first = node
    return !first
  })
  return first
}

/** As `setTextFormat`, for words that nobody has selected. */
export function formatWords(tr: Transaction, from: number, to: number, change: TextChange): void {
  formatBetween(tr, from, to, marks => formatMark(tr.doc.type.schema, { ...formatOf(marks), ...change }))
}

function changeText(change: (format: CharacterFormat, paragraph: Node) => TextChange): Command {
  return (state, dispatch) => {
    const { selection, schema, tr } = state
    const changed = (marks: readonly Mark[], paragraph: Node): Mark | undefined => formatMark(schema, change(formatOf(marks), paragraph))
    if (selection.empty) {
      const { $from } = selection
      if (!$from.parent.isTextblock) return false
      const marks = state.storedMarks ?? $from.marks()
      const mark = changed(marks, $from.parent)
      const others = marks.filter(other => other.type.name !== 'format')
      dispatch?.(tr.setStoredMarks(mark ? mark.addToSet(others) : others))
      return true
    }
    for (const { $from, $to } of selection.ranges) formatBetween(tr, $from.pos, $to.pos, changed)
    dispatch?.(tr)
    return true
  }
}

function formatMark(schema: Schema, change: TextChange): Mark | undefined {
  const format = Object.fromEntries(Object.entries(change).filter(([, value]) => value !== undefined))
  return Object.keys(format).length > 0 ? schema.mark('format', { format }) : undefined
}

function formatBetween(
  tr: Transaction,
  start: number,
  end: number,
  changed: (marks: readonly Mark[], paragraph: Node) => Mark | undefined,
): void {
  tr.doc.nodesBetween(start, end, (node, at, parent) => {
    if (!node.isInline) return !node.attrs.isLocked
    const [from, to] = [Math.max(start, at), Math.min(end, at + node.nodeSize)]
    const mark = changed(node.marks, parent!)
    if (mark) tr.addMark(from, to, mark)
    else tr.removeMark(from, to, tr.doc.type.schema.marks.format)
    return false
  })
}
