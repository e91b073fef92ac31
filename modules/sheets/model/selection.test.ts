/*
 * Runs `withWholeCell` over three merged areas and writes its result as "active in range", to be
 * compared with the third text of each row.
 */
import { expect, test } from 'vitest'
import { LAST_ROW } from '../../../main/xlsx/contract'
import { parseA1Area, toA1Address } from '../../../main/xlsx/package'
import { areaText, withWholeCell } from './selection'

test('whoever types never does so into the covered part of a merged cell', () => {
  const merged = ['A1:D1', 'A3:A5', 'B7:C8'].map(area => parseA1Area(area)!)
  const column = (at: number) => ({ startRow: 0, endRow: LAST_ROW, startColumn: at, endColumn: at })
  // For A4 in A4:D4 the merged A3:A5 starts outside the range, and A6 below it is outside too, so
  // the step to the right gives B4.
  for (const [active, range, now] of [
    ['B2', 'B2:B9', 'B2 in B2:B9'],
    ['C1', 'A1:D1', 'A1 in A1:D1'],
    ['C8', 'B7:C8', 'B7 in B7:C8'],
    // A column below a title, and a row beside a merged column.
    ['B1', column(1), 'B2 in B:B'],
    ['A4', 'A4:D4', 'B4 in A4:D4'],
    ['C8', 'C8:C8', 'B7 in B7:C8'],
    ['B7', 'B7:B7', 'B7 in B7:C8'],
  ] as const) {
    const { startRow, startColumn } = parseA1Area(active)!
    const ranges = [typeof range === 'string' ? parseA1Area(range)! : range]
    const selection = withWholeCell({ active: { row: startRow, column: startColumn }, ranges }, merged)
    expect(`${toA1Address(selection.active.row, selection.active.column)} in ${areaText(selection.ranges[0]!)}`).toBe(now)
  }
})
