// Content controls, with which forms and templates are filled in: a press selects what they ask for, or ticks a box, and what is written
// takes the place of the question.

import type { Mark, Node } from 'prosemirror-model'
import { Plugin, TextSelection, type Command } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { InlineControl } from '../../../../main/docx'
import { firstTag, hasTag, rawAttr, readAttr, startTags } from '../../../../main/office-graphics/markup'
import { isDeleted } from '../../model/live-text'
import { BLANKS } from '../../records/runs'
import { textWay } from '../text-way'

export interface ControlHere {
  control: InlineControl
  from: number
  to: number
  /** What it holds now. */
  text: string
}

/** The two signs of a box where its control does not name others. */
const TICKED = '2612'
const EMPTY = '2610'

/** Where only forms can be filled in, a control that has lost its text could never get another one. */
export function formControls(isOnlyForm: (doc: Node) => boolean): Plugin {
  return new Plugin({
    appendTransaction(transactions, before, { schema, tr }) {
      const way = isOnlyForm(before.doc) ? textWay(transactions) : undefined
      const here = way && controlAt(before.doc, before.selection.from)
      if (!here || way.map(here.from, -1) < way.map(here.to, 1)) return null
      const at = way.map(here.from)
      tr.insert(at, schema.text(BLANKS, before.doc.nodeAt(here.from)!.marks))
      return tr.setSelection(TextSelection.create(tr.doc, at, at + BLANKS.length))
    },
    props: {
      handleClick(view, _, { target }) {
        const here = view.editable ? pressedControl(view, target) : undefined
        if (!here) return false
        const sign = otherSign(here)
        if (sign !== undefined) return setControl(here, sign)(view.state, view.dispatch)
        if (!asks(here)) return false
        view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, here.from, here.to)).setMeta('pointer', true))
        return true
      },
      handleTextInput({ state, dispatch }, from, to, text) {
        const { doc, storedMarks } = state
        // Whoever has come to a box by keys ticks it so.
        const box = text === ' ' && from < to ? controlAt(doc, from) : undefined
        const sign = box?.from === from && box.to === to ? otherSign(box) : undefined
        if (sign !== undefined) return setControl(box!, sign)(state, dispatch)
        const isInside = doc.resolve(from).marksAcross(doc.resolve(to)) ?? storedMarks ?? []
        const here = isInside.some(isControl) ? controlAt(doc, from) : undefined
        return here !== undefined && asks(here) && setControl(here, text)(state, dispatch)
      },
    },
  })
}

export function pressedControl(view: EditorView, target: EventTarget | null): ControlHere | undefined {
  const element = (target as Element).closest('.control')
  return element ? controlAt(view.state.doc, view.posAtDOM(element, 0)) : undefined
}

/** The one behind the place, or before it. */
export function controlAt(doc: Node, place: number): ControlHere | undefined {
  const $place = doc.resolve(place)
  const mark = [$place.nodeAfter, $place.nodeBefore].flatMap(node => node?.marks.find(isControl) ?? [])[0]
  if (!mark) return undefined
  const parts: { from: number; to: number; text: string }[] = []
  $place.parent.forEach((node, offset) => {
    const from = $place.start() + offset
    if (mark.isInSet(node.marks)) parts.push({ from, to: from + node.nodeSize, text: isDeleted(node) ? '' : (node.text ?? '') })
  })
  const [control] = (mark.attrs.controls as readonly InlineControl[]).slice(-1)
  return { control: control!, from: parts[0]!.from, to: parts.at(-1)!.to, text: parts.map(({ text }) => text).join('') }
}

/** The control that asks for something right behind the place, but for blanks: "Name:" and its field. */
export function questionBehind(doc: Node, place: number): ControlHere | undefined {
  const { parent, parentOffset } = doc.resolve(place)
  const [blanks] = /^\s*/.exec(parent.textBetween(parentOffset, parent.content.size, '', '-'))!
  const here = controlAt(doc, place + blanks.length)
  return here && here.from === place + blanks.length && asks(here) ? here : undefined
}

/** The new text looks like its paragraph where it answers a question, and else as the old one did. */
export function setControl(here: ControlHere, text: string): Command {
  return ({ doc, schema, tr }, dispatch) => {
    const { marks } = doc.nodeAt(here.from)!
    const look = asks(here) ? marks.filter(({ type }) => type.name !== 'format') : marks
    tr.replaceWith(here.from, here.to, schema.text(text, look))
    dispatch?.(tr.setSelection(TextSelection.create(tr.doc, here.from + text.length)).scrollIntoView())
    return true
  }
}

/** What can be chosen; nothing for other controls. */
export function itemsOf({ control: { xml } }: ControlHere): string[] {
  if (!hasTag(xml, 'w:dropDownList') && !hasTag(xml, 'w:comboBox')) return []
  return startTags(xml, 'w:listItem').flatMap(tag => readAttr(tag, 'w:displayText') || readAttr(tag, 'w:value') || [])
}

/** What a list that takes nothing else offers, for those controls of a paragraph whose text is none of it. `at` is where the paragraph begins. */
export function notOffered(doc: Node, at: number): { text: string; items: string[] }[] {
  const found = new Map<number, { text: string; items: string[] }>()
  doc.nodeAt(at)!.forEach((node, offset) => {
    const here = node.marks.some(isControl) ? controlAt(doc, at + 1 + offset) : undefined
    if (!here || !hasTag(here.control.xml, 'w:dropDownList') || asks(here)) return
    const items = itemsOf(here)
    if (!items.includes(here.text)) found.set(here.from, { text: here.text, items })
  })
  return [...found.values()]
}

/** How its date is written; nothing for other controls. */
export function dateFormatOf({ control: { xml } }: ControlHere): { format: string; language: string } | undefined {
  if (!hasTag(xml, 'w:date')) return undefined
  const language = readAttr(firstTag(xml, 'w:lid'), 'w:val') ?? ''
  return {
    format: readAttr(firstTag(xml, 'w:dateFormat'), 'w:val') || 'dd/MM/yyyy',
    language: /^[a-z]{2,3}(?:-[a-z\d]{2,8})*$/i.test(language) ? language : 'en-GB',
  }
}

/** Whether the control holds no answer yet. */
export function asks({ control, text }: ControlHere): boolean {
  return hasTag(control.xml, 'w:showingPlcHdr') && text === control.text
}

/** The sign that a box does not show now. */
export function otherSign({ control: { xml }, text }: ControlHere): string | undefined {
  if (!hasTag(xml, 'w14:checkbox')) return undefined
  const signOf = (name: string, usual: string): string =>
    String.fromCharCode(parseInt(rawAttr(firstTag(xml, name), 'w14:val') ?? usual, 16) || parseInt(usual, 16))
  const ticked = signOf('w14:checkedState', TICKED)
  return text === ticked ? signOf('w14:uncheckedState', EMPTY) : ticked
}

function isControl({ type }: Mark): boolean {
  return type.name === 'control'
}
