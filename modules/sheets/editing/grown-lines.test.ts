/*
 * Checks that rows and columns make room for what is entered, calculated or wrapped in them, and
 * that sizes set by hand are respected. The tests run a real editor on small workbooks and attach
 * `growLines` to a fake grid in which a character is 10 px wide, so expected widths follow from
 * the length of the shown text. Sizes are read anew from the current sheet after each step.
 * Whatever depends on calculation or on reading cells is polled for, as it arrives after the edit.
 * Steps build on one another within a test, and undo leads back to earlier states.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import type { WorkbookStyleEdit } from '../../../main/xlsx/contract'
import type { Grid } from '../grid/grid'
import { sheetLines } from '../grid/sheet-lines'
import { CELL_BUTTON_PX } from '../grid/paint-text'
import { editCells } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import { insertLines, setLineLook } from '../model/edits/lines'
import { addSheet, blankSheet } from '../model/edits/sheets'
import type { Sheet } from '../model/workbook'
import { growLines, wideningFor } from './grown-lines'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('columns grow with numbers, unless someone has set their width', async () => {
  const editor = await openSheetsEditor(desk, desk.file('fees.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const widthUnit = { digitPx: 7 }
  const widths = (): number[] => [0, 1, 2].map(column => sheetLines(editor.book, editor.sheet, widthUnit).columns.sizeOf(column))
  // Only these members are there, hence the cast; code that needs more of the grid would fail
  // here.
  const grid = {
    widthUnit,
    measure: { width: (_: string, text: string) => 10 * text.length, heights: () => ({ ascent: 10, descent: 4 }) },
    linesOf: (sheet: Sheet) => sheetLines(editor.book, sheet, widthUnit),
  } as unknown as Grid
  const { sheetId } = editor.snapshot
  // Done before `growLines` is attached: column 1 now has a width set by hand, which the number
  // written into it must not change.
  editor.edit(workbook => setLineLook(workbook, sheetId, 'columns', 1, 1, { size: 5 }))
  const [, byHand, ofText] = widths()
  growLines(editor, grid)
  const style = { numberFormat: '#,##0.00' }
  // The same number goes into a free column and into the one set by hand, and a long text into the
  // third.
  const cells = [3720, 3720, 'A long piece of text'].map((value, column) => ({ row: 0, column, content: { value }, style }))
  editor.edit(workbook => editCells(workbook, sheetId, cells))
  const [grown, ...others] = widths()
  // "3,720.00" has 8 characters and so needs at least 80 px.
  expect(grown).toBeGreaterThanOrEqual(10 * '3,720.00'.length)
  expect(others).toEqual([byHand, ofText])
  // For the assistant, which sees no "####", it counts less that somebody has.
  const wider = await wideningFor(editor, grid, sheetId, { startRow: 0, endRow: 0, startColumn: 1, endColumn: 2 })
  // Column 1 is widened although its width was set by hand. The text in column 2 has no filled
  // neighbour on its right, so it is not cut off and its column stays.
  editor.edit(wider!)
  expect([widths()[1]! >= 10 * '3,720.00'.length, widths()[2]]).toEqual([true, ofText])
  editor.undo()
  const field = { startRow: 0, endRow: 0, startColumn: 1, endColumn: 2 }
  editor.edit(workbook => withFeature(workbook, sheetId, 'merges', [field]))
  // A merge over two columns is passed over, number or not, which leaves nothing to widen.
  expect(await wideningFor(editor, grid, sheetId, field)).toBeUndefined()
  editor.undo()

  // So it does for short texts that a neighbour cuts off. Others are not read as a whole anyway.
  const texts = ['A short text', 'A longer text that tells what was done', 1].map((value, column) => ({
    row: 5,
    column,
    content: { value },
  }))
  editor.edit(workbook => editCells(workbook, sheetId, texts))
  editor.edit((await wideningFor(editor, grid, sheetId, { startRow: 5, endRow: 5, startColumn: 0, endColumn: 2 }))!)
  // The first text needs 120 px plus padding and is cut off by its neighbour, so it gets its room.
  // The second would need 380 px, which is beyond the limit for short texts, and column 1 keeps
  // its width.
  expect([widths()[0]! >= 10 * 'A short text'.length, widths()[1]]).toEqual([true, byHand])
  // Two steps go back, the widening and the texts, so that the widths are the earlier ones again.
  editor.undo()
  editor.undo()

  // The result of a formula comes later. It is one step all the same.
  editor.shown([{ startRow: 0, endRow: 9, startColumn: 0, endColumn: 9 }])
  const total = { row: 1, column: 2, content: { value: null, formula: { text: 'A1*1000', steps: 0 } }, style }
  editor.edit(workbook => editCells(workbook, sheetId, [total]))
  await expect.poll(() => widths()[2]).toBeGreaterThanOrEqual(10 * '3,720,000.00'.length)
  // A single undo takes back both the formula and the width that came with its result.
  editor.undo()
  expect(widths()).toEqual([grown, ...others])

  // A wrapped text needs fewer lines once its column is wide.
  const height = (): number => sheetLines(editor.book, editor.sheet, widthUnit).rows.sizeOf(2)
  const usual = height()
  const note = { row: 2, column: 1, content: { value: 'one two three' }, style: { wrapText: true } }
  // The text needs 130 px on one line, far more than a column of 5 characters has, so it wraps.
  editor.edit(workbook => editCells(workbook, sheetId, [note]))
  expect(height()).toBeGreaterThan(usual)
  // As the grid does when it paints them.
  const isRead = (): boolean => {
    const cell = editor.book.cell(editor.sheet, { row: 2, column: 0 })
    editor.file.cells.request()
    return !cell.isMissing
  }
  // Rows with cells that are still missing are not fitted at once. Waiting for the neighbour in
  // column 0 lets the next height be checked without polling.
  await expect.poll(isRead).toBe(true)
  editor.edit(workbook => setLineLook(workbook, sheetId, 'columns', 1, 1, { size: 40 }))
  // With 40 characters the text fits on one line, and the row falls back to the usual height
  // instead of keeping the larger one.
  expect(height()).toBe(usual)

  // The button of a filter stands beside the header, not over it.
  const list = { startRow: 4, startColumn: 2, endRow: 6, endColumn: 2 }
  editor.edit(workbook => editCells(workbook, sheetId, [{ row: 4, column: 2, content: { value: 'Lawyer' } }]))
  // A text alone does not widen its column; only the filter's button in the next step does.
  expect(widths()[2]).toBe(ofText)
  editor.edit(workbook => withFeature(workbook, sheetId, 'filter', { range: list }))
  expect(widths()[2]).toBeGreaterThan(10 * 'Lawyer'.length + CELL_BUTTON_PX)
})

test('results find room on a sheet that is just there, and in a column that is', async () => {
  const editor = await openSheetsEditor(
    desk,
    desk.file('dates.xlsx', await buildXlsx({ sheets: { Fees: '<row r="1"><c r="A1"><v>1</v></c></row>' } })),
  )
  const widthUnit = { digitPx: 7 }
  const grid = {
    widthUnit,
    measure: { width: (_: string, text: string) => 10 * text.length, heights: () => ({ ascent: 10, descent: 4 }) },
    linesOf: (sheet: Sheet) => sheetLines(editor.book, sheet, widthUnit),
  } as unknown as Grid
  growLines(editor, grid)
  const width = (sheetId: string, column: number): number =>
    sheetLines(editor.book, editor.book.sheet(sheetId), widthUnit).columns.sizeOf(column)
  const enter = (sheetId: string, column: number): void => {
    // The formula is marked with the present number of steps, so that the column inserted before
    // it is not applied to its text afterwards.
    const content = { value: null, formula: { text: 'DATE(2025,12,31)', steps: editor.snapshot.workbook.steps.length } }
    editor.edit(workbook => editCells(workbook, sheetId, [{ row: 0, column, content, style: { numberFormat: 'dddd dd/mm/yyyy' } }]))
  }
  const { sheetId } = editor.snapshot
  editor.shown([{ startRow: 0, endRow: 9, startColumn: 0, endColumn: 9 }])
  // The result has to find room in a column that did not exist when the workbook was opened.
  editor.edit(workbook => insertLines(workbook, sheetId, 'columns', 1, 1))
  enter(sheetId, 1)
  // The date is shown with 20 characters, which makes 200 px.
  await expect.poll(() => width(sheetId, 1)).toBeGreaterThanOrEqual(10 * 'Wednesday 31/12/2025'.length)

  // The new sheet has no earlier state to compare with, and its formula is entered before any
  // result has come.
  editor.edit(workbook => addSheet(workbook, blankSheet('new', 'Terms'), 1), { sheetId: 'new' })
  editor.shown([{ startRow: 0, endRow: 9, startColumn: 0, endColumn: 9 }])
  enter('new', 0)
  await expect.poll(() => width('new', 0)).toBeGreaterThanOrEqual(10 * 'Wednesday 31/12/2025'.length)
})

test('lines that have grown go on growing once the workbook was saved and opened again, and titles and turned headings find room', async () => {
  const path = desk.file('grown.xlsx', await buildXlsx({ sheets: { Fees: '' } }))
  // Opens the same path with a new editor, so that the second call sees only what was saved.
  const open = async () => {
    const editor = await openSheetsEditor(desk, path)
    const widthUnit = { digitPx: 7 }
    const linesOf = (sheet: Sheet) => sheetLines(editor.book, sheet, widthUnit)
    const measure = { width: (_: string, text: string) => 10 * text.length, heights: () => ({ ascent: 10, descent: 4 }) }
    growLines(editor, { widthUnit, measure, linesOf } as unknown as Grid)
    const { sheetId } = editor.snapshot
    const enter = (row: number, column: number, value: string | number, style: WorkbookStyleEdit): void =>
      editor.edit(workbook => editCells(workbook, sheetId, [{ row, column, content: { value }, style }]))
    // The heights of the first three rows and the width of the second column, in this order.
    const sizes = () => {
      const { rows, columns } = linesOf(editor.sheet)
      return [rows.sizeOf(0), rows.sizeOf(1), rows.sizeOf(2), columns.sizeOf(1)] as const
    }
    return { editor, enter, sizes }
  }
  const first = await open()
  // Taken while the sheet is empty, as the measure for the heights below.
  const [usual] = first.sizes()
  const title = { startRow: 0, endRow: 0, startColumn: 0, endColumn: 3 }
  // The title is merged over columns but lies in one row, so it still counts for that row's
  // height.
  first.editor.edit(workbook => withFeature(workbook, first.editor.snapshot.sheetId, 'merges', [title]))
  first.enter(0, 0, 'Account', { fontSize: 24 })
  first.enter(1, 0, 'Client', { textRotation: 90 })
  first.enter(2, 0, 'one two', { wrapText: true })
  first.enter(2, 1, 1000, { numberFormat: '#,##0.00' })
  const before = first.sizes()
  expect(before[0]).toBeGreaterThan(1.5 * usual)
  // Turned by 90 degrees, the 60 px length of "Client" becomes height.
  expect(before[1]).toBeGreaterThanOrEqual(10 * 'Client'.length)
  expect(before[2]).toBe(2 * usual)
  await saveSheetsEditor(first.editor)

  const again = await open()
  expect(again.sizes()).toEqual(before)
  again.enter(2, 0, 'one two three four', { wrapText: true })
  again.enter(2, 1, 1_000_000, { numberFormat: '#,##0.00' })
  // Had the saved sizes come back as set by hand, neither the row nor the column would grow here.
  expect(again.sizes()[2]).toBeGreaterThan(before[2])
  expect(again.sizes()[3]).toBeGreaterThanOrEqual(10 * '1,000,000.00'.length)
})

test('rows that nobody has looked at get the height that their texts need in a wider column, also while a filter hides them', async () => {
  const cell = (row: number, column: string, text: string): string =>
    `<c r="${column}${row}" s="1" t="inlineStr"><is><t>${text}</t></is></c>`
  // All rows have a height in the file that is not marked as custom, so it may be refitted. Every
  // second one holds "b" and is hidden, in line with the filter that keeps "a".
  const rows = Array.from({ length: 100 }, (_, at) => {
    const [row, kept] = [at + 1, at % 2 === 0 ? 'a' : 'b']
    return `<row r="${row}" ht="90"${kept === 'b' ? ' hidden="1"' : ''}>${cell(row, 'A', 'one two three')}${cell(row, 'B', kept)}</row>`
  })
  const filter = '<autoFilter ref="A1:B100"><filterColumn colId="1"><filters><filter val="a"/></filters></filterColumn></autoFilter>'
  const styles = '<cellXfs count="2"><xf/><xf><alignment wrapText="1"/></xf></cellXfs>'
  const content = `<sheetData>${rows.join('')}</sheetData>${filter}`
  const editor = await openSheetsEditor(desk, desk.file('events.xlsx', await buildXlsx({ sheets: { Events: content }, styles })))
  const widthUnit = { digitPx: 7 }
  const linesOf = (sheet: Sheet) => sheetLines(editor.book, sheet, widthUnit)
  const measure = { width: (_: string, text: string) => 10 * text.length, heights: () => ({ ascent: 10, descent: 4 }) }
  growLines(editor, { widthUnit, measure, linesOf } as unknown as Grid)
  const { sheetId } = editor.snapshot
  // Row 98 is shown and row 99 is filtered out; both lie near the end, where no cell has been
  // asked for.
  const heights = (): number[] => [98, 99].map(row => linesOf(editor.sheet).rows.sizeOf(row))
  // 90 points are 120 px, and a hidden row has the size 0.
  expect(heights()).toEqual([120, 0])
  editor.edit(workbook => setLineLook(workbook, sheetId, 'columns', 0, 0, { size: 40 }))
  // Unread rows are fitted after the edit, once their cells have been read, hence the polling.
  await expect.poll(heights).toEqual([20, 0])
  editor.edit(workbook => withFeature(workbook, sheetId, 'filter', null))
  // Row 99 shows up with the new height, so it was refitted while the filter still hid it.
  expect(heights()).toEqual([20, 20])
  // Nobody sees the texts of a hidden column.
  editor.edit(workbook => setLineLook(workbook, sheetId, 'columns', 0, 0, { isHidden: true }))
  editor.edit(workbook => editCells(workbook, sheetId, [{ row: 98, column: 0, content: { value: 'one two three four' } }]))
  // No change is expected, so there is nothing to poll for; the wait gives a late refit time to
  // show.
  await new Promise(done => setTimeout(done, 100))
  expect(heights()).toEqual([20, 20])
  // Four edits were made: the width, the filter, the hidden column and the text. The fitted
  // heights go back with them and take no steps of their own.
  for (let step = 0; step < 4; step++) editor.undo()
  expect(heights()).toEqual([120, 0])
})
