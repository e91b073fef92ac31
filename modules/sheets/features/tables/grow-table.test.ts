/*
 * Puts small workbooks through an editor and checks how far a table has grown and what formulas,
 * rules and names cover afterwards. Each test builds its file from `ROWS`, makes a table over
 * A1:C3 with `addTable`, then changes cells and lets the table grow. The outcome is read back as
 * the range of the table and the formulas of the sheet. The first and last tests also save and
 * open again, since a table of the file takes another way through the code than one just added.
 * All share one desk, so each file needs its own name.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart } from '../../../../test/fakes/xlsx'
import { parseA1Area, toRef } from '../../../../main/xlsx/package'
import { readLast, readRows } from '../../book/read-cells'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { copyCells, pasteCopied } from '../../editing/clipboard'
import { fillArea } from '../../editing/fill'
import { editCells } from '../../model/edits/cells'
import { lastRange } from '../../model/selection'
import { definedNames } from '../../formula/defined-names'
import { addTable } from './add-table'
import { growTable, growTableOver } from './grow-table'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const text = (address: string, value: string): string => `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`
/**
 * Column C repeats one formula, which new rows should get. Column E is outside the table: E1 sums
 * all its hours and has to grow, while E2 sums a single row and has to stay.
 */
const ROWS = [
  `<row r="1">${text('A1', 'Client')}${text('B1', 'Hours')}${text('C1', 'Fee')}<c r="E1"><f>SUM(B$2:B$3)</f></c></row>`,
  `<row r="2">${text('A2', 'Alfa')}<c r="B2"><v>1</v></c><c r="C2"><f>B2*100</f></c><c r="E2"><f>SUM(B2:B2)</f></c></row>`,
  `<row r="3">${text('A3', 'Beta')}<c r="B3"><v>2</v></c><c r="C3"><f>B3*100</f></c></row>`,
]
/**
 * Covers the hours without their header, which counts as the whole column.
 */
const RULES =
  '<dataValidations count="1"><dataValidation type="whole" sqref="B2:B3"><formula1>0</formula1><formula2>9</formula2></dataValidation></dataValidations>'
/** With a line around its cells, which no panel shows. */
const FORMATS =
  '<conditionalFormatting sqref="A2:C3"><cfRule type="expression" dxfId="0" priority="1"><formula>$B2&gt;4</formula></cfRule></conditionalFormatting>'
/**
 * The only format in the list, which the `dxfId="0"` of the rule in `FORMATS` points to.
 */
const STYLES =
  '<dxfs count="1"><dxf><fill><patternFill><bgColor rgb="FFFFFF00"/></patternFill></fill><border><left style="thin"/></border></dxf></dxfs>'
/**
 * Ends at the last row of the table, so it has to grow along.
 */
const NAMES = '<definedNames><definedName name="clients">Fees!$A$2:$A$3</definedName></definedNames>'
/**
 * Counted from zero: A1:C3, with the header in the first row.
 */
const TABLE = { startRow: 0, endRow: 2, startColumn: 0, endColumn: 2 }

/**
 * The edit has to come first, because `growTable` looks at the sheet as it is after the entry.
 * What the growth changes is a step of its own.
 */
async function enter(editor: SheetsEditor, row: number, column: number, value: string | number): Promise<void> {
  const edit = { row, column, content: { value } }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [edit]))
  await growTable(editor, edit)
}

/**
 * Looks at the first table only; there is just one on each sheet here.
 */
const areaOfTable = ({ book, sheet }: SheetsEditor): string => toRef(book.feature(sheet, 'tables')[0]!.range)
/**
 * Row by row and from left to right, an order the expected lists depend on.
 */
const formulasOf = async ({ book, sheet }: SheetsEditor): Promise<string[]> => {
  const formulas: string[] = []
  for await (const { cells } of readLast(book, sheet, book.usedArea(sheet))) {
    for (const { cell } of cells) if (cell.formula) formulas.push(book.formula(sheet, cell.formula))
  }
  return formulas
}

