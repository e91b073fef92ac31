/*
 * Moves cells within and between the sheets of small workbooks and checks what becomes of the
 * formulas, names, merges, tables, notes of protection and neighbours around them. The tests write
 * raw sheet XML into an xlsx, open it through one shared desk, call the move and then look at the
 * editor's book. Some also save and open the file anew, since a result that is right in memory
 * still has to be written out as XML. Places in the code count from 0 while the expected texts are
 * in A1 style, so row 4 and column 3 mean D5.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart, relationshipsXml } from '../../../test/fakes/xlsx'
import { parseA1Area, toRef } from '../../../main/xlsx/package'
import { readRows } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { definedNames } from '../formula/defined-names'
import { areaOf } from '../model/selection'
import { editCells } from '../model/edits/cells'
import { insertLines, removeLines } from '../model/edits/lines'
import type { Sheet } from '../model/workbook'
import { readLast } from '../book/read-cells'
import { csvText } from '../saving/csv-text'
import { moveCells, replacesOthers } from './move-cells'
import { copySheet } from './sheets'

/**
 * Shared by the tests, which therefore use file names of their own.
 */
let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('names and lists of allowed values go on reading cells that were moved to another sheet', async () => {
  // The list stands on C1, outside what is moved. Its cell stays on Data while the cells it reads
  // go, so its formula has to gain a sheet name.
  const list =
    '<dataValidations count="1"><dataValidation type="list" sqref="C1"><formula1>$A$1:$A$2</formula1></dataValidation></dataValidations>'
  const cells = '<sheetData><row r="1"><c r="A1"><v>1</v></c></row><row r="2"><c r="A2"><v>2</v></c></row></sheetData>'
  // Rate names a cell that moves, Other one that stays and must come out unchanged.
  const workbook =
    '<definedNames><definedName name="Rate">Data!$A$1</definedName><definedName name="Other">Data!$B$1</definedName></definedNames>'
  const path = desk.file('rates.xlsx', await buildXlsx({ sheets: { Data: cells + list, New: '' }, workbook }))
  const readBy = ({ book, sheet }: SheetsEditor): string[] => [
    ...definedNames(book).map(({ formula }) => formula),
    ...book.feature(sheet, 'validation').flatMap(({ formulas }) => formulas),
  ]
  const editor = await openSheetsEditor(desk, path)
  const [data, other] = editor.snapshot.workbook.sheets.map(({ id }) => id) as [string, string]
  // The target of a move is the sheet that is shown, so New has to be shown before its cells
  // arrive, and Data again before its validation is read.
  editor.showSheet(other)
  const area = areaOf({ row: 0, column: 0 }, { row: 1, column: 0 })
  await moveCells(editor, { sheetId: data, area }, { row: 4, column: 1 }, { isCopying: false, isInserting: false })
  editor.showSheet(data)
  // One move by four rows and one column: A1 becomes B5, and A1:A2 becomes B5:B6. The "$" marks
  // stay.
  const moved = ['New!$B$5', 'Data!$B$1', 'New!$B$5:$B$6']
  expect(readBy(editor)).toEqual(moved)
  await saveSheetsEditor(editor)
  expect(readBy(await openSheetsEditor(desk, path))).toEqual(moved)
})

test('only cells that hold something else are written over by moved ones', async () => {
  const editor = await openSheetsEditor(
    desk,
    desk.file(
      'over.xlsx',
      await buildXlsx({ sheets: { A: '<row r="1"><c r="A1"><v>5</v></c><c r="B1"><v>6</v></c><c r="D1" s="0"/></row>' } }),
    ),
  )
  // Moving A1:B1 to B1 lands on B1:C1, where B1 is taken along itself and C1 is empty, so nothing
  // else is lost. Row 2 dropped on row 1 would replace 5 and 6, unless it is inserted and pushes
  // them apart.
  for (const [from, to, isOver, isInserting] of [
    ['A1:A1', 'B1', true, false],
    ['A1:A1', 'D1', false, false],
    ['A1:B1', 'B1', false, false],
    ['A1:A1', 'A2', false, false],
    ['2:2', 'A1', true, false],
    ['2:2', 'A1', false, true],
  ] as const) {
    const { startRow: row, startColumn: column } = parseA1Area(to)!
    // The whole row is spelled out with its full width, because only whole rows can be inserted
    // between others.
    const area = from === '2:2' ? { startRow: 1, endRow: 1, startColumn: 0, endColumn: 16_383 } : parseA1Area(from)!
    expect([from, to, await replacesOthers(editor, area, { row, column }, { isCopying: false, isInserting })]).toEqual([from, to, isOver])
  }
  editor.close()
})

