// Every saved workbook asks to be calculated when it is opened: its new formulas have no results yet.

import { applySplices } from '../../../office-graphics/xml'
import { putChild, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { WORKBOOK_ORDER } from '../markup/schema-orders'

export function ensureFullCalcOnLoad(workbookXml: string): string {
  const root = readRoot(workbookXml)
  const old = root?.children.find(child => child.name === 'calcPr')
  if (!root?.children.some(child => child.name === 'sheets')) return workbookXml
  if (!old) return applySplices(workbookXml, [putChild(workbookXml, root, WORKBOOK_ORDER, 'calcPr', '<calcPr fullCalcOnLoad="1"/>')])
  const tag = workbookXml.slice(old.from, old.contentFrom)
  if (rawAttr(tag, 'fullCalcOnLoad') === '1') return workbookXml
  return applySplices(workbookXml, [{ from: old.from, to: old.contentFrom, insert: setAttrs(tag, { fullCalcOnLoad: 1 }) }])
}
