// Whatever is done to a workbook, undoing all of it leads back, and its file holds what the page has shown.

import { afterAll, beforeAll, test } from 'vitest'
import { numbersFrom } from '../../../test/fakes/random-numbers'
import { expectSavedAsShown } from '../../../test/fakes/random-workbook'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { buildXlsx } from '../../../test/fakes/xlsx'
import { toA1Address } from '../../../main/xlsx/package'
import { filtersOf } from '../book/filters-now'
import { readLast } from '../book/read-cells'
import { toggleMerge } from '../editing/contents'
import { removeDuplicates } from '../editing/duplicates'
import { fillArea } from '../editing/fill'
import { toggleStyle } from '../editing/formats'
import { moveCells } from '../editing/move-cells'
import { deleteSelected, insertSelected, setHidden } from '../editing/rows-columns'
import { copySheet, deleteSheet, insertSheet } from '../editing/sheets'
import { sortArea } from '../editing/sort'
import type { SheetsEditor } from '../editor/sheets-editor'
import { filterColumn, toggleFilter } from '../features/filters/filtering'
import { nameSelection } from '../features/names/name-selection'
import { editCells } from '../model/edits/cells'
import { moveRows } from '../model/edits/lines'
import { renameSheet } from '../model/edits/sheets'
import { areaOf } from '../model/selection'

const SEEDS = process.env['SEEDS'] ? process.env['SEEDS'].split(',').map(Number) : [1, 2, 3]
const STEPS = 50
/** These the engine follows by itself: each of the others makes a draft, and it goes on from that. */
const OF_ROWS = 'number formula insertRows insertColumns deleteRows deleteColumns moveRows hideRows showRows filter filterColumn undo redo'
const SIZE = 8

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

const RUNS = SEEDS.flatMap(seed => [[seed, 'everything'] as const, [seed, 'rows and columns'] as const])
test.for(RUNS)('all can be undone and redone, and what is shown is what is saved: %i, %s', async ([seed, kind]) => {
  const path = desk.file(`${seed} ${kind}.xlsx`, await startBook())
  const random = numbersFrom(seed)
  const among = kind === 'everything' ? undefined : OF_ROWS.split(' ')
  await expectSavedAsShown(desk, path, { steps: STEPS, act: editor => doSomething(editor, random, among), contentOf })
})

function startBook(): Promise<Uint8Array> {
  const rows = (formula: (row: number) => string): string =>
    Array.from({ length: SIZE }, (_, at) => {
      const row = at + 1
      return `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}" s="${row % 2}"><f>${formula(row)}</f><v>0</v></c><c r="D${row}" t="inlineStr"><is><t>t${row}</t></is></c></row>`
    }).join('')
  const styles =
    '<fonts><font/><font><b/></font></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf fontId="1" applyFont="1"/></cellXfs>'
  return buildXlsx({
    sheets: {
      One: `<sheetData>${rows(row => `One!A${row}*2`)}</sheetData><mergeCells><mergeCell ref="F2:G3"/></mergeCells>`,
      Two: rows(row => `One!A${row}+SUM(A$1:A${row})`),
    },
    styles,
    workbook: '<definedNames><definedName name="all">One!$A$1:$A$8</definedName></definedNames><calcPr fullCalcOnLoad="1"/>',
  })
}

async function contentOf(editor: SheetsEditor): Promise<unknown> {
  const { book } = editor
  const all = { startRow: 0, startColumn: 0, endRow: 60, endColumn: 30 }
  await editor.calculation.settle(book.workbook.sheets.map(({ id }) => ({ sheetId: id, area: all })))
  return Promise.all(
    book.workbook.sheets.map(async sheet => {
      const cells: Record<string, unknown> = {}
      for await (const { row, cells: ofRow } of readLast(book, sheet, all)) {
        for (const { column, cell } of ofRow) {
          if (cell.value === null && !cell.formula && !cell.style.bold) continue
          cells[toA1Address(row, column)] = [cell.formula && book.formula(sheet, cell.formula), cell.value, cell.style.bold]
        }
      }
      const merges = book
        .feature(sheet, 'merges')
        .map(({ startRow, startColumn, endRow, endColumn }) => [startRow, startColumn, endRow, endColumn].join())
      return { name: sheet.name, cells, merges: merges.toSorted() }
    }),
  )
}

