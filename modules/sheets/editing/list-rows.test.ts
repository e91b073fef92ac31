/*
 * Sorts a list of three rows by its first column, then reads back the formulas and the row
 * heights. It covers how references are rewritten when a row moves and that a fitted height goes
 * with its row.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { readRows } from '../book/read-cells'
import { fittedHeight } from './grown-lines'
import { sortArea } from './sort'

test('a sorted row goes on reading the same cells of other sheets, and its own on this one, and keeps its height', async () => {
  const desk = await openSheetsDesk()
  const formulas = ['Exhibits!B4+A1', '$A$4-A2', "'Fees'!A3*SUM(Exhibits!C1:C2)"]
  const heights = [90, 30, 60]
  // Column A gets 3, 2 and 1, so the ascending sort swaps the first and third rows and leaves the
  // second in place.
  const rows = formulas.map(
    (formula, at) =>
      `<row r="${at + 1}" ht="${heights[at]}"><c r="A${at + 1}"><v>${3 - at}</v></c><c r="B${at + 1}"><f>${formula}</f></c></row>`,
  )
  const path = desk.file('claim.xlsx', await buildXlsx({ sheets: { Fees: rows.join(''), Exhibits: '' } }))
  const editor = await openSheetsEditor(desk, path)
  await sortArea(editor, { startRow: 0, endRow: 2, startColumn: 0, endColumn: 1 }, [{ column: 0, isDescending: false }])
  const { book, sheet } = editor
  const found: string[] = []
  for await (const { cells } of readRows(editor, sheet, { startRow: 0, endRow: 2, startColumn: 1, endColumn: 1 })) {
    found.push(book.formula(sheet, cells[0]!.cell.formula!))
  }
  // 'Fees'!A3 names the sheet it stands on, so it follows its row to A1, while the references to
  // Exhibits stay as they were.
  expect(found).toEqual(['Fees!A1*SUM(Exhibits!C1:C2)', '$A$4-A2', 'Exhibits!B4+A3'])
  // Each in the height of its texts.
  expect([0, 1, 2].map(row => fittedHeight(editor, sheet, row))).toEqual([60, 30, 90])
  editor.close()
  await desk.dispose()
})
