// What a saved workbook tells a program that does not calculate.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { editCells } from '../model/edits/cells'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('results are stored as they are, without what their format shows around them', async () => {
  const styles =
    '<numFmts count="1"><numFmt numFmtId="170" formatCode="_-* #,##0.00_-;-* #,##0.00_-;_-* &quot;-&quot;??_-;_-@_-"/></numFmts>' +
    '<fonts><font/></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf numFmtId="170" applyNumberFormat="1"/></cellXfs>'
  const formulas = ['IF(A1=1,&quot;paid&quot;,&quot;open&quot;)', 'A1/(A1-2)', 'A1=2', 'A1&amp;&quot;&quot;'].map(
    (formula, at) => `<c r="${'BCDE'[at]}1" s="1"><f>${formula}</f></c>`,
  )
  const sheets = { A: `<row r="1"><c r="A1"><v>1</v></c>${formulas.join('')}</row>` }
  const path = desk.file('fees.xlsx', await buildXlsx({ sheets, styles }))
  const editor = await openSheetsEditor(desk, path)
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 0, column: 0, content: { value: 2 } }]))
  await saveSheetsEditor(editor)
  editor.close()
  const reopened = await openSheetsEditor(desk, path)
  const { sessionId, sheets: saved } = reopened.file
  const { cells } = await reopened.api.readFormulaCells({ sessionId, sheetId: saved[0]!.id })
  expect(cells.map(({ value }) => value)).toEqual(['open', '#DIV/0!', true, '2'])
  reopened.close()
})
