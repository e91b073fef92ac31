// The fields of forms that older programs made: a press ticks a box, and a list or a text is asked for below it. Each is one piece of the
// text, which shows what was filled in.

import type { Node } from 'prosemirror-model'
import { NodeSelection, Plugin, TextSelection, type Command, type EditorState } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import {
  editFirst,
  element,
  firstElement,
  firstTag,
  firstTagAttr,
  hasTag,
  intAttr,
  readAttr,
  startTagOf,
  startTags,
  withoutElements,
} from '../../../../main/office-graphics/markup'
import { withResult } from '../../records/field-xml'
import type { PieceFields } from '../../records/runs'

export interface FormField {
  kind: 'box' | 'list' | 'text'
  /** What its maker called it. */
  name: string
  text: string
  items: readonly string[]
  /** Of a text. */
  mostLetters?: number
}

const BOX_SIGNS = ['\u2610', '\u2612'] as const

export function formFields(): Plugin {
  return new Plugin({
    props: {
      handleClickOn: (view, _, node, at) => tick(view, node, at),
      handleKeyDown: (view, { key }) => {
        const { selection } = view.state
        return key === ' ' && selection instanceof NodeSelection && tick(view, selection.node, selection.from)
      },
    },
  })
}

function tick(view: EditorView, node: Node, at: number): boolean {
  const field = formFieldOf(node)
  if (!view.editable || field?.kind !== 'box') return false
  return answerField(at, BOX_SIGNS[field.text === BOX_SIGNS[0] ? 1 : 0])(view.state, view.dispatch)
}

export function formFieldOf({ attrs, type }: Node): FormField | undefined {
  if (type.name !== 'piece') return undefined
  const { text, fldBeginXml, fieldXml = fldBeginXml ?? '' } = attrs.fields as PieceFields
  const data = hasTag(fieldXml, 'w:ffData') ? firstElement(fieldXml, 'w:ffData')! : ''
  const name = firstTagAttr(data, 'w:name', 'w:val') ?? ''
  const items = startTags(data, 'w:listEntry').map(tag => readAttr(tag, 'w:val') ?? '')
  if (hasTag(data, 'w:checkBox')) return { kind: 'box', name, text, items }
  if (items.length > 0) return { kind: 'list', name, text, items }
  const mostLetters = intAttr(firstTag(data, 'w:maxLength'), 'w:val') || undefined
  return hasTag(data, 'w:textInput') ? { kind: 'text', name, text, items, mostLetters } : undefined
}

/** The selected one. */
export function formFieldHere({ selection }: EditorState): { field: FormField; at: number } | undefined {
  const field = selection instanceof NodeSelection ? formFieldOf(selection.node) : undefined
  return field && { field, at: selection.from }
}

/** It stays selected, so that keys go on from there. */
export function answerField(at: number, text: string): Command {
  return ({ doc, tr }, dispatch) => {
    const node = doc.nodeAt(at)!
    const made = answered(node, text)
    tr.replaceWith(at, at + node.nodeSize, made)
    // While changes are tracked, the old answer stands beside the new one.
    const place = tr.doc.nodeAt(at) === made ? at : undefined
    if (place !== undefined) tr.setSelection(NodeSelection.create(tr.doc, place))
    dispatch?.(tr)
    return true
  }
}

function answered(node: Node, text: string): Node {
  const { kind, items } = formFieldOf(node)!
  const { fieldXml = '', ...old } = node.attrs.fields as PieceFields
  const fields: PieceFields =
    kind === 'box'
      ? { ...old, text }
      : { ...old, text, fieldXml: kind === 'list' ? withChoice(fieldXml, items.indexOf(text)) : withResult(fieldXml, text) }
  return node.type.create({ fields }, undefined, node.marks)
}

/** The field with this answer; nothing for what is no field, or takes another one only. */
export function fieldWith(node: Node | null, text: string): Node | undefined {
  const field = node ? formFieldOf(node) : undefined
  if (!field || text.includes('\n') || text.length > (field.mostLetters ?? Infinity)) return undefined
  const choices: readonly string[] = { box: BOX_SIGNS, list: field.items, text: [text] }[field.kind]
  return choices.includes(text) ? answered(node!, text) : undefined
}

/** Where letters can be written everywhere, the next ones would take the place of the selected field with its answer. */
export const goBehindField: Command = (state, dispatch) => {
  if (!formFieldHere(state)) return false
  dispatch?.(state.tr.setSelection(TextSelection.create(state.doc, state.selection.to)))
  return true
}

/** Whether only the answer of a field has changed. */
export function isAnswered(old: Node | null, now: Node | null): boolean {
  const [before, after] = [old, now].map(node => (node ? formFieldOf(node) : undefined))
  return before !== undefined && before.kind === after?.kind && before.name === after.name
}

function withChoice(fieldXml: string, index: number): string {
  const chosen = element('w:result', { 'w:val': index })
  return editFirst(fieldXml, 'w:ddList', list => {
    const start = startTagOf(list)
    return start + chosen + withoutElements(list, 'w:result').slice(start.length)
  })
}
