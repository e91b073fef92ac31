// Pivot tables: where a sheet shows one, and where its data comes from. A program that fills a pivot table again writes to the
// place that its part names, over whatever has moved there.

import { decodeXmlEntities, applySplices } from '../../../office-graphics/xml'
import { ElementFinder, rawAttr, setAttrs } from '../../../office-graphics/markup'
import { moveRefRange, type ShiftContext } from '../references/formula-references'
import type { SheetShifts } from '../references/shifts'

export function isPivotCacheDefinition(path: string): boolean {
  return /(^|\/)pivotCacheDefinition[^/]*\.xml$/.test(path)
}

export function shiftPivotTable(xml: string, shifts: SheetShifts): string {
  return moveRefs(xml, 'location', () => shifts)
}

export function shiftPivotSource(xml: string, { sheets }: ShiftContext): string {
  return moveRefs(xml, 'worksheetSource', tag => sheets.get(decodeXmlEntities(rawAttr(tag, 'sheet') ?? '')))
}

/** A range of which nothing is left stays: the part cannot be without one. */
function moveRefs(xml: string, element: string, shiftsOf: (tag: string) => SheetShifts | undefined): string {
  const splices = Array.from(new ElementFinder(xml).all(element)).flatMap(({ from, contentFrom }) => {
    const tag = xml.slice(from, contentFrom)
    const ref = rawAttr(tag, 'ref')
    const shifts = shiftsOf(tag)
    const moved = ref === undefined || !shifts ? null : moveRefRange(ref, shifts)
    return moved === null || moved === ref ? [] : [{ from, to: contentFrom, insert: setAttrs(tag, { ref: moved }) }]
  })
  return applySplices(xml, splices)
}
