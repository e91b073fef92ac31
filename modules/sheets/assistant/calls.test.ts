// What a model hears of calls that could go wrong unnoticed, and what they do to the workbook.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { getUiLang, setUiLang } from '../../../common'
import { assistedWorkbook } from '../../../test/fakes/assisted-workbook'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import type { SheetsEditor } from '../editor/sheets-editor'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const valueAt = ({ book }: SheetsEditor, at: number, cell: string): unknown => {
  const { startRow: row, startColumn: column } = parseA1Area(cell)!
  return book.cell(book.workbook.sheets[at]!, { row, column }).value
}

test('cells without a sheet are those of the one that the model was told of, or nobody’s', async () => {
  const editor = await openSheetsEditor(desk, desk.file('sheets.xlsx', await buildXlsx({ sheets: { Fees: '', Costs: '' } })))
  const { document, call } = assistedWorkbook(editor)
  const write = (cells: string): Promise<{ output: string }> => call('write_cells', { cells, rows: [[cells]] })
  void document.readText()
  editor.showSheet(editor.book.workbook.sheets[1]!.id)
  await write('A1')
  await write('Costs!A2')
  expect((await write('A3')).output).toBe('"A3" could be Fees!A3 or Costs!A3, and nothing was done. Name the sheet too')
  await write('Fees!A4')
  await write('A5')
  await call('add_sheet', { name: 'Sums' })
  await write('A6')
  const written = [0, 1, 2].map(at => ['A1', 'A2', 'A3', 'A4', 'A5', 'A6'].filter(cell => valueAt(editor, at, cell) !== null))
  expect(written).toEqual([['A1', 'A4', 'A5'], ['A6'], ['A2']])
  editor.close()
})

test('what formulas elsewhere count on is not deleted', async () => {
  const rows = [2, 3].map(
    row => `<row r="${row}"><c r="A${row}"><v>2</v></c><c r="B${row}"><v>3</v></c><c r="C${row}"><f>A${row}*B${row}</f></c></row>`,
  )
  const editor = await openSheetsEditor(desk, desk.file('rate.xlsx', await buildXlsx({ sheets: { Fees: rows.join('') } })))
  const { call } = assistedWorkbook(editor)
  const { output } = await call('delete_lines', { lines: 'B' })
  expect(output).toBe(
    'Nothing was deleted: 2 formulas count on what stands there, such as Fees!C2, Fees!C3, where the first is ' +
      '{"C2":{"formula":"=A2*B2","result":"6"}}. First write them anew without it, or as what they show',
  )
  await call('write_cells', { cells: 'C2:C3', rows: [['6'], ['6']] })
  expect((await call('delete_lines', { lines: 'B' })).output).toMatch(/^Fees!B:B is deleted/)
  expect(valueAt(editor, 0, 'B2')).toBe(6)
  editor.close()
})

test('formulas elsewhere that a change harms are told', async () => {
  const rates = '<row r="1"><c r="A1"><v>7</v></c><c r="B1"><v>1</v></c><c r="C1"><v>90</v></c></row>'
  const fees = '<row r="1"><c r="A1"><f>VLOOKUP(7,Rates!A1:C1,3,FALSE)</f></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('rates.xlsx', await buildXlsx({ sheets: { Rates: rates, Fees: fees } })))
  const { call } = assistedWorkbook(editor)
  const lost =
    'More cells show an error now. Mend their formulas, or tell the user. "Fees": 1, the first in Fees!A1, =VLOOKUP(7,Rates!A1:B1,3,FALSE)'
  expect((await call('delete_lines', { lines: 'B' })).output).toContain(lost)
  expect((await call('write_cells', { cells: 'Fees!A1', rows: [['=VLOOKUP(7,Rates!A1:B1,2,FALSE)']] })).output).not.toContain('error')
  expect((await call('insert_lines', { lines: 'Rates!B:B' })).output).toContain('Formulas on "Fees" show other results than before')
  expect((await call('insert_lines', { lines: 'Rates!D:D' })).output).not.toContain('other results')
  editor.close()
})

test('a column that is added beside a list looks like the others of it', async () => {
  const styles =
    '<fonts><font/><font><b/></font></fonts><fills><fill/><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFDDEEFF"/></patternFill></fill></fills><borders><border/></borders>' +
    '<cellXfs><xf/><xf fontId="1" applyFont="1"/><xf fillId="2" numFmtId="4" applyFill="1" applyNumberFormat="1"/></cellXfs>'
  const text = (cell: string, words: string): string => `<c r="${cell}" s="1" t="inlineStr"><is><t>${words}</t></is></c>`
  const rows = `<row r="1">${text('A1', 'Name')}${text('B1', 'Fee')}</row><row r="2">${text('A2', 'Ana')}<c r="B2" s="2"><v>3</v></c></row>`
  const editor = await openSheetsEditor(desk, desk.file('looks.xlsx', await buildXlsx({ sheets: { Fees: rows }, styles })))
  const { call } = assistedWorkbook(editor)
  await call('write_cells', { cells: 'C1', rows: [['Days']] })
  await call('write_cells', { cells: 'C2', rows: [['5']] })
  const { book, sheet } = editor
  const looks = [0, 1].map(row => book.cell(sheet, { row, column: 2 }).style)
  expect(looks).toEqual([expect.objectContaining({ bold: true }), expect.objectContaining({ fillColor: '#DDEEFF' })])
  expect(looks[1]!.numberFormat).toBeUndefined()
  editor.close()
})