async function doSomething(editor: SheetsEditor, random: (below: number) => number, among?: readonly string[]): Promise<string> {
  const { sheets } = editor.snapshot.workbook
  const sheet = sheets[random(sheets.length)]!
  editor.showSheet(sheet.id)
  const place = { row: random(SIZE + 2), column: random(6) }
  const area = areaOf(place, { row: place.row + random(3), column: place.column + random(2) })
  editor.select({ active: place, ranges: [area] })
  const steps = editor.snapshot.workbook.steps.length
  const other = sheets[random(sheets.length)]!.name
  const formulas = [
    `A${random(SIZE) + 1}+1`,
    `SUM(A1:B${random(SIZE) + 1})`,
    `'${other}'!A${random(SIZE) + 1}*3`,
    'SUM(all)',
    'SUM(own)',
    'SUBTOTAL(109,A1:A8)',
    'SUBTOTAL(9,A1:A8)',
  ]
  const commands: Record<string, () => unknown> = {
    number: () => editor.edit(workbook => editCells(workbook, sheet.id, [{ ...place, content: { value: random(1000) } }])),
    formula: () =>
      editor.edit(workbook =>
        editCells(workbook, sheet.id, [
          { ...place, content: { value: null, formula: { text: formulas[random(formulas.length)]!, steps } } },
        ]),
      ),
    insertRows: () => insertSelected(editor, 'rows'),
    insertColumns: () => insertSelected(editor, 'columns'),
    deleteRows: () => deleteSelected(editor, 'rows'),
    deleteColumns: () => deleteSelected(editor, 'columns'),
    hideRows: () => setHidden(editor, true, 'rows'),
    showRows: () => setHidden(editor, false, 'rows'),
    filter: () => toggleFilter(editor),
    filterColumn: async () => {
      const [filter] = filtersOf(editor.book, editor.sheet)
      if (filter) await filterColumn(editor, filter, 0, { colId: 0, values: ['2', '3', '5', '7'] })
    },
    moveRows: () => editor.edit(workbook => moveRows(workbook, sheet.id, place.row, 1, (place.row + 3) % SIZE)),
    moveCells: () =>
      moveCells(editor, { sheetId: sheet.id, area }, { row: random(SIZE), column: random(6) }, { isCopying: false, isInserting: false }),
    copyCells: () =>
      moveCells(editor, { sheetId: sheet.id, area }, { row: random(SIZE), column: random(6) }, { isCopying: true, isInserting: false }),
    fill: () => fillArea(editor, area, { ...area, endRow: area.endRow + 2 }, false),
    sort: () => sortArea(editor, { startRow: 0, endRow: 6, startColumn: 0, endColumn: 3 }, [{ column: 0, isDescending: true }]),
    removeDuplicates: () => removeDuplicates(editor),
    bold: () => toggleStyle(editor, 'bold'),
    merge: () => toggleMerge(editor),
    newSheet: () => insertSheet(editor, number => `New ${number}`),
    copySheet: () => copySheet(editor, sheet, number => `${sheet.name.slice(0, 20)} (${number})`),
    renameSheet: () => editor.edit(workbook => renameSheet(workbook, sheet.id, `It's ${random(1000)}`)),
    deleteSheet: () => sheets.length > 2 && deleteSheet(editor, sheet),
    nameCells: () => nameSelection(editor, 'own'),
    undo: () => editor.undo(),
    redo: () => editor.redo(),
  }
  const names = among ?? Object.keys(commands)
  const name = names[random(names.length)]!
  await commands[name]!()
  return `${name} ${sheet.name} ${toA1Address(area.startRow, area.startColumn)}:${toA1Address(area.endRow, area.endColumn)}`
}
