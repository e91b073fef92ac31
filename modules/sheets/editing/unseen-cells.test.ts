// Commands that change cells which nobody has scrolled to yet.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { LAST_ROW } from '../../../main/xlsx/contract'
import { valueWriting } from '../../../main/xlsx/number-format'
import { readLast } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { CellEntry } from '../entry/cell-entry'
import { Asked } from '../features/asked'
import { ConditionalLooks } from '../features/conditional-formats/looks'
import { CellSearch } from '../features/finding/search'
import { isAllowed, isAllowedLater, validationAt } from '../features/validation/allowed'
import { editCells } from '../model/edits/cells'
import { figuresOf } from './figures'
import { fillArea, fillFromEdge } from './fill'
import { sortArea } from './sort'
import { insertSum } from './sum'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const LIST = { startRow: 0, endRow: 3, startColumn: 0, endColumn: 0 }
const RULES = valueWriting('en', 'm/d/yyyy')

test('cells are filled, replaced and sorted wherever they are, with what was entered meanwhile', async () => {
  const rows = ['Lisboa 4', 'Porto', 'Lisboa', 'Braga'].map(
    (text, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="inlineStr"><is><t>${text}</t></is></c></row>`,
  )
  const path = desk.file('towns.xlsx', await buildXlsx({ sheets: { A: rows.join('') } }))
  const replaceAll = async (editor: SheetsEditor): Promise<void> => {
    const search = new CellSearch(editor, () => RULES)
    search.find({ text: 'lisboa', matchCase: false, wholeWords: false, inAllSheets: true })
    await search.replaceAll('Faro', { signal: new AbortController().signal, tell: () => undefined })
    search.close()
  }
  const fillColumn = (editor: SheetsEditor): Promise<void> => {
    editor.select({ active: { row: 0, column: 0 }, ranges: [{ ...LIST, endRow: LAST_ROW }] })
    return fillFromEdge(editor, 'row')
  }
  const sortWhileTyping = async (editor: SheetsEditor): Promise<void> => {
    const sorted = sortArea(editor, LIST, [{ column: 0, isDescending: false }])
    editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 1, column: 0, content: { value: 'Évora' } }]))
    await sorted
  }
  for (const [name, command, expected] of [
    ['fill the whole column', fillColumn, ['Lisboa 4', 'Lisboa 4', 'Lisboa 4', 'Lisboa 4']],
    ['fill down', editor => fillFromEdge(editor, 'row'), ['Lisboa 4', 'Lisboa 4', 'Lisboa 4', 'Lisboa 4']],
    [
      'go on',
      editor => fillArea(editor, { ...LIST, endRow: 0 }, { ...LIST, endRow: 2 }, false),
      ['Lisboa 4', 'Lisboa 5', 'Lisboa 6', 'Braga'],
    ],
    ['replace', replaceAll, ['Faro 4', 'Porto', 'Faro', 'Braga']],
    ['sort', sortWhileTyping, ['Braga', 'Évora', 'Lisboa', 'Lisboa 4']],
  ] as [string, (editor: SheetsEditor) => Promise<void>, string[]][]) {
    const editor = await openSheetsEditor(desk, path)
    editor.select({ active: { row: 0, column: 0 }, ranges: [LIST] })
    await command(editor)
    const found: unknown[] = []
    for await (const { cells } of readLast(editor.book, editor.sheet, LIST)) found.push(cells[0]!.cell.value)
    expect(found, name).toEqual(expected)
    expect(editor.book.usedArea(editor.sheet).endRow, name).toBe(LIST.endRow)
    editor.close()
  }
})

test('what is left of a text is read as it would be typed, but for the numbers of files, and the search goes on while its bar closes', async () => {
  const fields = ['1,000.50 €', "'tis 5 €", '=5 €', '3-4-2025 €', 'x', '1/2 €', '007 €']
  const rows = fields.map((text, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="inlineStr"><is><t>${text}</t></is></c></row>`)
  const editor = await openSheetsEditor(desk, desk.file('euros.xlsx', await buildXlsx({ sheets: { A: rows.join('') } })))
  const search = new CellSearch(editor, () => RULES)
  search.find({ text: ' €', matchCase: false, wholeWords: false, inAllSheets: false })
  const found = [search.go(1), search.go(1)]
  search.close()
  await Promise.all(found)
  expect(editor.snapshot.selection.active).toEqual({ row: 2, column: 0 })
  await search.replaceAll('', { signal: new AbortController().signal, tell: () => undefined })
  const shown = fields.map((_, row) => editor.book.cell(editor.sheet, { row, column: 0 }))
  expect(shown.map(({ value }) => value)).toEqual([1000.5, "'tis 5", '=5', 45_720, null, '1/2', '007'])
  expect(shown[3]!.style.numberFormat).toBe('m/d/yyyy')
})

test.each([
  ['a name', '<c r="A1" t="inlineStr"><is><t>Fees</t></is></c>'],
  ['a month', '<c r="A1" s="1"><v>45717</v></c>'],
  ['years', '<c r="A1"><v>2025</v></c><c r="B1"><v>2026</v></c>'],
])('numbers below %s that nobody has seen are summed too, and none is written over', async (_, heading) => {
  // The second amount is missing.
  const rows = [heading, '<c r="A2"><v>1</v></c>', '<c r="B3" t="str"><v>free</v></c>', '<c r="A4"><v>3</v></c>']
  const texts = { A: rows.map((row, at) => `<row r="${at + 1}">${row}</row>`).join('') }
  const path = desk.file('fees.xlsx', await buildXlsx({ sheets: texts, styles: '<cellXfs count="2"><xf/><xf numFmtId="17"/></cellXfs>' }))
  for (const [selected, sum, row = 4] of [
    [{ ...LIST, startRow: 4, endRow: 4 }, '=SUM(A2:A4)'],
    [LIST, '=SUM(A2:A4)'],
    [{ ...LIST, endRow: 4 }, '=SUM(A2:A4)'],
    // Rows that come between are to count.
    [{ ...LIST, startRow: 6, endRow: 6 }, '=SUM(A2:A6)', 6],
  ] as const) {
    const editor = await openSheetsEditor(desk, path)
    editor.select({ active: { row: selected.startRow, column: 0 }, ranges: [selected] })
    const opened: string[] = []
    const entry = { open: (text?: string) => void opened.push(text!), commit: () => true, snapshot: { isOpen: false } }
    await insertSum(editor, entry as unknown as CellEntry)
    expect([opened, editor.snapshot.selection.active.row]).toEqual([[sum], row])
    editor.close()
  }
})

test('formulas that nobody has looked at count with what they give now', async () => {
  const rows = Array.from({ length: 40 }, (_, at) => {
    const row = at + 1
    const rate = row === 1 ? '<c r="D1"><v>1</v></c>' : ''
    return `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><f>A${row}*$D$1</f><v>${row}</v></c>${rate}</row>`
  })
  const content = `<sheetData>${rows.join('')}</sheetData>
    <conditionalFormatting sqref="B1:B40"><cfRule type="top10" dxfId="0" priority="1" rank="1"/></conditionalFormatting>
    <dataValidations count="1"><dataValidation type="list" sqref="F1" showErrorMessage="1"><formula1>$B$1:$B$40</formula1></dataValidation></dataValidations>`
  const styles = '<dxfs count="1"><dxf><font><b/></font></dxf></dxfs>'
  const editor = await openSheetsEditor(desk, desk.file('rates.xlsx', await buildXlsx({ sheets: { A: content }, styles })))
  const { sheet } = editor
  // Each row with its double, but for the last, which is now the least.
  editor.edit(workbook =>
    editCells(workbook, sheet.id, [
      { row: 0, column: 3, content: { value: 2 } },
      { row: 39, column: 0, content: { value: 0 } },
    ]),
  )
  editor.select({ active: { row: 0, column: 1 }, ranges: [{ startRow: 0, endRow: 39, startColumn: 1, endColumn: 1 }] })
  expect(await figuresOf(editor, () => true)).toMatchObject({ count: 40, sum: 1560 })
  const listed = { row: 0, column: 5 }
  const rule = validationAt(editor, listed)!
  expect([
    isAllowed(editor, rule, listed, 78),
    await isAllowedLater(editor, rule, listed, 78),
    isAllowed(editor, rule, listed, 39),
  ]).toEqual([undefined, true, false])
  const search = new CellSearch(editor, () => RULES)
  search.find({ text: '78', matchCase: false, wholeWords: false, inAllSheets: false })
  await expect.poll(() => search.found()?.total).toBe(1)
  search.close()
  const asked = new Asked(editor, () => undefined)
  const looks = new ConditionalLooks(editor, asked)
  const isMarked = (row: number): boolean => {
    const look = looks.looks(editor.sheet).at(row, 1)
    asked.request()
    editor.file.cells.request()
    return look?.style?.bold === true
  }
  // As they are shown: what is in sight is calculated for the screen.
  await editor.calculation.settle([{ sheetId: sheet.id, area: { startRow: 38, endRow: 39, startColumn: 1, endColumn: 1 } }])
  await expect.poll(() => [isMarked(38), isMarked(39)]).toEqual([true, false])
  editor.close()
})

test('the merged title of a sheet is one cell: with it selected, the whole sheet is searched', async () => {
  const rows = ['Fees of Lisboa', 'Porto', 'Lisboa'].map(
    (text, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="inlineStr"><is><t>${text}</t></is></c></row>`,
  )
  const content = `<sheetData>${rows.join('')}</sheetData><mergeCells><mergeCell ref="A1:F1"/></mergeCells>`
  const editor = await openSheetsEditor(desk, desk.file('title.xlsx', await buildXlsx({ sheets: { A: content } })))
  for (const [endRow, total] of [
    [0, 2],
    // Several cells are what the user wants searched.
    [1, 1],
  ] as const) {
    editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, endRow, startColumn: 0, endColumn: 5 }] })
    const search = new CellSearch(editor, () => RULES)
    search.find({ text: 'lisboa', matchCase: false, wholeWords: false, inAllSheets: false })
    await expect.poll(() => search.found()?.total).toBe(total)
    search.close()
  }
  editor.close()
})