const LIST = [
  ['Client', 'Day', 'Fee'],
  ['Ana', '2026-01-05', '10'],
  ['Rui', '2026-02-06', '20'],
  ['Ana', '2026-02-07', '30'],
  ['Total', '', '=SUM(C2:C4)'],
]

test('a list is filtered by what its cells hold, whoever shows them, and its total stays in sight', async () => {
  const editor = await openSheetsEditor(desk, desk.file('filter.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const { call } = assistedWorkbook(editor)
  await call('write_cells', { cells: 'A1', rows: LIST })
  const cells = 'A1:C5'
  const hidden = 'Hidden rows, which the user does not see: '
  for (const [input, told] of [
    [{ column: 'A', show: ['ana'] }, `${hidden}3`],
    [{ column: 'B', from: '2026-02-01' }, `${hidden}2:3`],
    [{ column: 'A' }, `${hidden}2`],
    [{ column: 'B', show: ['2026-02-06'] }, `${hidden}2, 4`],
    [{ column: 'B' }, 'All rows are seen'],
    [{ column: 'C', from: '15', to: '20' }, `${hidden}2, 4`],
    [{ column: 'A', show: ['Eva'] }, 'Nothing was filtered: A holds no "Eva". It holds "Rui"'],
    [{ column: 'B', from: 'May' }, 'Nothing was filtered: "May" is no number or day. Write it as "100" or "2026-03-01"'],
  ] as const) {
    expect((await call('filter_rows', { cells, ...input })).output).toBe(told)
  }
  editor.close()
})

test('rows that a filter of the file has hidden are seen again once it shows others', async () => {
  const row = (at: number, value: number, look = ''): string => `<row r="${at}"${look}><c r="A${at}"><v>${value}</v></c></row>`
  const header = '<row r="1"><c r="A1" t="inlineStr"><is><t>Fee</t></is></c></row>'
  const filter = '<autoFilter ref="A1:A4"><filterColumn colId="0"><filters><filter val="10"/></filters></filterColumn></autoFilter>'
  const hidden = ' hidden="1"'
  const sheet = `<sheetData>${header}${row(2, 10)}${row(3, 20, hidden)}${row(4, 30, hidden)}</sheetData>${filter}`
  const editor = await openSheetsEditor(desk, desk.file('hidden.xlsx', await buildXlsx({ sheets: { Fees: sheet } })))
  const { call } = assistedWorkbook(editor)
  expect((await call('read_cells', { cells: 'A1:A4' })).output).toContain('"hidden rows":"3:4"')
  const { output } = await call('filter_rows', { cells: 'A1:A4', column: 'A', show: ['30'] })
  expect(output).toBe('Hidden rows, which the user does not see: 2:3')
  editor.close()
})

test('a pivot table adds up the list without its total', async () => {
  const editor = await openSheetsEditor(desk, desk.file('pivot.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const { call } = assistedWorkbook(editor)
  await call('write_cells', { cells: 'A1', rows: LIST })
  const { output } = await call('add_pivot_table', { cells: 'A1:C5', rows: ['A'], values: ['C'], how: 'sum' })
  expect(output).toContain('"A4":"Ana","B4":"40","A5":"Rui","B5":"20"')
  expect((await call('add_pivot_table', { cells: 'Fees!A1:C5', rows: [], values: ['C'] })).output).toContain('it needs a column in "rows"')
  editor.close()
})

test('formulas may be written as the user reads them, and no faulty one becomes a text', async () => {
  const before = getUiLang()
  setUiLang('pt')
  const editor = await openSheetsEditor(desk, desk.file('pt.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const { call } = assistedWorkbook(editor)
  for (const [formula, told] of [
    ['=ARRED(10*0,23;1)', '{"A1":{"formula":"=ROUND(10*0.23,1)","result":"2.3"}}'],
    ['=SE(2>1,10,20)', '{"A1":{"formula":"=IF(2>1,10,20)","result":"10"}}'],
    ['=ROUND(10*0,23,1)', '=ROUND(10*0,23,1) is no formula: the function takes fewer arguments'],
  ] as const) {
    expect((await call('write_cells', { cells: 'A1', rows: [[formula]] })).output, formula).toContain(told)
  }
  editor.close()
  setUiLang(before)
})
