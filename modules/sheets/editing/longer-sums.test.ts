/*
 * Checks sums next to inserted rows or columns in two ways. The first test enters formulas,
 * inserts lines and lets lengthenSums rewrite the sums, then compares all formulas of the sheet.
 * The second changes nothing and asks sumsEndingAbove which formulas stop just short of a given
 * cell.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { readLast } from '../book/read-cells'
import { editCells } from '../model/edits/cells'
import { insertLines } from '../model/edits/lines'
import { lengthenSums, sumsEndingAbove } from './longer-sums'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test.each([
  ['rows', 'A4:XFD5', { A4: 'SUM(A$2:A3)', B4: 'A3*2', C9: 'AVERAGE(Fees!A2:A3)' }, ['SUM(A$2:A5)', 'A3*2', 'AVERAGE(Fees!A2:A5)']],
  ['columns', 'D1:D1048576', { D1: 'SUM($B1:$C1)', D2: 'C2*2', D9: 'SUM(A9:C9)' }, ['SUM($B1:$D1)', 'C2*2', 'SUM(A9:D9)']],
  [
    'rows',
    'A2:XFD2',
    { B2: 'B9/SUM(B$2:B$3)', B3: 'SUM(B$2:B3)', B4: 'SUM(B2:B3)', C2: 'SUM(C2:D2)', C9: 'SUM(Fees!$B$2:$B$3)' },
    ['B10/SUM(B$2:B$4)', 'SUM(C3:D3)', 'SUM(B$3:B4)', 'SUM(B2:B4)', 'SUM(Fees!$B$2:$B$4)'],
  ],
  ['columns', 'B1:B1048576', { D2: 'SUM(B2:C2)' }, ['SUM(B2:D2)']],
  // Without a header, it may be one.
  ['rows', 'E2:XFD2', { E4: 'SUM(E2:E3)' }, ['SUM(E3:E4)']],
  // Nothing is added up right behind them.
  ['rows', 'A4:XFD4', { A4: '2026', B9: 'SUM(A2:A3)' }, ['2026', 'SUM(A2:A3)']],
] as const)('sums take in new %s before them: %s', async (lines, reference, formulas, expected) => {
  const editor = await openSheetsEditor(desk, desk.file('sums.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const edits = Object.entries(formulas).map(([address, text]) => {
    const { startRow: row, startColumn: column } = parseA1Area(address)!
    return { row, column, content: { value: null, formula: { text, steps: 0 } } }
  })
  // These texts stand in B1 and A2, right before the lines that some cases insert at the start of
  // a sum. Column E has no such text, and its sum stays without the new row.
  const headers = [
    { row: 0, column: 1, content: { value: 'Amount' } },
    { row: 1, column: 0, content: { value: 'Ana' } },
  ]
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [...headers, ...edits]))
  const area = parseA1Area(reference)!
  const [from, to] = lines === 'rows' ? [area.startRow, area.endRow] : [area.startColumn, area.endColumn]
  // Inserting comes first and moves the formulas: in the first case SUM(A$2:A3) goes from A4 to A6
  // but still ends at A3, until lengthenSums takes it to A5.
  editor.edit(workbook => insertLines(workbook, editor.sheet.id, lines, from, to - from + 1))
  await lengthenSums(editor, { sheetId: editor.sheet.id, area })
  const { book, sheet } = editor
  const found: string[] = []
  // Formulas are collected row by row and from left to right, so the expected texts are in the
  // order of where they stand after the insertion, not of where they were entered.
  for await (const { cells } of readLast(book, sheet))
    found.push(...cells.flatMap(({ cell }) => (cell.formula ? book.formula(sheet, cell.formula) : [])))
  expect(found).toEqual(expected)
  editor.close()
})

test('sums that leave out a new row are found wherever they stand, but no balances and no other lists', async () => {
  const editor = await openSheetsEditor(desk, desk.file('short.xlsx', await buildXlsx({ sheets: { Fees: '', 'All fees': '' } })))
  // `sheet` is the position in the workbook: 0 is Fees, 1 is All fees.
  const enter = (sheet: number, formulas: Record<string, string>): void => {
    const edits = Object.entries(formulas).map(([address, text]) => {
      const { startRow: row, startColumn: column } = parseA1Area(address)!
      return { row, column, content: { value: null, formula: { text, steps: 0 } } }
    })
    editor.edit(workbook => editCells(workbook, workbook.sheets[sheet]!.id, edits))
  }
  // Only A6 and H1 stop at A4, right above the new cell A5. C4 adds up to its own row like a
  // running balance, H2 has A5 already, H3 has no range and H4 adds up another column.
  enter(0, { A6: 'SUM(A2:A4)', C4: 'SUM(A$2:A4)', H1: 'SUMIF(B2:B4,"Ana",A2:A4)', H2: 'SUM(A2:A5)', H3: 'A4*2', H4: 'SUM(D2:D4)' })
  enter(1, { A1: 'SUM(Fees!A2:A4)', A2: 'SUM(A2:A4)' })
  // Row 4 counts from zero and is A5. Formulas on the sheet that was asked about are keyed by
  // address alone, others with their sheet's name. A2 of All fees is absent because its range
  // means its own sheet.
  expect(await sumsEndingAbove(editor, editor.sheet.id, [{ row: 4, column: 0 }])).toEqual({
    A6: '=SUM(A2:A4)',
    H1: '=SUMIF(B2:B4,"Ana",A2:A4)',
    "'All fees'!A1": '=SUM(Fees!A2:A4)',
  })
  editor.close()
})
