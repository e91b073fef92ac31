// Pivot tables: where a sheet shows one, and where its data comes from. A program that fills a pivot table again writes to the
// place that its part names, over whatever has moved there.

import { decodeXmlEntities } from '../../../office-graphics/xml'
import { rawAttr, setAttrs } from '../../../office-graphics/markup'
import { changeTags } from '../markup/change-tags'
import { parseA1Area } from '../references/a1'
import { moveRefRange, type ShiftContext } from '../references/formula-references'
import { StructuralShiftError, type SheetShifts } from '../references/shifts'
import { withMovedRef } from './moved-ref'

export function isPivotCacheDefinition(path: string): boolean {
  return /(^|\/)pivotCacheDefinition[^/]*\.xml$/.test(path)
}

/** A pivot table is always computed as a whole: other programs take a file for damaged whose pivot table has lost or won a column. */
export function shiftPivotTable(xml: string, shifts: SheetShifts): string {
  return changeTags(xml, 'location', tag => {
    const ref = rawAttr(tag, 'ref') ?? ''
    const moved = moveRefRange(ref, shifts)
    const [before, after] = [ref, moved ?? ''].map(range => {
      const area = parseA1Area(range)
      return area && `${area.endRow - area.startRow} ${area.endColumn - area.startColumn}`
    })
    if (before === after) return setAttrs(tag, { ref: moved })
    throw new StructuralShiftError(`A pivot table has computed the cells ${ref} — aborted.`, { code: 'pivot-cells' })
  })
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
