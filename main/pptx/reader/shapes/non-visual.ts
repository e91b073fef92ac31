// The names and ids that elements carry in a block of their own kind.

import { at, flagAttr, nameOf, type XNode } from '../../../office-graphics/xml'

const NV_PR_KEYS = new Map<string | undefined, string>([
  ['p:sp', 'p:nvSpPr'],
  ['p:pic', 'p:nvPicPr'],
  ['p:grpSp', 'p:nvGrpSpPr'],
  ['p:graphicFrame', 'p:nvGraphicFramePr'],
  ['p:cxnSp', 'p:nvCxnSpPr'],
])

/** The `p:cNvPr` of an element; `{}` for elements of other kinds. */
export function nonVisualOf(element: XNode): XNode {
  const block = NV_PR_KEYS.get(nameOf(element))
  return block ? at(element, block, 'p:cNvPr') : {}
}

export function isHiddenElement(element: XNode): boolean {
  return flagAttr(nonVisualOf(element), 'hidden') === true
}
