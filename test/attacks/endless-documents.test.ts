// Documents that are made to take for ever are shown all the same.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Asked } from '../../modules/sheets/features/asked'
import { ConditionalLooks } from '../../modules/sheets/features/conditional-formats/looks'
import { openSheetsDesk, type SheetsDesk } from '../fakes/sheets-desk'
import { openSheetsEditor } from '../fakes/sheets-editor'
import { buildXlsx } from '../fakes/xlsx'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test.each([
  ['the same condition', () => 'A1&gt;1', 1],
  ['different ones', (at: number) => `A1&gt;${at}`, 100],
])('a cell with thousands of conditional formats asks for few: %s', async (_, formulaOf, most) => {
  const formats = Array.from(
    { length: 5_000 },
    (__, at) =>
      `<conditionalFormatting sqref="A1:XFD1048576"><cfRule type="expression" priority="${at + 1}"><formula>${formulaOf(at)}</formula></cfRule></conditionalFormatting>`,
  )
  const path = desk.file(`${most}.xlsx`, await buildXlsx({ sheets: { A: `<sheetData/>${formats.join('')}` } }))
  const editor = await openSheetsEditor(desk, path)
  const ask = vi.spyOn(editor.calculation, 'ask').mockResolvedValue(false)
  const asked = new Asked(editor, () => undefined)
  const looks = new ConditionalLooks(editor, asked)
  looks.looks(editor.sheet).at(5, 5)
  asked.request()
  expect(ask).toHaveBeenCalledTimes(most)
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ formula: 'F6>1' }))
})
