/*
 * Opens a built workbook in which "Rate" exists twice, once for the workbook and once for the
 * second sheet, and renames the first. It then checks the names in the editor and the formulas in
 * the saved file.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart } from '../../../../test/fakes/xlsx'
import { definedNames } from '../../formula/defined-names'
import { renameName } from './rename-name'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a name that is renamed is renamed in all that uses it', async () => {
  // In turn: another letter case, a longer word and a function, a quoted text beside a named
  // sheet, and the name of the other sheet.
  const formulas = ['SUM(Rate,B1)', 'rate*2+Rates+RATE(1,2,3)', 'LEN("Rate")+Data!Rate', 'Other!Rate']
  const cells = formulas.map((formula, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>${formula.replaceAll('"', '&quot;')}</f></c></row>`)
  const rule =
    '<conditionalFormatting sqref="B1:B9"><cfRule type="cellIs" operator="greaterThan" priority="1"><formula>Rate</formula></cfRule></conditionalFormatting>'
  const path = desk.file(
    'names.xlsx',
    await buildXlsx({
      sheets: { Data: `<sheetData>${cells.join('')}</sheetData>${rule}`, Other: '<row r="1"><c r="A1"><f>Rate</f></c></row>' },
      workbook:
        '<definedNames><definedName name="Double">Rate*2</definedName><definedName name="Rate">Data!$C$1</definedName><definedName name="Rate" localSheetId="1">Other!$C$1</definedName></definedNames>',
    }),
  )
  const editor = await openSheetsEditor(desk, path)
  // 1 is the place of the workbook's "Rate", after "Double".
  await renameName(editor, 1, 'Fee')
  expect(definedNames(editor.book).map(({ name, formula }) => [name, formula])).toEqual([
    ['Double', 'Fee*2'],
    ['Fee', 'Data!$C$1'],
    ['Rate', 'Other!$C$1'],
  ])
  await saveSheetsEditor(editor)
  // The pattern takes both <f> and <formula>, so the formula of the conditional format comes last,
  // behind the cells.
  const written = async (part: string): Promise<string[]> =>
    Array.from((await readXlsxPart(path, part))!.matchAll(/<f(?:ormula)?>([^<]*)</g), ([, formula]) => formula!.replaceAll('&quot;', '"'))
  expect(await written('xl/worksheets/sheet1.xml')).toEqual([
    'SUM(Fee,B1)',
    'Fee*2+Rates+RATE(1,2,3)',
    'LEN("Rate")+Data!Fee',
    'Other!Rate',
    'Fee',
  ])
  // On this sheet "Rate" means the sheet's own name, which keeps its word.
  expect(await written('xl/worksheets/sheet2.xml')).toEqual(['Rate'])
})
