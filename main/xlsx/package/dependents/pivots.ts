// Pivot tables: where a sheet shows one, and where its data comes from. A program that fills a pivot table again writes to the
// place that its part names, over whatever has moved there.

import { decodeXmlEntities } from '../../../office-graphics/xml'
import { rawAttr } from '../../../office-graphics/markup'
import { changeTags } from '../markup/change-tags'
import type { ShiftContext } from '../references/formula-references'
import type { SheetShifts } from '../references/shifts'
import { withMovedRef } from './moved-ref'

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
  return changeTags(xml, element, tag => {
    const shifts = shiftsOf(tag)
    return shifts ? withMovedRef(tag, shifts) : tag
  })
}
