/*
 * Puts two pictures over the same two columns, one with editAs "oneCell" and one with "twoCell",
 * and measures both after every column change. The first has to stay as wide as it was, while the
 * second follows the columns below it. The file is then saved and opened again, to see that the
 * moved end was written too.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../test/fakes/xlsx'
import type { Grid } from '../grid/grid'
import { sheetLines } from '../grid/sheet-lines'
import { insertLines, setLineLook } from '../model/edits/lines'
import type { Sheet, Workbook } from '../model/workbook'
import { growLines } from './grown-lines'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a picture that is to keep its size does so over wider, new and hidden columns, and others cover the same cells', async () => {
  const marker = (name: string, column: number): string =>
    `<xdr:${name}><xdr:col>${column}</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>${column}</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:${name}>`
  const logo = (editAs: string): string =>
    `<xdr:twoCellAnchor editAs="${editAs}">${marker('from', 1)}${marker('to', 3)}<xdr:sp><xdr:spPr/></xdr:sp><xdr:clientData/></xdr:twoCellAnchor>`
  const parts = {
    'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'drawing', '../drawings/drawing1.xml']),
    'xl/drawings/drawing1.xml': `<xdr:wsDr>${logo('oneCell')}${logo('twoCell')}</xdr:wsDr>`,
  }
  const path = desk.file('logo.xlsx', await buildXlsx({ sheets: { A: '<sheetData/><drawing r:id="rId1"/>' }, parts }))
  const editor = await openSheetsEditor(desk, path)
  const widthUnit = { digitPx: 7 }
  // Just these two members of a grid are given, and the cast hides that from the type check: code
  // behind growLines that reads another one gets undefined here.
  growLines(editor, { widthUnit, linesOf: (sheet: Sheet) => sheetLines(editor.book, sheet, widthUnit) } as unknown as Grid)
  const { sheetId } = editor.snapshot
  // The default is taken anew at each call, so the sheet is measured as it is after the latest
  // edit.
  const widths = ({ book, sheet } = editor): number[] => {
    const { columns } = sheetLines(book, sheet, widthUnit)
    const edge = (column: number, offset: number): number => columns.startOf(column) + offset / 9525
    return book.feature(sheet, 'drawings').map(({ anchor }) => edge(anchor.toColumn, anchor.toColumnOffset) - edge(anchor.fromColumn, 0))
  }
  const wider = (workbook: Workbook): Workbook => setLineLook(workbook, sheetId, 'columns', 1, 1, { size: 30 })
  // Both pictures reach from the start of column 1 to the start of column 3, so half of that is
  // one unchanged column.
  const column = widths()[0]! / 2
  // The changes add up. The numbers are what the "twoCell" picture covers: 30 digits of 7 px make
  // 210, the new column adds a plain one, and hiding column 1 takes the 210 away.
  const changes: [(workbook: Workbook) => Workbook, number][] = [
    [wider, 210 + column],
    [workbook => insertLines(workbook, sheetId, 'columns', 2, 1), 210 + 2 * column],
    [workbook => setLineLook(workbook, sheetId, 'columns', 1, 1, { isHidden: true }), 2 * column],
  ]
  for (const [change, covered] of changes) {
    editor.edit(change)
    expect(widths()).toEqual([2 * column, covered])
  }
  await saveSheetsEditor(editor)
  expect(widths(await openSheetsEditor(desk, path))).toEqual([2 * column, 2 * column])
})
