import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import type { Cell } from '../book/book'
import { readLast } from '../book/read-cells'
import { cellText } from './cell-text'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/** All letters are ten pixels wide. */
const measure = { width: (_: string, text: string) => text.length * 10, heights: () => ({ ascent: 10, descent: 2 }) }
const format = { separators: { decimal: '.', group: ',' } }

async function firstRow(row: string, styles: string): Promise<Cell[]> {
  const editor = await openSheetsEditor(desk, desk.file('a.xlsx', await buildXlsx({ sheets: { A: `<row r="1">${row}</row>` }, styles })))
  const area = { startRow: 0, startColumn: 0, endRow: 0, endColumn: 9 }
  for await (const { cells } of readLast(editor.book, editor.sheet, area)) return cells.map(({ cell }) => cell)
  return []
}

test('a part of a text that says nothing of its look has that of its cell, and decimals without room are rounded', async () => {
  const text = '<is><r><t>Hires</t></r><r><rPr><i/><sz val="9"/></rPr><t>1</t></r></is>'
  const cells = await firstRow(
    `<c r="A1" s="1" t="inlineStr">${text}</c><c r="B1"><v>31399.649999999998</v></c><c r="C1"><v>-1.005</v></c>`,
    '<fonts><font/><font><b/><sz val="18"/><color rgb="FF112233"/></font></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf fontId="1" applyFont="1"/></cellXfs>',
  )
  const shown = cells.map((cell, at) => cellText(cell, { measure, format, zoom: 1, room: [100, 70, 50][at]!, isWrapped: false }))
  const pieces = shown.flatMap(({ lines } = { lines: [], width: 0, height: 0 }) => lines.flatMap(line => line.pieces))
  expect(pieces.map(({ text, font, color }) => [text, font.split('px')[0], color])).toEqual([
    ['Hires', '700 24', '#112233'],
    ['1', 'italic 12', '#112233'],
    ['31399.7', expect.any(String), undefined],
    ['-1.01', expect.any(String), undefined],
  ])
})
