import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { editCells } from '../model/edits/cells'
import { withoutTotal } from './selected-cells'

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
