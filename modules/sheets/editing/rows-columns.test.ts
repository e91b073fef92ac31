import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { definedNames } from '../formula/defined-names'
import { withFeature } from '../model/edits/features'
import { deleteSelected } from './rows-columns'

test('what the user has made of cells that go says so, and does not go on with those that come into their place', async () => {
  const desk = await openSheetsDesk()
  try {
    const rows = [1, 2, 3, 4, 5].map(row => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join('')
    const editor = await openSheetsEditor(desk, desk.file('rates.xlsx', await buildXlsx({ sheets: { Fees: rows } })))
    const { sheet, book } = editor
    const asked = { allowBlank: true, suppressDropdown: false, showInputMessage: false, showErrorMessage: true }
    const rule = { ...asked, ranges: [parseA1Area('C3:C9')!], ruleType: 'list', formulas: ['Fees!$A$3'] }
    const counting = { ...rule, ranges: [parseA1Area('D3:D9')!], ruleType: 'custom', formulas: ['A3>$A$5'] }
    editor.edit(workbook => ({
      ...withFeature(workbook, sheet.id, 'validation', [rule, counting]),
      names: [
        { name: 'Rate', formula: 'Fees!$A$3' },
        { name: 'All', formula: 'Fees!$A$1:$A$5' },
      ],
    }))
    editor.select({ active: { row: 2, column: 0 }, ranges: [parseA1Area('A3')!] })
    await deleteSelected(editor, 'rows')
    expect(definedNames(book).map(({ formula }) => formula)).toEqual(['#REF!', 'Fees!$A$1:$A$4'])
    expect(book.feature(editor.sheet, 'validation').flatMap(({ formulas }) => formulas)).toEqual(['#REF!', 'A3>$A$4'])
  } finally {
    await desk.dispose()
  }
})
