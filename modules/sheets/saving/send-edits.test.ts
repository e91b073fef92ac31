import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { readRows } from '../book/read-cells'
import { sortArea } from '../editing/sort'
import { saveRequest } from '../model/save-request'
import { withEditsSent } from './send-edits'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const ROWS = 12_000
const LIST = { startRow: 0, endRow: ROWS - 1, startColumn: 0, endColumn: 0 }
const STYLES =
  '<fonts count="1"><font/></fonts><fills count="1"><fill/></fills><borders count="1"><border/></borders><cellXfs count="2"><xf/><xf numFmtId="4"/></cellXfs>'

test('a long list that was sorted is saved in its new order, with the formats that it had', async () => {
  const rows = Array.from({ length: ROWS }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}" s="1"><v>${ROWS - at}</v></c></row>`)
  const path = desk.file('long.xlsx', await buildXlsx({ sheets: { A: rows.join('') }, styles: STYLES }))
  const editor = await openSheetsEditor(desk, path)
  await sortArea(editor, LIST, [{ column: 0, isDescending: false }])
  await editor.api.save(await withEditsSent(editor.api, saveRequest(editor.snapshot.workbook, editor.file)), true)
  editor.close()
  const saved = await openSheetsEditor(desk, path)
  const found: unknown[] = []
  for await (const { cells } of readRows(saved.book, saved.sheet, LIST))
    found.push([cells[0]!.cell.value, cells[0]!.cell.style.numberFormat])
  expect(found).toEqual(Array.from({ length: ROWS }, (_, at) => [at + 1, '#,##0.00']))
  saved.close()
})
