// The way from field to field by the tab key: where nothing but a form can be filled in, and elsewhere from a field of an older program.

import type { Node } from 'prosemirror-model'
import { NodeSelection, Plugin, TextSelection, type Command, type Selection } from 'prosemirror-state'
import { bodyOf } from '../../model/stories'
import type { Range } from '../tracking/tracked-tables'
import { controlAt } from './controls'
import { formFieldHere, formFieldOf } from './form-fields'

export interface FormParts {
  isOnlyForm: (doc: Node) => boolean
  /** A block that stands in a content control as a whole. */
  isForm: (block: Node) => boolean
}

export function formSteps({ isOnlyForm, isForm }: FormParts): Plugin {
  return new Plugin({
    props: {
      handleKeyDown({ state, dispatch }, { key, shiftKey, ctrlKey, altKey, metaKey }) {
        if (key !== 'Tab' || ctrlKey || altKey || metaKey) return false
        const isProtected = isOnlyForm(state.doc)
        if (!isProtected && !formFieldHere(state)) return false
        toNextField(shiftKey ? -1 : 1, isProtected ? isForm : undefined)(state, dispatch)
        return true
      },
    },
  })
}

/**
 * Selects what is filled in there. After the last field comes the first one. Without `isForm` only fields of older programs count: the text of a
 * content control would be written over by the next tab.
 */
export function toNextField(direction: 1 | -1, isForm?: FormParts['isForm']): Command {
  return ({ doc, selection: { from, to }, tr }, dispatch) => {
    const fields = fieldsOf(doc, isForm)
    const holdsSelection = ([start, end]: Range): boolean => start <= from && to <= end
    const next =
      direction > 0
        ? (fields.find(field => field[0] >= from && !holdsSelection(field)) ?? fields[0])
        : (fields.findLast(field => field[1] <= to && !holdsSelection(field)) ?? fields.at(-1))
    if (!next) return false
    dispatch?.(tr.setSelection(selectionOf(doc, next)).scrollIntoView())
    return true
  }
}

function selectionOf(doc: Node, [from, to]: Range): Selection {
  const node = doc.nodeAt(from)
  return node && formFieldOf(node) ? NodeSelection.create(doc, from) : TextSelection.create(doc, from, to)
}

/** In the order of the text. */
function fieldsOf(doc: Node, isForm?: FormParts['isForm']): Range[] {
  const fields: Range[] = []
  doc.nodesBetween(0, bodyOf(doc).content.size, (node, at) => {
    if (!node.isTextblock) return true
    const before = fields.length
    node.forEach((child, offset) => {
      const from = at + 1 + offset
      if (from < (fields.at(-1)?.[1] ?? 0)) return
      const control = isForm && child.marks.some(({ type }) => type.name === 'control') ? controlAt(doc, from) : undefined
      if (control) fields.push([control.from, control.to])
      else if (formFieldOf(child)) fields.push([from, from + child.nodeSize])
    })
    const end = at + 1 + node.content.size
    if (fields.length === before && isForm?.(doc.resolve(end).node(1))) fields.push([at + 1, end])
    return false
  })
  return fields
}
