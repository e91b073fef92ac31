import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { parseA1Area, toA1Address } from '../../../main/xlsx/package'
import { readLast } from '../book/read-cells'
import { editCells } from '../model/edits/cells'
import { continueFormulas } from './continued-formulas'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const LIST = { A2: 100, B2: '=A2*0.23', C2: '=A2+B2', A3: 50, B3: '=A3*0.23', C3: '=A3+B3' }

test.each([
  ['a new entry', { ...LIST, A4: 10 }, 'A4', { B4: 'A4*0.23', C4: 'A4+B4' }],
  ['two of them', { ...LIST, A4: 10, A5: 20 }, 'A4:A5', { B4: 'A4*0.23', C4: 'A4+B4', B5: 'A5*0.23', C5: 'A5+B5' }],
  ['a total', { ...LIST, A4: '=SUM(A2:A3)' }, 'A4', {}],
  ['a remark', { ...LIST, E4: 'paid' }, 'E4', {}],
  ['a note below the amounts', { ...LIST, A4: 'without VAT' }, 'A4', {}],
  ['an entry that has its own', { ...LIST, A4: 10, B4: 0 }, 'A4', { C4: 'A4+B4' }],
  ['the second half of an entry', { A2: 1, B2: 5, C2: '=A2*B2', A3: 2, B3: 6, C3: '=A3*B3', A4: 3, B4: 7 }, 'B4', { C4: 'A4*B4' }],
  ['a remark beside an entry that is not reckoned', { ...LIST, A4: 10, E4: 'free' }, 'E4', {}],
  ['an entry between two', { A2: 1, B2: '=A2*2', A3: 5, A4: 3, B4: '=A4*2' }, 'A3', { B3: 'A3*2' }],
  ['an entry before the first', { B1: 'Double', A2: 5, A3: 1, B3: '=A3*2', A4: 3, B4: '=A4*2' }, 'A2', { B2: 'A2*2' }],
  ['a year above amounts', { A1: 2026, A2: 1, B2: '=A2*2', A3: 3, B3: '=A3*2' }, 'A1', {}],
  ['a running sum', { B1: 'So far', A2: 5, A3: 1, B3: '=SUM(A$3:A3)', A4: 3, B4: '=SUM(A$3:A4)' }, 'A2', {}],
  [
    'an entry before others of a balance',
    { A2: 1, B2: '=B1+A2', A3: 2, B3: '=B2+A3', A4: 3, A5: 4, B5: '=B3+A5' },
    'A4',
    { B4: 'B3+A4', B5: 'B4+A5' },
  ],
])('%s goes on with the formulas of its list', async (_, cells, written, expected) => {
  const editor = await openSheetsEditor(desk, desk.file('list.xlsx', await buildXlsx({ sheets: { Fees: '' } })))
  const edits = Object.entries(cells).map(([address, value]) => {
    const { startRow: row, startColumn: column } = parseA1Area(address)!
    const isFormula = typeof value === 'string' && value.startsWith('=')
    return { row, column, content: isFormula ? { value: null, formula: { text: value.slice(1), steps: 0 } } : { value } }
  })
  editor.edit(workbook => editCells(workbook, editor.sheet.id, edits))
  await continueFormulas(editor, { sheetId: editor.sheet.id, area: parseA1Area(written)! })
  const { book, sheet } = editor
  const found: Record<string, string> = {}
  for await (const { row, cells: inRow } of readLast(book, sheet)) {
    for (const { column, cell } of inRow) {
      const address = toA1Address(row, column)
      const formula = cell.formula && book.formula(sheet, cell.formula)
      if (formula && `=${formula}` !== (cells as Record<string, unknown>)[address]) found[address] = formula
    }
  }
  expect(found).toEqual(expected)
  editor.close()
})
