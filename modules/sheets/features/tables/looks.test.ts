/*
 * Builds a one-column workbook of seven rows, lays a banded table over it, and checks which body
 * rows get a fill before and after a filter hides some. Row 0 is the header, so only rows 1 to 6
 * are asked about.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../../test/fakes/xlsx'
import { withFeature } from '../../model/edits/features'
import { addTable } from './add-table'
import { tableLooks } from './looks'

test('the rows that a filter leaves of a table take turns with their colours', async () => {
  const desk = await openSheetsDesk()
  const rows = Array.from({ length: 7 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c></row>`)
  const editor = await openSheetsEditor(desk, desk.file('rows.xlsx', await buildXlsx({ sheets: { A: rows.join('') } })))
  const area = { startRow: 0, endRow: 6, startColumn: 0, endColumn: 0 }
  await addTable(editor, { area, name: 'Events', style: 'TableStyleMedium2', bandedRows: true }, 'Column')
  const coloured = (): number[] => {
    const { at } = tableLooks(editor.book, editor.sheet)
    return [1, 2, 3, 4, 5, 6].filter(row => at(row, 0)?.style?.fillColor)
  }
  expect(coloured()).toEqual([1, 3, 5])
  const conditions = { columns: [], hiddenRows: new Set([2, 5]) }
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'filter', { range: area, conditions }))
  // With rows 2 and 5 hidden, rows 1, 3, 4 and 6 count 0, 1, 2 and 3, and the even counts get the
  // fill.
  expect(coloured().filter(row => !conditions.hiddenRows.has(row))).toEqual([1, 4])
  editor.close()
  await desk.dispose()
})
