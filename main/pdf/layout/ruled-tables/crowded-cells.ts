// A cell of a table holds text. One in which many texts stand apart is the area of a form.

import { rectHolds } from '../measures'
import type { ExtractedChar, IrTable } from '../records'
import { isItemLabel } from '../../labels'
import { groupIntoLines } from '../text'
import { splitIntoUnits } from '../units'

const LEAST_CROWDED = 20
const CROWDED_SHARE = 0.25
const ROW_PT = 3

/** `chars` are those in the tables. */
export function areCrowded(tables: readonly IrTable[], chars: readonly ExtractedChar[]): boolean {
  const cells = tables.flatMap(table => table.rows.flat())
  // The number of an item belongs to its text.
  const units = splitIntoUnits(groupIntoLines(chars)).filter(unit => !isItemLabel(unit.chars.map(char => char.text).join('')))
  const lines = new Set(
    units.map(({ box, baseline }) => {
      const cell = cells.findIndex(one => rectHolds(one.box, (box.x0 + box.x1) / 2, baseline + 1))
      return `${cell} ${Math.round(baseline / ROW_PT)}`
    }),
  )
  const crowded = units.length - lines.size
  return crowded >= LEAST_CROWDED && crowded >= CROWDED_SHARE * units.length
}
