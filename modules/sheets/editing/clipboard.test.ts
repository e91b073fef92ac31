import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import type { SheetsEditor } from '../editor/sheets-editor'
import { insertLines } from '../model/edits/lines'
import { cellSelection } from '../selection/selection'
import { copyCells, pasteCopied } from './clipboard'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a copied formula counts from its own cell, whatever rows come or go before it is pasted, and on other sheets too', async () => {
  const path = desk.file('months.xlsx', await buildXlsx({ sheets: { Jan: '<row r="2"><c r="B2"><f>A2+$A$1</f></c></row>', Feb: '' } }))
  const insertRow = (editor: SheetsEditor): void => editor.edit(workbook => insertLines(workbook, editor.sheet.id, 'rows', 0, 1))
  for (const [name, before, between, formula] of [
    ['nothing inserted', [], [], 'C5+$A$1'],
    ['a row inserted before', [insertRow], [], 'C5+$A$2'],
    ['a row inserted after', [], [insertRow], 'C5+$A$2'],
    ['a row inserted, and taken back', [insertRow], [(editor: SheetsEditor) => editor.undo()], 'C5+$A$2'],
  ] as const) {
    for (const target of [0, 1]) {
      const editor = await openSheetsEditor(desk, path)
      for (const change of before) change(editor)
      editor.select(cellSelection({ row: 1 + before.length, column: 1 }))
      const { copied } = (await copyCells(editor, false))!
      for (const change of between) change(editor)
      editor.showSheet(editor.snapshot.workbook.sheets[target]!.id, cellSelection({ row: 4, column: 3 }))
      await pasteCopied(editor, copied)
      const pasted = editor.book.cell(editor.sheet, { row: 4, column: 3 })
      expect(editor.book.formula(editor.sheet, pasted.formula!), `${name}, onto sheet ${target + 1}`).toBe(formula)
      editor.close()
    }
  }
})
