// The `dimension` of a worksheet, the area that its cells take up. Some readers look at no cell outside of it.

import { applySplices } from '../../../office-graphics/xml'
import type { CellArea } from '../../contract'
import { ElementFinder, attributeText, putChild, rawAttr, readRoot } from '../../../office-graphics/markup'
import { WORKSHEET_ORDER } from '../markup/schema-orders'
import { areaAround } from '../references/areas'
import { parseA1Area, toA1Address, toRef } from '../references/a1'
import { usedArea } from './positions'

/**
 * Grows the dimension over all cells, if those that may be new lie outside of it. It never shrinks: nobody minds a larger one.
 */
export function updateDimension(xml: string, changed: CellArea): string {
  if (changed.startRow > changed.endRow) return xml
  // Most changes lie inside of it, and it stands before the rows, of which there may be a great many.
  const head = xml.slice(0, xml.indexOf('<sheetData'))
  const element = new ElementFinder(head).next('dimension')
  const old = element && parseA1Area(rawAttr(xml.slice(element.from, element.contentFrom), 'ref') ?? '')
  if (old && toRef(areaAround([old, changed])) === toRef(old)) return xml
  const root = readRoot(xml)
  const used = root && usedArea(xml)
  if (!root || !used) return xml
  const area = old ? areaAround([old, used]) : { ...used, startRow: 0, startColumn: 0 }
  const isCell = area.startRow === area.endRow && area.startColumn === area.endColumn
  const ref = isCell ? toA1Address(area.startRow, area.startColumn) : toRef(area)
  return applySplices(xml, [putChild(xml, root, WORKSHEET_ORDER, 'dimension', `<dimension${attributeText('ref', ref)}/>`)])
}
