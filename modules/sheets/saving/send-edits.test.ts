import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { readLast } from '../book/read-cells'
import { sortArea } from '../editing/sort'
import { saveRequest } from '../model/save-request'
import { withEditsSent } from './send-edits'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const ROWS = 12_000
const LIST = { startRow: 0, endRow: ROWS - 1, startColumn: 0, endColumn: 2 }
const STYLES =
  '<fonts count="1"><font/></fonts><fills count="1"><fill/></fills><borders count="1"><border/></borders><cellXfs count="2"><xf/><xf numFmtId="4"/></cellXfs>'

test('a long list that was sorted is saved in its new order, with the formats that it had', async () => {
  // The formats of the last column go with their rows.
  const rows = Array.from({ length: ROWS }, (_, at) => {
    const [row, value] = [at + 1, ROWS - at]
    const text = `<c r="B${row}" t="inlineStr"><is><t>no. ${value}</t></is></c>`
    return `<row r="${row}"><c r="A${row}" s="1"><v>${value}</v></c>${text}<c r="C${row}" s="${value % 2}"><v>${value}</v></c></row>`
  })
  const path = desk.file('long.xlsx', await buildXlsx({ sheets: { A: rows.join('') }, styles: STYLES }))
  const editor = await openSheetsEditor(desk, path)
  await sortArea(editor, LIST, [{ column: 0, isDescending: false }])
  await editor.api.save(await withEditsSent(editor.api, saveRequest(editor.snapshot.workbook, editor.file)), true)
  editor.close()
  const saved = await openSheetsEditor(desk, path)
  const found: unknown[] = []
  for await (const { cells } of readLast(saved.book, saved.sheet, LIST))
    found.push(cells.map(({ cell }) => [cell.value, cell.style.numberFormat]))
  const amount = '#,##0.00'
  const expected = Array.from({ length: ROWS }, (_, at) => [
    [at + 1, amount],
    [`no. ${at + 1}`, undefined],
    [at + 1, at % 2 === 0 ? amount : undefined],
  ])
  expect(found).toEqual(expected)
  saved.close()
})