test('a table takes in what is entered below it, with the formulas, sums and rules of its columns', async () => {
  const path = desk.file(
    'fees.xlsx',
    await buildXlsx({ sheets: { Fees: `<sheetData>${ROWS.join('')}</sheetData>${FORMATS}${RULES}` }, workbook: NAMES, styles: STYLES }),
  )
  const made = await openSheetsEditor(desk, path)
  await addTable(made, { area: TABLE, name: 'Work', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  // Row 3 from zero is A4, directly below the table.
  await enter(made, 3, 0, 'Gama')
  await saveSheetsEditor(made)
  made.close()

  // Now it is one of the file.
  const editor = await openSheetsEditor(desk, path)
  expect(areaOfTable(editor)).toBe('A1:C4')
  // A word for a sum marks the end of the list, so A5 stays outside.
  await enter(editor, 4, 0, 'Total')
  expect(areaOfTable(editor)).toBe('A1:C4')
  // One step is enough, as the table did not grow after `Total`.
  editor.undo()
  // Any column of the table will do for a new row, not just the first.
  await enter(editor, 4, 1, 5)
  await enter(editor, 5, 1, 6)
  expect(areaOfTable(editor)).toBe('A1:C6')
  const sum = { row: 6, column: 4 }
  const formula = { text: 'SUM(Work[Fee])', steps: 0 }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ ...sum, content: { value: null, formula } }]))
  // The value of E7 is there only once the calculation has settled.
  await editor.calculation.settle([{ sheetId: editor.sheet.id, area: { startRow: 6, endRow: 6, startColumn: 4, endColumn: 4 } }])
  // Hours of 1, 2, none, 5 and 6 give fees of 100, 200, 0, 500 and 600. The total proves that C4
  // to C6 got the formula and that `Work[Fee]` reads them.
  expect(editor.book.cell(editor.sheet, sum).value).toBe(1400)
  await saveSheetsEditor(editor)
  editor.close()

  const saved = await openSheetsEditor(desk, path)
  expect(areaOfTable(saved)).toBe('A1:C6')
  const fees = ['B3*100', 'B4*100', 'B5*100', 'B6*100']
  // In the order E1, C2, E2, C3 to C6 and E7. The sum over B2 alone has not grown.
  expect(await formulasOf(saved)).toEqual(['SUM(B$2:B$6)', 'B2*100', 'SUM(B2:B2)', ...fees, 'SUM(Work[Fee])'])
  expect(saved.book.feature(saved.sheet, 'validation').flatMap(({ ranges }) => ranges.map(toRef))).toEqual(['B2:B6'])
  const sheet = await readXlsxPart(path, 'xl/worksheets/sheet1.xml')
  // Read from the file itself, as the id shows that the rule still uses the same format, border
  // included.
  expect(sheet).toMatch(/<conditionalFormatting sqref="A2:C6"><cfRule type="expression" dxfId="0"/)
  expect(definedNames(saved.book).map(({ formula }) => formula)).toEqual(['Fees!$A$2:$A$6'])
  saved.close()
})

test('rows that are pasted below a table or filled over its end belong to it, however many, and quick entries too', async () => {
  const path = desk.file('pasted.xlsx', await buildXlsx({ sheets: { Fees: `<sheetData>${ROWS.join('')}</sheetData>` } }))
  // Nothing is saved in this test, so each call starts again from the same three rows and a new
  // table.
  const open = async (): Promise<SheetsEditor> => {
    const editor = await openSheetsEditor(desk, path)
    await addTable(editor, { area: TABLE, name: 'Work', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
    return editor
  }
  const select = (editor: SheetsEditor, area: string): void => {
    const range = parseA1Area(area)!
    editor.select({ active: { row: range.startRow, column: range.startColumn }, ranges: [range] })
  }
  const pasted = await open()
  // Two rows of the table go to A4:C5, and their formulas come with them.
  select(pasted, 'A2:C3')
  const { copied } = (await copyCells(pasted, false))!
  select(pasted, 'A4')
  await pasteCopied(pasted, copied)
  // Depends on the pasted cells being selected after the paste, not just A4.
  await growTableOver(pasted, lastRange(pasted.snapshot.selection))
  expect(areaOfTable(pasted)).toBe('A1:C5')
  expect(await formulasOf(pasted)).toEqual(['SUM(B$2:B$5)', 'B2*100', 'SUM(B2:B2)', 'B3*100', 'B4*100', 'B5*100'])

  const filled = await open()
  // The filled area begins inside the table, so only rows 4 to 6 are new. Nothing was filled in
  // column C; its formulas come from the growth.
  await fillArea(filled, parseA1Area('B3')!, parseA1Area('B3:B6')!, false)
  await growTableOver(filled, parseA1Area('B3:B6')!)
  expect(areaOfTable(filled)).toBe('A1:C6')
  expect(await formulasOf(filled)).toContain('B6*100')

  // Nobody waits between the keys.
  const typed = await open()
  // All six entries begin before any growth has ended. Each row needs the one before it, since A5
  // touches the table only once row 4 is in. The entry in B finds A filled and asks for no growth
  // itself.
  await Promise.all([3, 4, 5].flatMap(row => [enter(typed, row, 0, `Client ${row}`), enter(typed, row, 1, row)]))
  expect(areaOfTable(typed)).toBe('A1:C6')
  expect(await formulasOf(typed)).toContain('B6*100')
})

test('a date that comes below those of a table looks as they do', async () => {
  const editor = await openSheetsEditor(
    desk,
    desk.file('days.xlsx', await buildXlsx({ sheets: { Fees: `<sheetData>${ROWS.join('')}</sheetData>` } })),
  )
  // Dates are plain numbers here, one apart for each row, and only the format makes days of them.
  const day = (row: number, numberFormat: string) => ({ row, column: 1, content: { value: 46_000 + row }, style: { numberFormat } })
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [day(1, 'dd/mm/yyyy'), day(2, 'dd/mm/yyyy')]))
  await addTable(editor, { area: TABLE, name: 'Work', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [day(3, 'm/d/yyyy')]))
  // `false` says that the cells bring no looks of their own. With the default, B4 would keep
  // `m/d/yyyy`.
  await growTableOver(editor, parseA1Area('B4')!, false)
  expect(editor.book.cell(editor.sheet, { row: 3, column: 1 }).style.numberFormat).toBe('dd/mm/yyyy')
})

