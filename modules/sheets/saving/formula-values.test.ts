// What a saved workbook tells a program that does not calculate.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { readLast } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { editCells } from '../model/edits/cells'
import { insertLines } from '../model/edits/lines'
import { readFormulaCells } from '../book/formula-cells'

/**
 * One desk serves all three tests, so each writes a file under its own name and closes its editors
 * before the file is opened again.
 */
let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('results are stored as they are, without what their format shows around them', async () => {
  // The last section of the format, for text, puts space on both sides of it. A result taken as
  // displayed would carry that space into the file, so "open" would no longer equal a plain
  // "open".
  const styles =
    '<numFmts count="1"><numFmt numFmtId="170" formatCode="_-* #,##0.00_-;-* #,##0.00_-;_-* &quot;-&quot;??_-;_-@_-"/></numFmts>' +
    '<fonts><font/></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf numFmtId="170" applyNumberFormat="1"/></cellXfs>'
  // The formulas go into B1 to E1 without stored values, so whatever is read back later must come
  // from the save.
  const formulas = ['IF(A1=1,&quot;paid&quot;,&quot;open&quot;)', 'A1/(A1-2)', 'A1=2', 'A1&amp;&quot;&quot;'].map(
    (formula, at) => `<c r="${'BCDE'[at]}1" s="1"><f>${formula}</f></c>`,
  )
  const sheets = { A: `<row r="1"><c r="A1"><v>1</v></c>${formulas.join('')}</row>` }
  const path = desk.file('fees.xlsx', await buildXlsx({ sheets, styles }))
  const editor = await openSheetsEditor(desk, path)
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 0, column: 0, content: { value: 2 } }]))
  await saveSheetsEditor(editor)
  editor.close()
  const reopened = await openSheetsEditor(desk, path)
  const { sessionId, sheets: saved } = reopened.file
  const cells = await readFormulaCells(reopened.api, { sessionId, sheetId: saved[0]!.id })
  // With A1 changed from 1 to 2, the condition A1=1 fails and gives "open", 2/(2-2) divides by
  // zero, A1=2 holds, and joining with an empty text makes the text "2", not a number.
  expect(cells.map(({ value }) => value)).toEqual(['open', '#DIV/0!', true, '2'])
  reopened.close()
})

test('errors that only this program has are not stored as results', async () => {
  const path = desk.file('circle.xlsx', await buildXlsx({ sheets: { A: '<row r="1"><c r="A1"><v>1</v></c></row>' } }))
  const editor = await openSheetsEditor(desk, path)
  editor.edit(workbook => {
    // Row 1, column 0 is A2 itself, so the formula refers to its own cell and can't have a result.
    const content = { value: null, formula: { text: 'A2+1', steps: 0 } }
    return editCells(workbook, editor.sheet.id, [{ row: 1, column: 0, content }])
  })
  await saveSheetsEditor(editor)
  editor.close()
  const reopened = await openSheetsEditor(desk, path)
  const { sessionId, sheets, record } = reopened.file
  expect(await readFormulaCells(reopened.api, { sessionId, sheetId: sheets[0]!.id })).toMatchObject([{ formula: 'A2+1', value: null }])
  // For such an error resultsFor sends no value and answers hasAllResults as false. The file has
  // to ask for calculation instead, or the formula would stay without a result.
  expect(record.asksForCalculation).toBe(true)
  reopened.close()
})

test('formulas of many values and their results come back as they are, and go with what they are made of', async () => {
  const names = ['Silva', 'Costa', 'Silva', 'Ng']
  const rows = names.map(
    (name, at) =>
      `<row r="${at + 1}"><c r="A${at + 1}" t="inlineStr"><is><t>${name}</t></is></c><c r="B${at + 1}"><v>${at + 1}</v></c></row>`,
  )
  const path = desk.file('lists.xlsx', await buildXlsx({ sheets: { A: rows.join('') } }))
  // Counted from zero with both ends included, this is C1:D6, which leaves room for the results to
  // move down a row.
  const area = { startRow: 0, endRow: 5, startColumn: 2, endColumn: 3 }
  // Waits for the calculation first, then gives one text for each row that shows something. Blank
  // rows are dropped, so a list that only moved down reads the same.
  const shown = async (editor: SheetsEditor): Promise<string[]> => {
    await editor.calculation.settle([{ sheetId: editor.sheet.id, area }])
    const lines: string[] = []
    for await (const { cells } of readLast(editor.book, editor.sheet, area)) lines.push(cells.map(({ cell }) => cell.value).join())
    return lines.filter(line => line !== '')
  }
  const enter = (editor: SheetsEditor, row: number, column: number, text: string): void =>
    editor.edit(workbook => {
      const content = text.startsWith('=')
        ? { value: null, formula: { text: text.slice(1), steps: workbook.steps.length } }
        : { value: text }
      return editCells(workbook, editor.sheet.id, [{ row, column, content }])
    })

  const first = await openSheetsEditor(desk, path)
  enter(first, 0, 2, '=SORT(UNIQUE(A1:A4))')
  enter(first, 0, 3, '=SUM(IF(A1:A4="Silva",B1:B4))')
  // Sorting the distinct names gives three rows from C1 down. Silva stands in rows 1 and 3, so D1
  // adds 1 and 3.
  expect(await shown(first)).toEqual(['Costa,4', 'Ng', 'Silva'])
  await saveSheetsEditor(first)
  first.close()

  const second = await openSheetsEditor(desk, path)
  expect(await shown(second)).toEqual(['Costa,4', 'Ng', 'Silva'])
  const cells = await readFormulaCells(second.api, { sessionId: second.file.sessionId, sheetId: second.sheet.id })
  expect(cells.map(({ spillRef, value }) => [spillRef, value])).toEqual([
    ['C1:C3', 'Costa'],
    ['D1', 4],
  ])
  // Ng in A4 becomes Costa, so two distinct names remain and the third row of the stored range
  // C1:C3 must empty.
  enter(second, 3, 0, 'Costa')
  expect(await shown(second)).toEqual(['Costa,4', 'Silva'])
  second.edit(workbook => insertLines(workbook, second.sheet.id, 'rows', 0, 1))
  expect(await shown(second)).toEqual(['Costa,4', 'Silva'])
  await saveSheetsEditor(second)
  second.close()

  const third = await openSheetsEditor(desk, path)
  expect(await shown(third)).toEqual(['Costa,4', 'Silva'])
  // After the inserted row the list starts in C2. Writing over that cell removes the formula, and
  // Silva below goes with it, while the sum in D2 stays.
  enter(third, 1, 2, 'x')
  expect(await shown(third)).toEqual(['x,4'])
  await saveSheetsEditor(third)
  third.close()
  // Opened once more to show that the save left no Silva behind as an ordinary value.
  const last = await openSheetsEditor(desk, path)
  expect(await shown(last)).toEqual(['x,4'])
  last.close()
})
