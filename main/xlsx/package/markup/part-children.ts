// The children of a worksheet or workbook, which every feature changes through here. Only the root's own count: saved views
// (`customSheetViews`) hold page margins, breaks and filters of the same names.

import { putChild, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { R_NS } from '../../../office-graphics/package'
import { applySplices } from '../../../office-graphics/xml'
import { WORKBOOK_ORDER, WORKSHEET_ORDER } from './schema-orders'

/** Takes the text of the child, undefined where there is none, and answers the new one; undefined takes the child away. */
type ChildEdit = (child: string | undefined) => string | undefined

/** A new child goes where the schema wants it. It may name a relationship by "r:id". */
export function editWorksheetChild(xml: string, name: string, edit: ChildEdit): string {
  return editPart(xml, 'Worksheet', 'sheetData', WORKSHEET_ORDER, name, edit)
}

export function editWorkbookChild(xml: string, name: string, edit: ChildEdit): string {
  return editPart(xml, 'Workbook', 'sheets', WORKBOOK_ORDER, name, edit)
}

/** Refuses a part that breaks off or is of another kind, such as a sheet that is one chart: it would come back unchanged. */
function editPart(xml: string, part: string, content: string, order: readonly string[], name: string, edit: ChildEdit): string {
  const root = readRoot(xml)
  if (!root) throw new Error(`${part} has no closing element.`)
  if (!root.children.some(child => child.name === content)) throw new Error(`${part} has no ${content} element.`)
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
