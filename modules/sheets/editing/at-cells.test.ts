// Links and notes stay with what they belong to, also in the saved file.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../test/fakes/xlsx'
import { readLast } from '../book/read-cells'
import type { SheetsEditor } from '../editor/sheets-editor'
import { linkAt } from '../formula/links'
import { editCells } from '../model/edits/cells'
import { areaOf } from '../model/selection'
import { copyCells, pasteCopied } from './clipboard'
import { removeDuplicates } from './duplicates'
import { moveCells } from './move-cells'
import { deleteSelected, insertSelected } from './rows-columns'
import { sortSelection } from './sort'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const ALL = { startRow: 0, endRow: 20, startColumn: 0, endColumn: 5 }

/** Costa has a link, Silva a link and a note, Alves a link to a cell. Two rows are the same. */
function clients(): Promise<Uint8Array> {
  const rows = ['Client', 'Silva', 'Costa', 'Alves', 'Costa'].map(
    (name, at) =>
      `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${name}</v></c>${at === 0 ? '<c r="B1" t="str"><v>Fee</v></c>' : `<c r="B${at + 1}"><v>${name.length}</v></c>`}</row>`,
  )
  const links =
    '<hyperlinks><hyperlink ref="A2" r:id="rId1"/><hyperlink ref="A3" r:id="rId2"/><hyperlink ref="A4" location="Clients!B4"/></hyperlinks>'
  return buildXlsx({
    sheets: { Clients: `<sheetData>${rows.join('')}</sheetData>${links}`, Other: '' },
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(
        ['rId1', 'hyperlink', 'https://silva.example/'],
        ['rId2', 'hyperlink', 'https://costa.example/'],
        ['rId3', 'comments', '../comments1.xml'],
      ),
      'xl/comments1.xml':
        '<comments><authors><author>Eva</author></authors><commentList><comment ref="A2" authorId="0"><text><r><rPr><b/></rPr><t>Call Silva</t></r></text></comment></commentList></comments>',
    },
  })
}

/** "Name > link (note)" of each filled cell in the first column of a sheet. */
async function told({ book }: SheetsEditor, index = 0): Promise<string[]> {
  const sheet = book.workbook.sheets[index]!
  const texts: string[] = []
  for await (const { row, cells } of readLast(book, sheet, ALL)) {
    for (const { column, cell } of cells) {
      const link = linkAt(book, sheet, { row, column })?.replace(/^https:\/\/(.*)\.example\/$/, '$1')
      const note = book.feature(sheet, 'notes').find(one => one.row === row && one.column === column)?.text
      if (typeof cell.value === 'string') texts.push([cell.value, link && `> ${link}`, note && `(${note})`].filter(Boolean).join(' '))
    }
  }
  return texts
}

