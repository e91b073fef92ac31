// What a protected document allows: some ways of changing it, or none. Buttons and menus ask beforehand; this is what holds.

import type { Node } from 'prosemirror-model'
import type { Transaction } from 'prosemirror-state'
import { AddMarkStep, DocAttrStep, RemoveMarkStep, ReplaceStep, type Step } from 'prosemirror-transform'
import type { ParsedDocx } from '../../../main/docx'
import { isAnswered } from './input/form-fields'
import { singleEdits } from './many-edits'
import { isDecision } from './tracking/settle-changes'

export type Freedom =
  | 'all'
  /** All changes are tracked, and who protects the document decides on them. */
  | 'tracked'
  | 'comments'
  /** Text in content controls, and what is filled into fields. */
  | 'forms'
  | 'none'

const FREEDOMS: Record<string, Freedom> = { trackedChanges: 'tracked', comments: 'comments', forms: 'forms' }

export function freedomOf(protection: ParsedDocx['protection']): Freedom {
  return protection?.enforced ? (FREEDOMS[protection.edit] ?? 'none') : 'all'
}

/** What to say where something is not allowed. */
export const PROTECTED: Readonly<Partial<Record<Freedom, 'readOnly' | 'onlyTracked' | 'onlyComments' | 'onlyForms'>>> = {
  none: 'readOnly',
  tracked: 'onlyTracked',
  comments: 'onlyComments',
  forms: 'onlyForms',
}

/** `isForm` tells of a block that stands in a content control as a whole. The protection itself may always be lifted. */
export function isAllowed(tr: Transaction, freedom: Freedom, isForm: (block: Node) => boolean): boolean {
  if (!tr.docChanged || freedom === 'all') return true
  if (freedom === 'tracked') return !isDecision(tr)
  const isAllowedStep = (step: Step, doc: Node): boolean => {
    if (step instanceof DocAttrStep) return step.attr === 'settings' || (step.attr === 'comments' && freedom === 'comments')
    return freedom === 'comments' ? isComment(step) : freedom === 'forms' && isInForm(step, doc, isForm)
  }
  return singleEdits(tr).every(({ step, doc }) => isAllowedStep(step, doc))
}

function isComment(step: Step): boolean {
  return (step instanceof AddMarkStep || step instanceof RemoveMarkStep) && step.mark.type.name === 'comment'
}

function isInForm(step: Step, doc: Node, isForm: (block: Node) => boolean): boolean {
  if (!(step instanceof ReplaceStep) || step.slice.openStart > 0 || step.slice.openEnd > 0) return false
  const [from, to] = [doc.resolve(step.from), doc.resolve(step.to)]
  if (!from.sameParent(to) || !from.parent.isTextblock) return false
  if (isForm(from.node(1))) return true
  if (step.slice.size === 1 && step.to === step.from + 1 && isAnswered(from.nodeAfter, step.slice.content.firstChild)) return true
  const controlOf = (node: Node): unknown => node.marks.find(({ type }) => type.name === 'control')?.attrs.controls
  const control =
    from.nodeAfter && step.from < step.to
      ? controlOf(from.nodeAfter)
      : from.marks().find(({ type }) => type.name === 'control')?.attrs.controls
  let isInside = control !== undefined
  doc.nodesBetween(step.from, step.to, node => {
    if (node.isInline && controlOf(node) !== control) isInside = false
  })
  step.slice.content.forEach(node => {
    if (controlOf(node) !== control) isInside = false
  })
  return isInside
}
