import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { editCells } from '../model/edits/cells'
import { insertLines, removeLines } from '../model/edits/lines'
import { addSheet, blankSheet, removeSheet, renameSheet } from '../model/edits/sheets'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('results are those of the latest change, also when the engine was still getting the one before', async () => {
  const row = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('late.xlsx', await buildXlsx({ sheets: { A: row } })))
  const sheetId = editor.sheet.id
  editor.edit(workbook => insertLines(workbook, sheetId, 'rows', 0, 1))
  await new Promise(resolve => setTimeout(resolve, 10))
  editor.edit(workbook => editCells(workbook, sheetId, [{ row: 1, column: 0, content: { value: 21 } }]))
  await editor.calculation.settle([{ sheetId, area: { startRow: 1, endRow: 1, startColumn: 1, endColumn: 1 } }])
  expect(editor.book.results.at(editor.sheet, 0, 1)).toBe(42)
  editor.close()
})

test('a new sheet that lost rows and is gone again keeps nothing from being calculated', async () => {
  const row = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('gone.xlsx', await buildXlsx({ sheets: { A: row } })))
  const sheetId = editor.sheet.id
  editor.edit(workbook => insertLines(addSheet(workbook, blankSheet('new', 'B'), 1), 'new', 'rows', 0, 1))
  editor.edit(workbook => editCells(removeSheet(workbook, 'new'), sheetId, [{ row: 0, column: 0, content: { value: 21 } }]))
  await editor.calculation.settle([{ sheetId, area: { startRow: 0, endRow: 0, startColumn: 1, endColumn: 1 } }])
  expect(editor.book.results.at(editor.sheet, 0, 1)).toBe(42)
  editor.close()
})

test('what no save could write is taken back with its reason, whether there is something to calculate or not', async () => {
  for (const formula of ['', '<row r="3"><c r="A3"><f>B1*2</f><v>2</v></c></row>']) {
    const refused: string[] = []
    const rows = `<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>1</v></c></row>${formula}`
    const last = '<row r="1048576"><c r="A1048576"><v>1</v></c></row>'
    const path = desk.file('refused.xlsx', await buildXlsx({ sheets: { A: rows + last, B: '' } }))
    const editor = await openSheetsEditor(desk, path, code => refused.push(code))
    const { id } = editor.sheet
    editor.edit(workbook => removeLines(workbook, id, 'rows', 1, 1))
    await editor.calculation.accepted()
    const { workbook: before } = editor.snapshot
    editor.edit(workbook => insertLines(workbook, id, 'rows', 0, 2))
    await editor.calculation.accepted()
    expect(refused).toEqual(['off-sheet'])
    expect(editor.snapshot.workbook).toBe(before)
    // Two steps that lead back to where the file is.
    for (const name of ['Other', 'A']) editor.edit(workbook => renameSheet(workbook, id, name))
    await editor.calculation.accepted()
    expect(refused).toHaveLength(1)
    editor.close()
  }
})

test('whoever stops a calculation is left alone until he changes something', async () => {
  const row = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><f>A1*2</f><v>2</v></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('stopped.xlsx', await buildXlsx({ sheets: { A: row } })))
  const sheetId = editor.sheet.id
  const enter = (value: number): void => editor.edit(workbook => editCells(workbook, sheetId, [{ row: 0, column: 0, content: { value } }]))
  // As the grid does whenever it draws.
  const draw = (): void => editor.shown([{ startRow: 0, endRow: 9, startColumn: 0, endColumn: 9 }])
  const isCalculating = (): boolean => editor.snapshot.isCalculating
  draw()
  enter(21)
  await expect.poll(isCalculating).toBe(true)
  editor.calculation.stop()
  await expect.poll(isCalculating).toBe(false)
  let begun = 0
  const endWatch = editor.store.watch(
    state => state.isCalculating,
    isOn => (begun += Number(isOn)),
  )
  draw()
  await new Promise(resolve => setTimeout(resolve, 10))
  endWatch()
  expect(begun).toBe(0)
  enter(30)
  await expect.poll(() => editor.book.results.at(editor.sheet, 0, 1)).toBe(60)
  editor.close()
})
