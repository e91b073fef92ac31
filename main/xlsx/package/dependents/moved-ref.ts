// The attribute "ref" of a tag that must have one.

import { rawAttr, setAttrs } from '../../../office-graphics/markup'
import { moveRefRange } from '../references/formula-references'
import type { SheetShifts } from '../references/shifts'

/** A range of which nothing is left stays as it is. */
export function withMovedRef(tag: string, shifts: SheetShifts): string {
  const ref = rawAttr(tag, 'ref')
  const moved = ref === undefined ? null : moveRefRange(ref, shifts)
  return moved === null || moved === ref ? tag : setAttrs(tag, { ref: moved })
}
