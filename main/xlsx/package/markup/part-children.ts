// The children of a worksheet or workbook, which every feature changes through here. Only the root's own count: saved views
// (`customSheetViews`) hold page margins, breaks and filters of the same names.

import { putChild, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { R_NS } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import { WORKBOOK_ORDER, WORKSHEET_ORDER } from './schema-orders'

/** Takes the text of the child, undefined where there is none, and answers the new one; undefined takes the child away. */
type ChildEdit = (child: string | undefined) => string | undefined

/** A new child goes where the schema wants it. */
export function editWorksheetChild(xml: string, name: string, edit: ChildEdit): string {
  return editPart(xml, 'Worksheet', WORKSHEET_ORDER, name, edit)
}

export function editWorkbookChild(xml: string, name: string, edit: ChildEdit): string {
  return editPart(xml, 'Workbook', WORKBOOK_ORDER, name, edit)
}

function editPart(xml: string, part: string, order: readonly string[], name: string, edit: ChildEdit): string {
  const root = readRoot(xml)
  // A part that breaks off would come back unchanged, and the save would leave out what the user did.
  if (!root) throw new Error(`${part} has no closing element.`)
  const old = root.children.find(child => child.name === name)
  const child = edit(old && xml.slice(old.from, old.to)) ?? ''
  const splices = [putChild(xml, root, order, name, child)]
  // Programs that wrote no relationships may not have declared their prefix.
  const tag = xml.slice(root.from, root.contentFrom)
  if (child.includes(' r:') && rawAttr(tag, 'xmlns:r') === undefined) {
    splices.push({ from: root.from, to: root.contentFrom, insert: setAttrs(tag, { 'xmlns:r': R_NS }) })
  }
  return applySplices(xml, splices)
}