test('what is moved over the formulas that read it takes their place', async () => {
  // B1 and C1 read A1, and A3 adds up A1:A2, so the moves below hit formulas that are readers and
  // targets at once.
  const cells =
    '<row r="1"><c r="A1"><v>5</v></c><c r="B1"><f>A1*2</f><v>10</v></c><c r="C1"><f>A1+B1</f><v>15</v></c></row>' +
    '<row r="2"><c r="A2"><v>3</v></c></row><row r="3"><c r="A3"><f>SUM(A1:A2)</f><v>8</v></c></row>'
  // In the first case 5 replaces the formula in B1, and C1 turns from A1+B1 into B1+B1. The sum
  // keeps A1:A2, since just a part of that range has moved. In the second case the whole range
  // moves, but 3 lands on the sum itself. In the third the formula of B1 goes to C1 and reads its
  // operand at the new place, B1.
  for (const [from, to, after] of [
    ['A1:A1', 'B1', ',5,=B1+B1\n3\n=SUM(A1:A2)\n'],
    ['A1:A2', 'A2', ',=A2*2,=A2+B1\n5\n3\n'],
    ['A1:B1', 'B1', ',5,=B1*2\n3\n=SUM(A1:A2)\n'],
  ] as const) {
    // Opened anew for each case, as a move changes the cells the next one starts from.
    const editor = await openSheetsEditor(desk, desk.file('cut.xlsx', await buildXlsx({ sheets: { A: cells } })))
    const { startRow: row, startColumn: column } = parseA1Area(to)!
    await moveCells(
      editor,
      { sheetId: editor.sheet.id, area: parseA1Area(from)! },
      { row, column },
      { isCopying: false, isInserting: false },
    )
    const { book, sheet } = editor
    // Formulas are shown as text instead of their values, so that the rewritten references can be
    // compared.
    const shown = csvText(readRows(editor, sheet), {}, ({ value, formula }) =>
      formula ? `=${book.formula(sheet, formula)}` : String(value ?? ''),
    )
    expect(await shown, `${from} to ${to}`).toBe(after)
  }
})

test('merged cells go along as a whole, or stay', async () => {
  const cells =
    '<sheetData><row r="1"><c r="A1"><v>1</v></c></row></sheetData><mergeCells><mergeCell ref="A1:C1"/><mergeCell ref="C2:C3"/></mergeCells>'
  const path = desk.file('merged.xlsx', await buildXlsx({ sheets: { A: cells } }))
  const editor = await openSheetsEditor(desk, path)
  // C1:C9 cuts through A1:C1, which therefore stays, but holds C2:C3 as a whole. One row down and
  // two columns to the left, that one becomes A3:A4.
  const area = areaOf({ row: 0, column: 2 }, { row: 8, column: 2 })
  const merged = ({ book, sheet }: SheetsEditor): string[] => book.feature(sheet, 'merges').map(one => toRef(one))
  await moveCells(editor, { sheetId: editor.sheet.id, area }, { row: 1, column: 0 }, { isCopying: false, isInserting: false })
  expect(merged(editor)).toEqual(['A1:C1', 'A3:A4'])
  await saveSheetsEditor(editor)
  expect(merged(await openSheetsEditor(desk, path))).toEqual(['A1:C1', 'A3:A4'])
})

test('a table that is moved as a whole goes on being one, with its filter, its totals and the formulas that read it', async () => {
  const text = (place: string, words: string): string => `<c r="${place}" t="inlineStr"><is><t>${words}</t></is></c>`
  const rows =
    `<row r="1">${text('A1', 'Client')}${text('B1', 'Fee')}</row><row r="2">${text('A2', 'Silva')}<c r="B2"><v>5</v></c></row>` +
    '<row r="3"><c r="B3"><f>SUBTOTAL(109,Fees[Fee])</f><v>5</v></c></row><row r="9"><c r="A9"><f>SUM(Fees[Fee])</f><v>5</v></c></row>'
  // The same builder makes the part that is put in and the one expected back, so nothing but the
  // three ranges may differ after saving.
  const table = (ref: string, filtered: string, sorted: string): string =>
    `<table id="1" name="Fees" displayName="Fees" ref="${ref}" totalsRowCount="1"><autoFilter ref="${filtered}"/><sortState ref="${sorted}"/>` +
    '<tableColumns><tableColumn id="1" name="Client"/><tableColumn id="2" name="Fee"/></tableColumns></table>'
  const path = desk.file(
    'table.xlsx',
    await buildXlsx({
      sheets: { A: `<sheetData>${rows}</sheetData><tableParts><tablePart r:id="rId1"/></tableParts>` },
      parts: {
        'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
        'xl/tables/table1.xml': table('A1:B3', 'A1:B2', 'A2:B2'),
      },
    }),
  )
  const editor = await openSheetsEditor(desk, path)
  const area = areaOf({ row: 0, column: 0 }, { row: 2, column: 1 })
  await moveCells(editor, { sheetId: editor.sheet.id, area }, { row: 4, column: 3 }, { isCopying: false, isInserting: false })
  // E6 is the old B2. Changing it after the move shows whether the total and the sum in A9 still
  // read the table: with a lost reference they would keep 5 instead of giving 7.
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 5, column: 4, content: { value: 7 } }]))
  await saveSheetsEditor(editor)
  // Four rows down and three columns to the right. The filter leaves out the totals row, and the
  // sorted range also the header, as before.
  expect(await readXlsxPart(path, 'xl/tables/table1.xml')).toBe(table('D5:E7', 'D5:E6', 'D6:E6'))
  const { book, sheet } = await openSheetsEditor(desk, path)
  expect(await csvText(readLast(book, sheet))).toBe('\n\n\n\n,,,Client,Fee\n,,,Silva,7\n,,,,7\n\n7\n')
})

