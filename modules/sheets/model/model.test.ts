import { expect, test } from 'vitest'
import type { WorkbookSaveRequest } from '../../../main/xlsx/contract'
import { Axis } from './axis'
import { editCells, type CellEdit } from './edits/cells'
import { insertLines, moveRows, removeLines, setLineLook } from './edits/lines'
import { blankSheet, duplicateSheet, freeSheetName, moveSheet, removeSheet, renameSheet, sheetNameFault } from './edits/sheets'
import type { FileSheet } from './feature'
import { saveRequest, type FileWorkbook } from './save-request'
import { formulaNow } from './steps'
import type { Workbook } from './workbook'

const SESSION = '0a1b2c3d-0000-4000-8000-000000000000'
const OPENED: Workbook = { sheets: [blankSheet('1', 'Data', '1'), blankSheet('2', 'Sums', '2')], steps: [] }
const NOTE = { row: 4, column: 0, author: 'Ana', text: 'Check' }

const FILE: FileWorkbook = {
  sessionId: SESSION,
  sheets: [
    { id: '1', name: 'Data', hidden: false },
    { id: '2', name: 'Sums', hidden: false },
  ],
  sheet: () => ({ merges: [area(6, 0, 6, 3)], visuals: [], record: { comments: [NOTE] } }) as unknown as FileSheet,
}

function area(startRow: number, startColumn: number, endRow: number, endColumn: number) {
  return { startRow, startColumn, endRow, endColumn }
}

const value = (row: number, column: number, content: string | number): CellEdit => ({ row, column, content: { value: content } })
const formula = (row: number, column: number, text: string, { steps }: Workbook): CellEdit => ({
  row,
  column,
  content: { value: null, formula: { text, steps: steps.length } },
})

/** What a save sends, without what is empty. */
function sent(workbook: Workbook): Partial<WorkbookSaveRequest> {
  const { sessionId: _, mode: __, ...request } = saveRequest(workbook, FILE)
  return Object.fromEntries(Object.entries(request).filter(([, part]) => part !== null && (part as unknown[]).length !== 0))
}

