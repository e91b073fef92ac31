/*
 * Checks through the written XML that a picture's offset inside its column follows the width that
 * this column really has.
 */
import { expect, test } from 'vitest'
import type { OldSheet } from './old-formats'
import { writeDrawing } from './write-drawing'

test('a picture begins in the middle of its column, however wide the columns of the sheet usually are', () => {
  const corner = { column: 1, columnPart: 0.5, row: 0, rowPart: 0 }
  const offsetPx = (sheet: Partial<OldSheet>): number => {
    const xml = writeDrawing([{ picture: 0, from: corner, to: corner }], { columns: [], rows: new Map(), ...sheet } as unknown as OldSheet)
    return Number(/<xdr:colOff>(\d+)/.exec(xml)?.[1]) / 9525
  }
  const own = { first: 1, last: 1, width: 20 } as OldSheet['columns'][number]
  // Half of 64, 80 and 140 pixels: a column's own width wins over the sheet's default.
  expect([offsetPx({}), offsetPx({ defaultColumnWidth: 10 }), offsetPx({ defaultColumnWidth: 10, columns: [own] })]).toEqual([32, 40, 70])
})
