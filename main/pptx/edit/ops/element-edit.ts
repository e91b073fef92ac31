import type { SlideElement } from '../../model'
import { editElement } from '../elements/edit-element'
import type { EditOp, OpContext, OpResult } from '../script/edit-op'
import { ensure } from '../script/refusals'
import type { EditTarget } from '../script/targets'

export interface ElementEdit {
  /** The types of elements that it works on. */
  types: readonly SlideElement['type'][]
  /** What is said of all others. */
  refusal: string
  /** Nothing when the XML has no place for the edit. */
  edit: (xml: string) => string | undefined
  /** What the edit set, for the record. */
  after: unknown
}

/** Most ops on an element: a check of its type, and an edit of its XML. */
export function elementEdit(
  op: EditOp,
  { opened }: OpContext,
  { slide, el, group }: Pick<EditTarget, 'slide' | 'el' | 'group'>,
  { types, refusal, edit, after }: ElementEdit,
): () => OpResult {
  ensure(op, el && types.includes(el.type), refusal)
  return () => {
    ensure(op, editElement(opened, { slide, el, ...(group && { group }) }, edit), refusal)
    return { after }
  }
}

/** What is said of an element, or of a child that may be missing as well. */
export function refusalOf({ id, group }: Pick<EditTarget, 'id' | 'group'>, what: string): string {
  return group ? `no child "${id}" in group "${group.id}", or it ${what}.` : `element "${id}" ${what}.`
}