test('rows keep their ids, whatever is inserted, removed or moved', () => {
  const file = Axis.asInFile(10)
  const order = (axis: Axis): number[] => Array.from({ length: axis.length }, (_, place) => axis.idAt(place))
  for (const [axis, ids] of [
    [file, [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
    [file.insert(2, 3), [0, 1, 10, 11, 12, 2, 3, 4, 5, 6]],
    [file.remove(0, 2), [2, 3, 4, 5, 6, 7, 8, 9, 10, 11]],
    [file.move(1, 2, 6), [0, 3, 4, 5, 1, 2, 6, 7, 8, 9]],
    [file.move(5, 2, 1), [0, 5, 6, 1, 2, 3, 4, 7, 8, 9]],
    [file.insert(2, 1).insert(9, 1).remove(2, 1).remove(8, 1), [0, 1, 2, 3, 4, 5, 6, 7, 12, 13]],
  ] as const) {
    expect(order(axis)).toEqual(ids)
    expect(ids.map(id => axis.placeOf(id))).toEqual(ids.map((_, place) => place))
    expect(axis.spans(1, 7).flatMap(({ id, count }) => Array.from({ length: count }, (_, at) => id + at))).toEqual(ids.slice(1, 8))
  }
  expect(file.remove(0, 2).placeOf(1)).toBeUndefined()
})

test('cells, formulas, notes and merged cells follow rows that are inserted above them, and are saved where they are now', () => {
  let workbook = editCells(OPENED, '1', [value(3, 1, 'below'), value(0, 0, 'above')])
  workbook = editCells(workbook, '2', [formula(0, 0, 'SUM(Data!B4:B9)+A2', workbook)])
  workbook = {
    ...workbook,
    sheets: workbook.sheets.map(sheet => (sheet.id === '1' ? { ...sheet, features: { notes: [NOTE], merges: [] } } : sheet)),
  }
  workbook = insertLines(workbook, '1', 'rows', 2, 2)
  workbook = setLineLook(workbook, '1', 'rows', 1, 5, { size: 30 })
  expect(sent(workbook)).toEqual({
    edits: [
      { sheetId: '1', row: 5, column: 1, writeValue: true, value: 'below' },
      { sheetId: '1', row: 0, column: 0, writeValue: true, value: 'above' },
      { sheetId: '2', row: 0, column: 0, writeValue: true, value: null, formula: 'SUM(Data!B6:B11)+A2' },
    ],
    structuralOps: [
      { kind: 'insert-rows', sheetId: '1', index: 2, count: 2 },
      { kind: 'set-row-size', sheetId: '1', start: 1, end: 1, size: 30 },
      { kind: 'set-row-size', sheetId: '1', start: 2, end: 3, size: 30 },
      { kind: 'set-row-size', sheetId: '1', start: 4, end: 5, size: 30 },
      { kind: 'unmerge-cells', sheetId: '1', range: area(8, 0, 8, 3) },
    ],
    noteStates: [{ sheetId: '1', notes: [{ ...NOTE, row: 6 }] }],
  })
})

test('what was entered in rows that are gone is not saved, and formulas and links follow moves and new names', () => {
  let workbook = editCells(OPENED, '1', [value(2, 0, 'gone'), value(5, 0, 'moved'), formula(0, 0, 'A6+Sums!B1', OPENED)])
  workbook = editCells(workbook, '2', [{ row: 0, column: 0, link: '#Data!A6' }])
  workbook = editCells(workbook, '2', [{ row: 1, column: 0, link: '#Sums!A6' }])
  workbook = renameSheet(moveRows(removeLines(workbook, '1', 'rows', 2, 1), '1', 4, 1, 1), '2', "Ana's")
  expect(sent(workbook).edits).toEqual([
    { sheetId: '1', row: 1, column: 0, writeValue: true, value: 'moved' },
    { sheetId: '1', row: 0, column: 0, writeValue: true, value: null, formula: "A2+'Ana''s'!B1" },
  ])
  expect(sent(workbook).hyperlinkEdits?.map(({ target }) => target)).toEqual(['#Data!A2', "#'Ana''s'!A6"])
  expect(formulaNow({ text: 'Data!A6', steps: 0 }, workbook.steps, '2')).toBe('Data!A2')
})

test('a copy of a sheet begins as in the file and gets all later changes', () => {
  let workbook = insertLines(OPENED, '1', 'columns', 0, 1)
  workbook = editCells(workbook, '1', [formula(0, 0, 'B1', workbook)])
  workbook = duplicateSheet(workbook, '1', { id: 'new', name: 'Data (2)' })
  workbook = moveSheet(removeSheet(workbook, '2'), 'new', 0)
  expect(sent(workbook)).toEqual({
    sheetOps: [
      { kind: 'duplicate-sheet', sheetId: 'new', name: 'Data (2)', sourceSheetId: '1' },
      { kind: 'remove-sheet', sheetId: '2' },
    ],
    sheetOrder: ['new', '1'],
    structuralOps: ['new', '1'].map(sheetId => ({ kind: 'insert-cols', sheetId, index: 0, count: 1 })),
    edits: ['new', '1'].map(sheetId => ({ sheetId, row: 0, column: 0, writeValue: true, value: null, formula: 'B1' })),
  })
})

test('a sheet cannot have a name that no file can hold, and its copy is numbered whatever it is called', () => {
  const faults = ['Ação 😀', 'a\uD83D', 'a\uFFFF', 'a\u0001', 'a/b'].map(name => sheetNameFault(OPENED, name))
  expect(faults).toEqual([undefined, 'characters', 'characters', 'characters', 'characters'])
  const named = renameSheet(OPENED, '1', "'Data 2")
  expect(freeSheetName(named, number => `'Data ${number}`, 2)).toBe("'Data 3")
})

test('names follow rows that are inserted', () => {
  // Without "$" it counts from whatever cell uses the name.
  const beside = { name: 'Beside', formula: 'Data!A3' }
  const named: Workbook = { ...OPENED, names: [{ name: 'Rate', formula: 'Data!$A$3' }, beside] }
  expect(sent(insertLines(named, '1', 'rows', 0, 1)).definedNamesState?.names).toEqual([{ name: 'Rate', formula: 'Data!$A$4' }, beside])
})
