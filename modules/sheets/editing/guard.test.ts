/*
 * Asks refusalOf about a sheet whose B2:C3 is filled by one array formula, with areas that touch,
 * miss or cover it. The later checks build on the edits before them, which move the formula and
 * then clear it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { insertLines } from '../model/edits/lines'
import { clearContents } from './contents'
import { refusalOf } from './guard'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('what an array formula fills is changed as a whole, or not at all', async () => {
  const cells = '<row r="2"><c r="B2"><f t="array" ref="B2:C3">A1:A2*2</f><v>2</v></c><c r="C2"><v>2</v></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('array.xlsx', await buildXlsx({ sheets: { A: cells } })))
  const refusalIn = (...areas: string[]): unknown =>
    refusalOf(
      editor,
      areas.flatMap(area => parseA1Area(area) ?? []),
    )
  expect([refusalIn('C2'), refusalIn('B2'), refusalIn('A1:B9'), refusalIn('B2', 'B3:C3')]).toEqual(['array', 'array', 'array', 'array'])
  // B2, C2 and B3:C3 are judged together and leave no cell over; without C2, as above, one remains
  // and the change is refused.
  expect([refusalIn('A1:A9'), refusalIn('A1:C3'), refusalIn('B2', 'C2', 'B3:C3')]).toEqual([undefined, undefined, undefined])
  editor.edit(workbook => insertLines(workbook, editor.sheet.id, 'rows', 0, 2))
  // Two rows on top have moved the filled area to B4:C5, so C3 is outside it now.
  expect([refusalIn('C3'), refusalIn('C5')]).toEqual([undefined, 'array'])
  editor.select({ active: { row: 3, column: 1 }, ranges: [parseA1Area('B4:C5')!] })
  await clearContents(editor)
  expect(refusalIn('C5')).toBeUndefined()
})