test('a table goes along to another sheet, and what happens at its old place is nothing to it', async () => {
  const text = (place: string, words: string): string => `<c r="${place}" t="inlineStr"><is><t>${words}</t></is></c>`
  const rows =
    `<row r="1">${text('A1', 'Client')}${text('B1', 'Fee')}</row><row r="2">${text('A2', 'Silva')}<c r="B2"><v>5</v></c></row>` +
    '<row r="9"><c r="A9"><f>SUM(Fees[Fee])</f><v>5</v></c></row>'
  const path = desk.file(
    'fees.xlsx',
    await buildXlsx({
      sheets: { A: `<sheetData>${rows}</sheetData><tableParts><tablePart r:id="rId1"/></tableParts>`, B: '<sheetData/>' },
      parts: {
        'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
        'xl/tables/table1.xml':
          '<table id="1" name="Fees" displayName="Fees" ref="A1:B2"><autoFilter ref="A1:B2"/><tableColumns count="2">' +
          '<tableColumn id="1" name="Client"/><tableColumn id="2" name="Fee"/></tableColumns></table>',
      },
    }),
  )
  const editor = await openSheetsEditor(desk, path)
  const [old, other] = editor.snapshot.workbook.sheets.map(({ id }) => id) as [string, string]
  editor.showSheet(other)
  const area = areaOf({ row: 0, column: 0 }, { row: 1, column: 1 })
  await moveCells(editor, { sheetId: old, area }, { row: 4, column: 3 }, { isCopying: false, isInserting: false })
  // Rows 1 and 2 of the old sheet are where the table was, so removing them must not touch it now.
  // The column put in at E goes between Client and Fee and widens the table from D5:E6 to D5:F6.
  editor.edit(workbook => insertLines(removeLines(workbook, old, 'rows', 0, 2), other, 'columns', 4, 1))
  // A table name must be unique in the workbook, hence Fees_2 on the copy.
  copySheet(editor, editor.sheet, () => 'Copy')
  await saveSheetsEditor(editor)
  const { book } = await openSheetsEditor(desk, path)
  const tables = (sheet: Sheet): unknown[] => book.feature(sheet, 'tables').map(({ name, range, columns }) => [name, toRef(range), columns])
  const columns = ['Client', 'Column1', 'Fee']
  expect(book.workbook.sheets.map(tables)).toEqual([[], [['Fees', 'D5:F6', columns]], [['Fees_2', 'D5:F6', columns]]])
  // The sum moved up from A9 to A7 with the two removed rows and still finds 5 on the other sheet.
  expect(await csvText(readLast(book, book.workbook.sheets[0]!))).toBe('\n\n\n\n\n\n5\n')
})

test('nothing is moved over locked cells', async () => {
  const cells = '<sheetData><row r="1"><c r="A1"><v>1</v></c></row></sheetData><sheetProtection sheet="1"/>'
  // The sheet is protected, but A1:A9 may be edited. B1 is outside that range and A2 inside.
  const open = '<protectedRanges><protectedRange sqref="A1:A9" name="open"/></protectedRanges>'
  const editor = await openSheetsEditor(desk, desk.file('form.xlsx', await buildXlsx({ sheets: { A: cells + open } })))
  const { sheetId } = editor.snapshot
  const first = { row: 0, column: 0 }
  const move = (row: number, column: number) =>
    moveCells(editor, { sheetId, area: areaOf(first, first) }, { row, column }, { isCopying: false, isInserting: false })
  const { workbook } = editor.snapshot
  // The same workbook object afterwards proves that a refused move has edited nothing at all.
  expect([await move(0, 1), editor.snapshot.workbook === workbook]).toEqual(['locked', true])
  expect([await move(1, 0), editor.book.cell(editor.sheet, { row: 1, column: 0 }).value]).toEqual([undefined, 1])
})