const CASES: Record<string, { change: (editor: SheetsEditor) => unknown; clients: string[]; other?: string[] }> = {
  'a sorted list': {
    change: editor => sortSelection(editor, false),
    clients: ['Client', 'Fee', 'Alves > #Clients!B4', 'Costa > costa', 'Costa', 'Silva > silva (Call Silva)'],
  },
  'a sorted list below new rows': {
    async change(editor) {
      insertSelected(editor, 'rows')
      editor.select({ active: { row: 2, column: 0 }, ranges: [areaOf({ row: 2, column: 0 }, { row: 2, column: 0 })] })
      await sortSelection(editor, true)
    },
    clients: ['Client', 'Fee', 'Silva > silva (Call Silva)', 'Costa > costa', 'Costa', 'Alves > #Clients!B5'],
  },
  'a list without its duplicates': {
    change: removeDuplicates,
    clients: ['Client', 'Fee', 'Silva > silva (Call Silva)', 'Costa > costa', 'Alves > #Clients!B4'],
  },
  'cells that were moved over others': {
    change: editor => {
      const sheetId = editor.sheet.id
      const area = areaOf({ row: 1, column: 0 }, { row: 1, column: 0 })
      return moveCells(editor, { sheetId, area }, { row: 2, column: 0 }, { isCopying: false, isInserting: false })
    },
    clients: ['Client', 'Fee', 'Silva > silva (Call Silva)', 'Alves > #Clients!B4', 'Costa'],
  },
  'cells with one link that were moved over each other': {
    change: editor => {
      const sheetId = editor.sheet.id
      editor.edit(workbook => editCells(workbook, sheetId, [{ row: 2, column: 0, link: 'https://silva.example/' }]))
      const area = areaOf({ row: 1, column: 0 }, { row: 2, column: 0 })
      return moveCells(editor, { sheetId, area }, { row: 2, column: 0 }, { isCopying: false, isInserting: false })
    },
    clients: ['Client', 'Fee', 'Silva > silva (Call Silva)', 'Costa > silva', 'Costa'],
  },
  'cells that were cut for another sheet': {
    async change(editor) {
      editor.select({ active: { row: 1, column: 0 }, ranges: [areaOf({ row: 1, column: 0 }, { row: 2, column: 0 })] })
      const { copied } = (await copyCells(editor, true))!
      editor.showSheet(editor.snapshot.workbook.sheets[1]!.id)
      await pasteCopied(editor, copied)
    },
    clients: ['Client', 'Fee', 'Alves > #Clients!B4', 'Costa'],
    other: ['Silva > silva (Call Silva)', 'Costa > costa'],
  },
  'copied cells': {
    async change(editor) {
      const { copied } = (await copyCells(editor, false))!
      editor.showSheet(editor.snapshot.workbook.sheets[1]!.id)
      await pasteCopied(editor, copied)
    },
    clients: ['Client', 'Fee', 'Silva > silva (Call Silva)', 'Costa > costa', 'Alves > #Clients!B4', 'Costa'],
    other: ['Silva > silva (Call Silva)'],
  },
  'cells that were copied by dragging them': {
    change: editor => {
      const sheetId = editor.sheet.id
      const area = areaOf({ row: 1, column: 0 }, { row: 2, column: 0 })
      return moveCells(editor, { sheetId, area }, { row: 5, column: 0 }, { isCopying: true, isInserting: false })
    },
    clients: [
      'Client',
      'Fee',
      'Silva > silva (Call Silva)',
      'Costa > costa',
      'Alves > #Clients!B4',
      'Costa',
      'Silva > silva (Call Silva)',
      'Costa > costa',
    ],
  },
}

test.for(Object.entries(CASES))('links and notes of %s', async ([name, { change, clients: expected, other = [] }]) => {
  const path = desk.file(`${name}.xlsx`, await clients())
  const editor = await openSheetsEditor(desk, path)
  editor.select({ active: { row: 1, column: 0 }, ranges: [areaOf({ row: 1, column: 0 }, { row: 1, column: 0 })] })
  await change(editor)
  expect([await told(editor), await told(editor, 1)]).toEqual([expected, other])
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  expect([await told(saved), await told(saved, 1)]).toEqual([expected, other])
})

test('the column of the only links can go once they were copied', async () => {
  const cells =
    '<sheetData><row r="1"><c r="C1" t="str"><v>Court</v></c></row></sheetData><hyperlinks><hyperlink ref="C1" r:id="rId1"/></hyperlinks>'
  const rels = relationshipsXml(['rId1', 'hyperlink', 'https://court.example/'])
  const path = desk.file('links.xlsx', await buildXlsx({ sheets: { A: cells }, parts: { 'xl/worksheets/_rels/sheet1.xml.rels': rels } }))
  const editor = await openSheetsEditor(desk, path)
  const select = (column: number): void =>
    editor.select({ active: { row: 0, column }, ranges: [areaOf({ row: 0, column }, { row: 0, column })] })
  select(2)
  const { copied } = (await copyCells(editor, false))!
  select(5)
  await pasteCopied(editor, copied)
  select(2)
  await deleteSelected(editor, 'columns')
  expect(await told(editor)).toEqual(['Court > court'])
  await saveSheetsEditor(editor)
  expect(await told(await openSheetsEditor(desk, path))).toEqual(['Court > court'])
})