test('the first formula in an empty column of a table fills it, unless it adds up a column or has several results', async () => {
  // Without column E, so that the formulas left are those of the table.
  const file = await buildXlsx({ sheets: { Fees: ROWS.map(row => row.replace(/<c r="E.*<\/c>/, '')).join('') } })
  const editor = await openSheetsEditor(desk, desk.file('filled.xlsx', file))
  await addTable(editor, { area: TABLE, name: 'Work', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  // The heading in D1 widens the table to an empty fourth column.
  await enter(editor, 0, 3, 'VAT')
  // Those of column C, which are filtered out so that just column D remains.
  const old = ['B2*100', 'B3*100']
  const enterFormula = async (row: number, text: string): Promise<string[]> => {
    const edit = { row, column: 3, content: { value: null, formula: { text, steps: editor.snapshot.workbook.steps.length } } }
    editor.edit(workbook => editCells(workbook, editor.sheet.id, [edit]))
    await growTable(editor, edit)
    return (await formulasOf(editor)).filter(formula => !old.includes(formula))
  }
  // Both go into D3 and leave D2 empty. One undo clears D3, so the next formula finds an empty
  // column again.
  for (const alone of ['SUM(C2:C3)', 'UNIQUE(A2:A3)']) {
    expect(await enterFormula(2, alone)).toEqual([alone])
    editor.undo()
  }
  // Fills upwards too: from D3 to D2, `C3*0.23` becomes `C2*0.23`.
  expect(await enterFormula(2, 'C3*0.23')).toEqual(['C2*0.23', 'C3*0.23'])
  // Whoever wants it once takes back the rest.
  editor.undo()
  // The fill was a step of its own, so the entered formula is still there.
  expect((await formulasOf(editor)).filter(formula => !old.includes(formula))).toEqual(['C3*0.23'])
  // D3 has a formula already, so the column is no longer empty and D2 changes alone.
  expect(await enterFormula(1, 'C2*0.06')).toEqual(['C2*0.06', 'C3*0.23'])
  editor.close()
})

test('a heading beside a table is that of a new column, in a table of the file as in a new one', async () => {
  const path = desk.file('wider.xlsx', await buildXlsx({ sheets: { Fees: ROWS.map(row => row.replace(/<c r="E.*?<\/c>/, '')).join('') } }))
  const made = await openSheetsEditor(desk, path)
  await addTable(made, { area: TABLE, name: 'Work', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  await enter(made, 0, 3, 'VAT')
  // F2 is neither in the header row nor next to the table, so it adds no column.
  await enter(made, 1, 5, 'apart')
  await saveSheetsEditor(made)
  made.close()

  const editor = await openSheetsEditor(desk, path)
  expect(areaOfTable(editor)).toBe('A1:D3')
  // Differs from `VAT` by case alone, which is not enough, so the column becomes `vat2`.
  await enter(editor, 0, 4, 'vat')
  const formula = { text: 'Work[[#This Row],[vat2]]', steps: editor.snapshot.workbook.steps.length }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 1, column: 3, content: { value: null, formula } }]))
  await enter(editor, 1, 4, 7)
  // E1 belongs to the table by now, so this renames the column, and the formula in D2 has to
  // follow.
  await enter(editor, 0, 4, 'Total due')
  const told = async ({ book, sheet }: SheetsEditor): Promise<unknown[]> => [
    book.feature(sheet, 'tables')[0]!.columns,
    (await formulasOf({ book, sheet } as SheetsEditor)).find(text => text.startsWith('Work')),
  ]
  const expected = [['Client', 'Hours', 'Fee', 'VAT', 'Total due'], 'Work[[#This Row],[Total due]]']
  // The same is expected before and after saving.
  expect([areaOfTable(editor), await told(editor)]).toEqual(['A1:E3', expected])
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  expect([areaOfTable(saved), await told(saved)]).toEqual(['A1:E3', expected])
  // D2 refers to E2, so the 7 shows that it still reads that cell under the new name.
  for await (const { cells } of readRows(saved, saved.sheet, parseA1Area('D2')!)) expect(cells[0]!.cell.value).toBe(7)
  for (const one of [editor, saved]) one.close()
})
