/*
 * Runs inserting and deleting of lines against small workbooks that are built in memory and opened
 * in an editor on a fake desk. A test selects cells, calls the editing function as a command
 * would, and then looks at the model, at the saved file or at both. Places in selections count
 * from 0, addresses and row numbers in the XML from 1. The desk is disposed of in `finally`, so
 * that a failed expectation leaves nothing open for the next test.
 */
import { expect, test } from 'vitest'
import { openSheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { filtersOf } from '../book/filters-now'
import { filterColumn, toggleFilter } from '../features/filters/filtering'
import { pageNow } from '../features/page-setup/page-now'
import { definedNames } from '../formula/defined-names'
import { withFeature } from '../model/edits/features'
import { cellSelection } from '../model/selection'
import { deleteSelected, insertIntoLists, insertSelected } from './rows-columns'

test('new rows and columns are as large as the one before them, where somebody has set that', async () => {
  const desk = await openSheetsDesk()
  try {
    // Only row 1 has `customHeight`. The 25 points of row 2 are a height without that mark, which
    // a new row must not take over.
    const rows = '<row r="1" ht="30" customHeight="1"><c r="A1"><v>1</v></c></row><row r="2" ht="25"><c r="A2"><v>2</v></c></row>'
    const columns = '<cols><col min="1" max="1" width="20" customWidth="1"/></cols>'
    const path = desk.file('high.xlsx', await buildXlsx({ sheets: { Fees: `${columns}<sheetData>${rows}</sheetData>` } }))
    const editor = await openSheetsEditor(desk, path)
    // The second one only fits its text.
    for (const [address, lines] of [
      ['A3', 'rows'],
      ['A2', 'rows'],
      ['B1', 'columns'],
    ] as const) {
      // One cell is selected, which would count as rows, so the kind of line is passed along.
      // Going from A3 to A2 keeps the first insertion from moving the row that the second one is
      // about.
      const area = parseA1Area(address)!
      editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
      insertSelected(editor, lines)
    }
    await saveSheetsEditor(editor)
    const sheet = (await readXlsxPart(path, 'xl/worksheets/sheet1.xml'))!
    // The row inserted at A3 follows row 2 and gets no height. The one inserted at A2 follows row
    // 1 and gets its 30, so exactly rows 1 and 2 have it.
    expect(Array.from(sheet.matchAll(/<row r="(\d)"[^>]* ht="30"/g), ([, row]) => row)).toEqual(['1', '2'])
    // Columns A and B may be written as one `col` or as two, and the attributes in either order.
    expect(sheet).toMatch(/<col [^>]*max="2"[^>]*width="20"|<col [^>]*width="20"[^>]*max="2"/)
  } finally {
    await desk.dispose()
  }
})

test('what the user has made of cells that go says so, and does not go on with those that come into their place', async () => {
  const desk = await openSheetsDesk()
  try {
    const rows = [1, 2, 3, 4, 5].map(row => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join('')
    const editor = await openSheetsEditor(desk, desk.file('rates.xlsx', await buildXlsx({ sheets: { Fees: rows } })))
    const { sheet, book } = editor
    const asked = { allowBlank: true, suppressDropdown: false, showInputMessage: false, showErrorMessage: true }
    const rule = { ...asked, ranges: [parseA1Area('C3:C9')!], ruleType: 'list', formulas: ['Fees!$A$3'] }
    // `A3` counts on from the first cell of the rule and `$A$5` is fixed, so the two must fare
    // differently when row 3 goes.
    const counting = { ...rule, ranges: [parseA1Area('D3:D9')!], ruleType: 'custom', formulas: ['A3>$A$5'] }
    const open = [
      { name: 'Rate', sqref: 'A3' },
      { name: 'Others', sqref: 'A3 A4:B5' },
    ]
    // Everything is put into the model by an edit, so it counts as made by the user and not as
    // rules that the file has.
    editor.edit(workbook => ({
      ...withFeature(withFeature(workbook, sheet.id, 'validation', [rule, counting]), sheet.id, 'editableRanges', open),
      names: [
        { name: 'Rate', formula: 'Fees!$A$3' },
        { name: 'All', formula: 'Fees!$A$1:$A$5' },
      ],
    }))
    editor.select({ active: { row: 2, column: 0 }, ranges: [parseA1Area('A3')!] })
    await deleteSelected(editor, 'rows')
    // `$A$3` lay wholly in the deleted row. `$A$1:$A$5` only loses one of its rows and shrinks.
    expect(definedNames(book).map(({ formula }) => formula)).toEqual(['#REF!', 'Fees!$A$1:$A$4'])
    // In the second rule `A3` stays, as it is told relative to the rule's first cell, while `$A$5`
    // moves up to `$A$4`.
    expect(book.feature(editor.sheet, 'validation').flatMap(({ formulas }) => formulas)).toEqual(['#REF!', 'A3>$A$4'])
    // "Rate" had no other cell and goes as a whole. "Others" loses its A3, and its A4:B5 moves up
    // to A3:B4.
    expect(book.feature(editor.sheet, 'editableRanges')).toEqual([{ name: 'Others', sqref: 'A3:B4' }])
  } finally {
    await desk.dispose()
  }
})

test('names, rules and printed areas of a file keep nobody from deleting their cells, and are shown as they are saved', async () => {
  const desk = await openSheetsDesk()
  try {
    const rows = [1, 2, 3].map(row => `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="D${row}"><v>1</v></c></row>`).join('')
    const list = '<dataValidation type="list" sqref="B2:B3"><formula1>$D$1:$D$3</formula1></dataValidation>'
    const colored =
      '<conditionalFormatting sqref="A1:A3"><cfRule type="expression" priority="1"><formula>$D1=1</formula></cfRule></conditionalFormatting>'
    const sheet = `<sheetData>${rows}</sheetData>${colored}<dataValidations count="1">${list}</dataValidations>`
    const name = (called: string, cells: string): string => `<definedName name="${called}">${cells}</definedName>`
    // Two printed areas, of which the first lies wholly in the column that goes. Only A1:A3 may be
    // left.
    const area = '<definedName name="_xlnm.Print_Area" localSheetId="0">Fees!$D$1:$D$3,Fees!$A$1:$A$3</definedName>'
    const names = `<definedNames>${area}${name('Paid', 'Fees!$D$1:$D$3')}${name('Months', 'Fees!$A$1:$E$1')}</definedNames>`
    const path = desk.file('paid.xlsx', await buildXlsx({ sheets: { Fees: sheet }, workbook: names }))
    const refusals: string[] = []
    const editor = await openSheetsEditor(desk, path, code => refusals.push(code))
    editor.select({ active: { row: 0, column: 3 }, ranges: [parseA1Area('D1')!] })
    await deleteSelected(editor, 'columns')
    await editor.calculation.accepted()
    await saveSheetsEditor(editor)
    const again = await openSheetsEditor(desk, path)
    // The open editor and the file read anew must answer the same, so what is shown after deleting
    // is also what was saved.
    for (const { book, sheet: now } of [editor, again]) {
      const formulas = [...book.feature(now, 'conditionalFormats'), ...book.feature(now, 'validation')].flatMap(rule => rule.formulas)
      expect(formulas).toEqual(['#REF!=1', '#REF!'])
      // "Paid" loses all of its cells. "Months" reached from A to E and now ends at D.
      expect(definedNames(book).map(({ formula }) => formula)).toEqual(['#REF!', 'Fees!$A$1:$D$1'])
      expect(pageNow(book, now).areas).toEqual([parseA1Area('A1:A3')])
    }
    expect(refusals).toEqual([])
  } finally {
    await desk.dispose()
  }
})

test('what is written into new rows between a list and its total counts, and one step takes the rows back', async () => {
  const desk = await openSheetsDesk()
  try {
    const rows = [1, 2, 3].map(row => `<row r="${row}"><c r="A${row}"><v>${row}</v></c></row>`).join('')
    const total = '<row r="4"><c r="A4"><f>SUM(A1:A3)</f><v>6</v></c></row>'
    const editor = await openSheetsEditor(desk, desk.file('fees.xlsx', await buildXlsx({ sheets: { Fees: rows + total } })))
    const before = editor.snapshot.workbook
    // Two separate stretches: one new row goes before row 2, within the list, and one before row
    // 4, between the list and its total.
    editor.select({ active: { row: 1, column: 0 }, ranges: [parseA1Area('A2')!, parseA1Area('A4')!] })
    await insertIntoLists(editor)
    const { book, sheet } = editor
    // The total has moved from row 4 to row 6. The new row 2 lies inside A1:A3 and widens it to
    // A1:A4; the new row 5 lies just after that, and only lengthening the sum takes it in.
    expect(book.formula(sheet, book.cell(sheet, { row: 5, column: 0 }).formula!)).toBe('SUM(A1:A5)')
    editor.undo()
    // `toBe` asks for the very same object: a single undo must go back past the rows, the carried
    // rules and the longer sum together.
    expect(editor.snapshot.workbook).toBe(before)
  } finally {
    await desk.dispose()
  }
})

test('nothing is typed into a row that a filter has just hidden, or that comes into the place of deleted ones', async () => {
  const desk = await openSheetsDesk()
  try {
    const rows = ['Privileged', 'No', 'Yes', 'No', 'Yes'].map(
      (text, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="inlineStr"><is><t>${text}</t></is></c></row>`,
    )
    const editor = await openSheetsEditor(desk, desk.file('mails.xlsx', await buildXlsx({ sheets: { Mails: rows.join('') } })))
    editor.select(cellSelection({ row: 1, column: 0 }))
    await toggleFilter(editor)
    await filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, 0, { colId: 0, values: ['Yes'] })
    // The filter hides rows 2 and 4, both "No". The active cell was in row 2 and moves on to row
    // 3, which has place 2.
    expect(editor.snapshot.selection.active.row).toBe(2)
    await deleteSelected(editor, 'rows')
    // With row 3 gone, the hidden "No" of row 4 comes to place 2, so the active cell moves on to
    // the "Yes" at place 3.
    expect(editor.snapshot.selection.active.row).toBe(3)
  } finally {
    await desk.dispose()
  }
})
