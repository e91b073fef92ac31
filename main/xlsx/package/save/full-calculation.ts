// Every saved workbook asks to be calculated when it is opened: its new formulas have no results yet. When they all have, it says so
// too: no program minds, and this one then knows that what it cannot calculate itself is right as it is stored.

import { applySplices } from '../../../office-graphics/xml'
import { putChild, rawAttr, readRoot, setAttrs } from '../../../office-graphics/markup'
import { WORKBOOK_ORDER } from '../markup/schema-orders'

export function ensureFullCalcOnLoad(workbookXml: string, hasAllResults = false): string {
  const root = readRoot(workbookXml)
  const old = root?.children.find(child => child.name === 'calcPr')
  if (!root?.children.some(child => child.name === 'sheets')) return workbookXml
  const wanted = { fullCalcOnLoad: 1, calcCompleted: hasAllResults ? 1 : null }
  if (!old) return applySplices(workbookXml, [putChild(workbookXml, root, WORKBOOK_ORDER, 'calcPr', setAttrs('<calcPr/>', wanted))])
  const tag = workbookXml.slice(old.from, old.contentFrom)
  const isAsWanted = rawAttr(tag, 'fullCalcOnLoad') === '1' && rawAttr(tag, 'calcCompleted') === (hasAllResults ? '1' : undefined)
  return isAsWanted ? workbookXml : applySplices(workbookXml, [{ from: old.from, to: old.contentFrom, insert: setAttrs(tag, wanted) }])
}
