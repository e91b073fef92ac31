/*
 * Checks `dataBlock` on small drawings in which `/` parts the rows and a blank is an empty cell,
 * and `extendTo` on a whole column. The helper turns a drawing into an `isFilled` answer and
 * counts the questions, so both the block found and the cost of finding it are tested.
 */
import { expect, test } from 'vitest'
import { dataBlock, extendTo } from './moves'
import { areaText, type Selection } from '../model/selection'
import { LAST_ROW } from '../../../main/xlsx/contract'

test('the cells of a list are those that touch each other, and no cell is asked for again and again', async () => {
  const blockIn = async (drawing: string, row: number, column: number): Promise<{ block: string; asked: number }> => {
    const lines = drawing.split('/')
    let asked = 0
    // The used area is as wide as the longest row. Cells that a shorter row lacks count as empty.
    const used = { startRow: 0, endRow: lines.length - 1, startColumn: 0, endColumn: Math.max(...lines.map(({ length }) => length)) - 1 }
    const block = await dataBlock({ row, column }, used, place => {
      asked++
      return /\S/.test(lines[place.row]?.[place.column] ?? '')
    })
    return { block: areaText(block), asked }
  }
  // Touching at a corner is enough: in the last drawing C3 joins A1:B2 only through B2, and D4
  // only through C3.
  for (const [drawing, row, column, block] of [
    ['x', 0, 0, 'A1'],
    ['xx x/xx  /    /xx', 0, 0, 'A1:B2'],
    ['  x/ x / x ', 2, 1, 'B1:C3'],
    ['x   /xx  /  x /   x', 0, 0, 'A1:D4'],
  ] as const)
    expect((await blockIn(drawing, row, column)).block, drawing).toBe(block)
  // Beside the list stands something else.
  const { block, asked } = await blockIn(`xx x${'/xx'.repeat(2_000)}`, 0, 1)
  expect(block).toBe('A1:B2001')
  // Column C is empty beside all 2001 rows. Asking for it from the top after each new row would
  // come to about two million questions.
  expect(asked).toBeLessThan(20_000)
})

test('whole columns stay whole when others are selected with them', () => {
  const column: Selection = { active: { row: 4, column: 2 }, ranges: [{ startRow: 0, endRow: LAST_ROW, startColumn: 2, endColumn: 2 }] }
  const ground = { merged: [] } as unknown as Parameters<typeof extendTo>[2]
  // The corner lies on the last row, so the area starts at row 1 again although the active cell is
  // C5.
  expect(extendTo(column, { row: LAST_ROW, column: 4 }, ground).ranges.map(areaText)).toEqual(['C:E'])
  // A corner on row 9 ends the whole column, and the area runs from the active cell.
  expect(extendTo(column, { row: 8, column: 4 }, ground).ranges.map(areaText)).toEqual(['C5:E9'])
})
