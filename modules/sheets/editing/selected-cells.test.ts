import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { readEntered } from '../book/read-cells'
import { withFeature } from '../model/edits/features'
import { editCells } from '../model/edits/cells'
import { withoutTotal } from './selected-cells'
import { sortSelection } from './sort'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a total at the end of a list is known by its formula or its words, and no client is taken for one', async () => {
  const editor = await openSheetsEditor(desk, desk.file('total.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const { sheet } = editor
  const enter = (label: string): void =>
    editor.edit(workbook =>
      editCells(
        workbook,
        sheet.id,
        ['Client', 'Rui', 'Ana', label].map((value, row) => ({ row, column: 0, content: { value } })),
      ),
    )
  const found: Record<string, number> = {}
  const labels = [
    'Total',
    'TOTAL:',
    'Total geral',
    'Subtotal (€)',
    'Total a pagar',
    'Gesamtsumme',
    'Total Media',
    'Totality Ltd',
    'Summers',
  ]
  for (const label of labels) {
    enter(label)
    found[label] = (await withoutTotal(editor.book, editor.sheet, parseA1Area('A1:B4')!)).endRow + 1
  }
  expect(found).toEqual(Object.fromEntries(labels.map((label, at) => [label, at < 6 ? 3 : 4])))
  editor.close()
})

test('all that counts on with a total belongs to the end of a list, and no row of the list does', async () => {
  const editor = await openSheetsEditor(desk, desk.file('totals.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const list = ['Fees', 100, 200, 300]
  for (const [ends, rows] of [
    [['=SUM(B2:B4)', '=B5*23%', '=B5+B6'], 4],
    [['=SUM(B2:B4)', '=SUM(B2:B4)*23%', '=SUM(B5:B6)', -50, '=B7+B8'], 4],
    // A subtotal within the list, and a balance.
    [['=SUM(B2:B4)', 400, 500, '=SUM(B6:B7)', '=B5+B8'], 7],
    [['=B4+10', '=B5+10'], 6],
  ] as const) {
    const cells = [...list, ...ends].map((value, row) => {
      const isFormula = typeof value === 'string' && value.startsWith('=')
      return { row, column: 1, content: isFormula ? { value: null, formula: { text: value.slice(1), steps: 0 } } : { value } }
    })
    editor.edit(workbook => editCells(workbook, editor.sheet.id, cells))
    const block = { startRow: 0, endRow: cells.length - 1, startColumn: 0, endColumn: 1 }
    expect([ends, (await withoutTotal(editor.book, editor.sheet, block)).endRow + 1]).toEqual([ends, rows])
  }
  editor.close()
})

test('records are sorted whole when cells of some columns are selected, and a merged cell lets none of them hide', async () => {
  const row = (values: (string | number)[], at: number): string => {
    const cells = values.map((value, column) => {
      const text = typeof value === 'string' ? ` t="inlineStr"><is><t>${value}</t></is>` : `><v>${value}</v>`
      return `<c r="${'ABC'[column]}${at + 1}"${text}</c>`
    })
    return `<row r="${at + 1}">${cells.join('')}</row>`
  }
  const records = [
    ['Client', 'Amount', 'Court'],
    ['Zoe', 30, 'z'],
    ['Ana', 10, 'a'],
    ['Rui', 20, 'r'],
    ['Total', 60],
  ]
  const above = { above: [['Fees of 2026']], apart: [['Fees of 2026'], ['in euro'], []] }
  const sheets = Object.entries(above).map(([name, titles]) => [name, [...titles, ...records].map(row).join('')])
  const said: string[] = []
  const path = desk.file('records.xlsx', await buildXlsx({ sheets: Object.fromEntries(sheets) as Record<string, string> }))
  const editor = await openSheetsEditor(desk, path, message => void said.push(message))
  const shown = async (): Promise<string> => {
    const found: unknown[] = []
    for await (const { cells } of readEntered(editor.book, editor.sheet, parseA1Area('A1:C9')!))
      found.push(cells.map(({ cell }) => cell.value).join(' '))
    return found.slice(-4).join(', ')
  }
  for (const [sheet, ranges] of [
    ['above', ['A1:A1048576', 'A1:B1048576', 'A3:A5', 'A3:B5', 'A4']],
    ['apart', ['A1:A1048576', 'A1:B1048576', 'A6']],
  ] as const) {
    editor.showSheet(editor.snapshot.workbook.sheets.find(({ name }) => name === sheet)!.id)
    for (const selected of ranges) {
      const area = parseA1Area(selected)!
      editor.select({ active: { row: area.startRow, column: 0 }, ranges: [area] })
      await sortSelection(editor, false)
      expect([sheet, selected, await shown()]).toEqual([sheet, selected, 'Ana 10 a, Rui 20 r, Zoe 30 z, Total 60'])
      // The next command finds the same list.
      await sortSelection(editor, true)
      expect([sheet, selected, await shown()]).toEqual([sheet, selected, 'Zoe 30 z, Rui 20 r, Ana 10 a, Total 60'])
    }
  }
  const merged = parseA1Area('A5:A6')!
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'merges', [merged]))
  await sortSelection(editor, false)
  expect([await shown(), said.length]).toEqual(['Zoe 30 z, Rui 20 r, Ana 10 a, Total 60', 1])
  editor.close()
})
