/*
 * Checks the dropdown texts and the verdict on a value against one opened workbook. Rules come in
 * through a built file, the cells two of them point at through an edit, and each rule is then
 * found by its cell and asked for both answers.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../../test/fakes/xlsx'
import { editCells } from '../../model/edits/cells'
import { allowedValues, isAllowedLater, validationAt } from './allowed'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a list takes its dates, percentages and decimals as they are kept, and not only as it shows them', async () => {
  const rule = (cell: string, formula: string): string =>
    `<dataValidation type="list" sqref="${cell}" showErrorMessage="1"><formula1>${formula}</formula1></dataValidation>`
  const rules = [rule('E1', '$A$1:$A$2'), rule('E2', '$B$1:$B$2'), rule('E3', '"6%,13%"'), rule('E4', '"Yes,No"')].join('')
  const content = `<sheetData/><dataValidations count="4">${rules}</dataValidations>`
  const editor = await openSheetsEditor(desk, desk.file('rates.xlsx', await buildXlsx({ sheets: { A: content } })))
  const listed = (column: number, numberFormat: string, values: number[]) =>
    values.map((value, row) => ({ row, column, content: { value }, style: { numberFormat } }))
  const cells = [...listed(0, 'dd/mm/yyyy', [46_054, 46_082]), ...listed(1, '0%', [0.06, 0.13])]
  editor.edit(workbook => editCells(workbook, editor.sheet.id, cells))
  // Rows 0 and 1 read their choices from cells, rows 2 and 3 from the quoted text of the rule.
  // 0.13 passes by its kept value, as "13%" is kept as 13 / 100, while "yes" passes because texts
  // are compared without regard to case.
  for (const [row, taken, other, shown] of [
    [0, 46_054, 46_055, ['01/02/2026', '01/03/2026']],
    [1, 0.13, 0.23, ['6%', '13%']],
    [2, 0.13, 0.23, ['6%', '13%']],
    [3, 'yes', 'maybe', ['Yes', 'No']],
  ] as const) {
    const place = { row, column: 4 }
    const found = validationAt(editor, place)!
    const answers = await Promise.all([taken, other].map(value => isAllowedLater(editor, found, place, value)))
    expect([await allowedValues(editor, found, place), ...answers]).toEqual([shown, true, false])
  }
})
