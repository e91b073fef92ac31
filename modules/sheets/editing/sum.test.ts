import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { valueWriting } from '../../../main/xlsx/number-format'
import { parseA1Area } from '../../../main/xlsx/package'
import type { CellEntry } from '../entry/cell-entry'
import { formatOfResult } from '../entry/entered-cells'
import { editCells } from '../model/edits/cells'
import { areaText } from '../model/selection'
import { figuresOf, type Figures } from './figures'
import { formatWithCents } from './formats'
import { insertSum } from './sum'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a column whose last amount is still to come gets its sum as the others do', async () => {
  const editor = await openSheetsEditor(desk, desk.file('budget.xlsx', await buildXlsx({ sheets: { A: '' } })))
  const rows = [
    ['', 'Budget', 'Actual', 'Notes', 'Diff'],
    ['Rent', 10, 12, 'paid', 2],
    ['Travel', 5, null, null, -5],
  ]
  const total = { row: 3, column: 1, content: { value: null, formula: { text: 'SUM(B2:B3)', steps: 0 } } }
  for (const [selected, sums, hasTotal = false] of [
    ['B4:E4', 'B4 C4 E4: =SUM(E2:E3)'],
    ['C4', 'C4: =SUM(C2:C3)', true],
    // Without a total beside it, the amounts before it are nearer.
    ['C3', 'C3: =SUM(C2)'],
    ['F3', 'F3: =SUM(E3)'],
  ] as const) {
    const cells = rows.flatMap((values, row) => values.map((value, column) => ({ row, column, content: { value } })))
    editor.edit(workbook => editCells(workbook, editor.sheet.id, [...cells, ...(hasTotal ? [total] : [])]))
    const area = parseA1Area(selected)!
    editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
    let opened = ''
    const entry = { open: (text: string) => (opened = text), commit: () => true, snapshot: { isOpen: false } }
    await insertSum(editor, entry as unknown as CellEntry)
    expect(`${editor.snapshot.selection.ranges.map(range => areaText(range)).join(' ')}: ${opened}`).toBe(sums)
    editor.undo()
  }
  editor.close()
})

test('what amounts come to is shown with their cents, and never as a date', async () => {
  const editor = await openSheetsEditor(desk, desk.file('fees.xlsx', await buildXlsx({ sheets: { A: '' } })))
  const [whole, withCents] = ['#,##0', '#,##0.00']
  const cells = [
    [1, 1000.5, whole],
    [2, 12.5, withCents],
    [3, 45_658, 'd/m/yyyy'],
    [4, 6.25, undefined],
  ] as const
  editor.edit(workbook =>
    editCells(
      workbook,
      editor.sheet.id,
      cells.map(([row, value, numberFormat]) => ({ row, column: 0, content: { value }, ...(numberFormat && { style: { numberFormat } }) })),
    ),
  )
  const rules = valueWriting('en')
  expect(formatOfResult(editor.book, editor.sheet.id, 'SUM(A2:A3)', rules)).toBe(withCents)
  const figuresIn = async (area: string): Promise<Figures | undefined> => {
    const range = parseA1Area(area)!
    editor.select({ active: { row: range.startRow, column: 0 }, ranges: [range] })
    return figuresOf(editor, () => true)
  }
  expect(await figuresIn('A4:A5')).toEqual({ count: 2, sum: 6.25, average: 6.25 })
  const { average, numberFormat } = (await figuresIn('A2:A3'))!
  expect([formatWithCents(average!, numberFormat!), formatWithCents(2, numberFormat!)]).toEqual([withCents, whole])
})
