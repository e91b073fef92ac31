// Whatever is done to a table of a file and to the formulas that name its columns, undoing all of it leads back, and the file holds what the
// page has shown. `SEEDS=1,2,3 npx vitest run modules/sheets/saving/tables-as-shown` tries others.

import { afterAll, beforeAll, test } from 'vitest'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { expectSavedAsShown } from '../../../test/fakes/random-workbook'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { buildXlsx, relationshipsXml } from '../../../test/fakes/xlsx'
import { toA1Address, toRef } from '../../../main/xlsx/package'
import { readLast } from '../book/read-cells'
import { deleteSelected, insertSelected } from '../editing/rows-columns'
import { copySheet } from '../editing/sheets'
import type { SheetsEditor } from '../editor/sheets-editor'
import { growTable } from '../features/tables/grow-table'
import { editCells, type CellEdit } from '../model/edits/cells'
import { areaOf } from '../model/selection'

const SEEDS = process.env['SEEDS'] ? process.env['SEEDS'].split(',').map(Number) : [1, 2, 3]
const STEPS = 25
const ALL = { startRow: 0, startColumn: 0, endRow: 40, endColumn: 30 }

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test.for(SEEDS)('tables follow what happens to their columns, here and in the file: %i', async seed => {
  const path = desk.file(`${seed}.xlsx`, await startBook())
  const random = numbersFrom(seed)
  await expectSavedAsShown(desk, path, { steps: STEPS, act: editor => doSomething(editor, random), contentOf })
})

function startBook(): Promise<Uint8Array> {
  const names = ['Hours', 'Rate', 'Total']
  const texts = names.map((name, at) => `<c r="${'BCD'[at]}2" t="inlineStr"><is><t>${name}</t></is></c>`).join('')
  const rows = [3, 4, 5].map(
    row =>
      `<row r="${row}"><c r="B${row}"><v>${row}</v></c><c r="C${row}"><v>100</v></c><c r="D${row}"><f>Fees[[#This Row],[Hours]]*Fees[[#This Row],[Rate]]</f><v>${row * 100}</v></c></row>`,
  )
  const sum = '<row r="9"><c r="B9"><f>SUM(Fees[Total])</f><v>1200</v></c><c r="C9"><f>SUM(D3:D5)</f><v>1200</v></c></row>'
  const columns = names.map((name, at) => `<tableColumn id="${at + 1}" name="${name}"/>`).join('')
  const table = `<table xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main" id="1" name="Fees" displayName="Fees" ref="B2:D5"><autoFilter ref="B2:D5"/><tableColumns count="3">${columns}</tableColumns></table>`
  return buildXlsx({
    sheets: {
      Data: `<sheetData><row r="2">${texts}</row>${rows.join('')}${sum}</sheetData><tableParts count="1"><tablePart r:id="rId1"/></tableParts>`,
    },
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
      'xl/tables/table1.xml': table,
    },
  })
}

async function contentOf(editor: SheetsEditor): Promise<unknown> {
  const { book } = editor
  await editor.calculation.settle(book.workbook.sheets.map(({ id }) => ({ sheetId: id, area: ALL })))
  return Promise.all(
    book.workbook.sheets.map(async sheet => {
      const cells: Record<string, unknown> = {}
      for await (const { row, cells: ofRow } of readLast(book, sheet, ALL)) {
        for (const { column, cell } of ofRow)
          if (cell.value !== null || cell.formula)
            cells[toA1Address(row, column)] = [cell.formula && book.formula(sheet, cell.formula), cell.value]
      }
      return {
        name: sheet.name,
        cells,
        tables: book.feature(sheet, 'tables').map(({ name, range, columns }) => [name, toRef(range), columns]),
      }
    }),
  )
}

async function doSomething(editor: SheetsEditor, random: (below: number) => number): Promise<string> {
  const { sheets } = editor.snapshot.workbook
  const sheet = sheets[random(sheets.length)]!
  editor.showSheet(sheet.id)
  const [table] = editor.book.feature(sheet, 'tables')
  const range = table?.range ?? { startRow: 1, endRow: 4, startColumn: 1, endColumn: 3 }
  const width = range.endColumn - range.startColumn + 1
  const column = range.startColumn + random(width)
  const row = range.startRow + 1 + random(Math.max(1, range.endRow - range.startRow))
  const enter = async (edit: CellEdit): Promise<void> => {
    editor.edit(workbook => editCells(workbook, sheet.id, [edit]))
    await growTable(editor, edit)
  }
  const select = (): void => {
    const place = { row, column }
    editor.select({ active: place, ranges: [areaOf(place, place)] })
  }
  const name = `N${random(1000)}`
  const commands: Record<string, () => unknown> = {
    insertColumn() {
      select()
      insertSelected(editor, 'columns')
    },
    async deleteColumn() {
      select()
      await deleteSelected(editor, 'columns')
    },
    insertRow() {
      select()
      insertSelected(editor, 'rows')
    },
    async deleteRow() {
      select()
      await deleteSelected(editor, 'rows')
    },
    rename: () => enter({ row: range.startRow, column, content: { value: name } }),
    widen: () => enter({ row: range.startRow, column: range.endColumn + 1, content: { value: name } }),
    lengthen: () => enter({ row: range.endRow + 1, column, content: { value: random(100) } }),
    number: () => enter({ row, column, content: { value: random(100) } }),
    formula() {
      const [other] = table?.columns?.slice(random(width)) ?? []
      const text = random(2) ? `[@[${other}]]*2` : `SUM(${table?.name}[${other}])`
      const steps = editor.snapshot.workbook.steps.length
      return (
        other &&
        enter({ row: range.endRow + 6, column, content: { value: null, formula: { text: text.replace('[@', `${table?.name}[@`), steps } } })
      )
    },
    copySheet: () => sheets.length < 3 && copySheet(editor, sheet, number => `${sheet.name.slice(0, 20)} (${number})`),
    undo: () => editor.undo(),
    redo: () => editor.redo(),
  }
  const names = Object.keys(commands)
  const command = names[random(names.length)]!
  await commands[command]!()
  return `${command} ${sheet.name} ${toA1Address(row, column)} ${name}`
}
