/*
 * Runs pivot tables through a real editor and real xlsx files: making, changing, refreshing,
 * saving and removing them. Most tests start from `pivotOfList`, which builds a list of three rows
 * and sums Tax by Client on a second sheet. They then change the design or the source and read the
 * cells, the design in the book or the saved file. One desk serves all tests and gives them their
 * files, while each test opens editors of its own. Messages to the user go to a mock instead of
 * the screen.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart } from '../../../../test/fakes/xlsx'
import type { Desk } from '../../desk/desk'
import { LAST_COLUMN } from '../../../../main/xlsx/contract'
import { parseA1Area } from '../../../../main/xlsx/package'
import { clearContents } from '../../editing/contents'
import { refusalOf } from '../../editing/guard'
import { deleteSelected } from '../../editing/rows-columns'
import { deleteSheet } from '../../editing/sheets'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { editCells } from '../../model/edits/cells'
import { insertLines, removeLines } from '../../model/edits/lines'
import type { Sheet, Workbook } from '../../model/workbook'
import type { PivotDesign } from '../../model/features/pivots/design'
import { refreshPivots, showPivot } from './open-pivot'
import { PivotChanges } from './pivot-changes'
import { addPivot, changePivot } from './place-pivot'
import { readDesign } from './read-design'
import { firstDesign, readSource, sourceOf, withSourceField } from './source'

/**
 * `vi.mock` is moved above the imports, so the function that it uses must be created by
 * `vi.hoisted` to exist by then.
 */
const said = vi.hoisted(() => vi.fn<(text: string) => void>())
vi.mock('../../../../page/ui', async load => ({ ...(await load<object>()), showMessage: said }))

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/** On a sheet of its own, which is shown. */
async function pivotOfList() {
  const text = (address: string, value: string) => `<c r="${address}" t="str"><v>${value}</v></c>`
  // Silva has 23 and 2 of Tax, Costa has 11. This is where the 25, 11 and 36 in the tests below
  // come from.
  const rows = ['Client,Lawyer,Net,Tax', 'Silva,Ng,100,23', 'Costa,Ng,50,11', 'Silva,Lee,10,2'].map((line, at) => {
    const cells = line.split(',').map((value, column) => {
      const address = `${'ABCD'[column]}${at + 1}`
      // What begins with a digit is written as a number, so that Net and Tax can be summed.
      return /^\d/.test(value) ? `<c r="${address}"><v>${value}</v></c>` : text(address, value)
    })
    return `<row r="${at + 1}">${cells.join('')}</row>`
  })
  const path = desk.file('list.xlsx', await buildXlsx({ sheets: { List: rows.join('') } }))
  const editor = await openSheetsEditor(desk, path)
  const sheetId = editor.sheet.id
  // Rows and columns count from 0 and both ends belong to the area, so this is A1:D4 with its
  // headings.
  const area = { startRow: 0, endRow: 3, startColumn: 0, endColumn: 3 }
  const table = await readSource(editor, sheetId, area, 'Column')
  const measure = (agg: string, field: string): string => `${agg}: ${field}`
  // Plain words that do not depend on a language, so that captions can be foretold: "sum: Tax".
  const texts = { grandTotal: 'All', total: (name: string) => name, blank: '', all: 'All', measure }
  const source = sourceOf(editor.book, { sheetId, area })
  // The table begins in row 2, counted from 0, with its headings. Costa, Silva and the total
  // follow in rows 3 to 5.
  addPivot(editor, { design: firstDesign(table)!, source, table, sheetName: 'Pivot', name: 'Pivot' }, texts)
  // A function, since each change puts a new object into the book. It looks at the shown sheet,
  // which `addPivot` has made the new one.
  const pivot = () => editor.book.feature(editor.sheet, 'pivotTables')[0]!
  return { path, editor, table, source, texts, pivot }
}

/**
 * Just enough of a desk for these calls. `t` gives back its key, so messages are compared by key.
 */
const deskOf = (editor: Desk['editor']): Desk => ({ editor, entry: { commit: () => true }, t: (key: string) => key }) as unknown as Desk

test('what goes wrong inside is told in the words of the page, and in its own in the log', async () => {
  const { editor, source, pivot } = await pivotOfList()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  const was = pivot().made!.design
  // Without values no formats are looked up, so the missing table is first needed when the pivot
  // is computed. That throws something other than `TooManyMembers`, which is logged as well as
  // told.
  const change = { was, design: { ...was, values: [] }, source, table: undefined as never, isOnlyFilled: false }
  expect(await showPivot(deskOf(editor), pivot(), change)).toBe(false)
  // The whole list of calls is compared, so nothing may have been said before this test.
  expect(said.mock.calls).toEqual([['pivotFixed']])
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
})

test('every click counts while a table is being made, and one that lacks a value waits for it', async () => {
  const { editor, table, pivot } = await pivotOfList()
  const changes = new PivotChanges(deskOf(editor), pivot().record.path)
  await changes.follow(pivot())
  // `design` reads the panel, which changes at once, and `onSheet` reads the book, which follows
  // later.
  const design = (): PivotDesign => (changes.snapshot.open as { design: PivotDesign }).design
  const onSheet = () => {
    const { rows: groups, values } = pivot().made!.design
    return [groups.map(({ field }) => field), values.map(({ fieldIndex }) => fieldIndex)]
  }
  expect(onSheet()).toEqual([[0], [3]])
  // Not awaited, as with quick clicks. The panel takes each change before the call returns, so the
  // next one builds on it. Values go from [3] to [3, 2], and `slice(1)` leaves [2].
  void changes.change(withSourceField(design(), table, 1, 'rows'))
  void changes.change(withSourceField(design(), table, 2, 'values'))
  // All three calls share one running promise, so waiting for the last is enough.
  await changes.change({ ...design(), values: design().values.slice(1) })
  expect(onSheet()).toEqual([[0, 1], [2]])
  // A design without values does not reach the sheet: the panel shows none while the table keeps
  // Net.
  await changes.change({ ...design(), values: [] })
  expect([onSheet()[1], design().values]).toEqual([[2], []])
  await changes.change(withSourceField(design(), table, 3, 'values'))
  expect(onSheet()).toEqual([[0, 1], [3]])

  // The empty design never became a step, so one undo leads from Tax back to Net. The table in the
  // book is then no longer the one the panel has left, which makes `follow` read it again.
  editor.undo()
  await changes.follow(pivot())
  expect(design().values.map(({ fieldIndex }) => fieldIndex)).toEqual([2])
})

test('values are called as the user would, by the names that fields have now, unless somebody has named them', async () => {
  const { editor, table, source, texts, pivot } = await pivotOfList()
  // The heading right of the row field, which is the caption of the first value.
  const caption = () => editor.book.cell(editor.sheet, { row: 2, column: 1 }).value
  expect(caption()).toBe('sum: Tax')
  const change = async (next: Partial<PivotDesign>): Promise<void> => {
    const was = pivot().made!.design
    await changePivot(editor, pivot(), { was, design: { ...was, ...next }, source, table, isOnlyFilled: false }, texts)
  }
  // The stored caption "sum: Tax" equals the usual one under the old names, so it counts as
  // unnamed and is made anew.
  await change({ fieldNames: ['Client', 'Lawyer', 'Net', 'VAT'] })
  expect(caption()).toBe('sum: VAT')
  // "All VAT" differs from the usual "sum: VAT" and is therefore kept when the field is renamed
  // back.
  await change({ values: [{ fieldIndex: 3, agg: 'sum', caption: 'All VAT' }] })
  await change({ fieldNames: ['Client', 'Lawyer', 'Net', 'Tax'] })
  expect(caption()).toBe('All VAT')
})

test('the format that somebody has given to the values stays when rows and fields come in, and others go without it', async () => {
  const { editor, table, source, texts, pivot } = await pivotOfList()
  const style = { numberFormat: '#,##0.00 €' }
  // The value cells of Costa, Silva and the total get the format, as if by hand.
  editor.edit(workbook =>
    editCells(
      workbook,
      editor.sheet.id,
      [3, 4, 5].map(row => ({ row, column: 1, style })),
    ),
  )
  const was = pivot().made!.design
  // Zara adds a row, so the total moves from row 5 to row 6, and Net adds column 2.
  const more = { ...table, rows: [...table.rows, ['Zara', 'Lee', 7, 1]] }
  const design = { ...was, values: [...was.values, { fieldIndex: 2, agg: 'sum' as const }] }
  await changePivot(editor, pivot(), { was, design, source, table: more, isOnlyFilled: false }, texts)
  const formatAt = (row: number, column: number) => editor.book.cell(editor.sheet, { row, column }).style.numberFormat
  // The format is read from the first value cell, row 3 of column 1, and becomes that of the
  // measure, so it reaches row 6 too. Net was not among the old values and gets none.
  expect([3, 4, 5, 6].map(row => [formatAt(row, 1), formatAt(row, 2)])).toEqual(Array(4).fill(['#,##0.00 €', undefined]))
})

test('a pivot table goes on counting its own fields when columns come into its source, go or are renamed', async () => {
  const { editor, pivot } = await pivotOfList()
  const [{ id: list }] = editor.snapshot.workbook.sheets as [Sheet]
  const shown = () => [3, 4, 5].map(row => [0, 1].map(column => editor.book.cell(editor.sheet, { row, column }).value).join(' '))
  // The steps build on each other. Tax moves from index 3 to 4, is renamed there to VAT, and moves
  // to 2 when Lawyer and the new column go.
  for (const change of [
    (now: Workbook) => insertLines(now, list, 'columns', 2, 1),
    (now: Workbook) => editCells(now, list, [{ row: 0, column: 4, content: { value: 'VAT' } }]),
    (now: Workbook) => removeLines(now, list, 'columns', 1, 2),
  ]) {
    editor.edit(change)
    await refreshPivots(deskOf(editor))
    expect(shown()).toEqual(['Costa 11', 'Silva 25', 'All 36'])
  }
  expect(pivot().made!.design.fieldNames).toEqual(['Client', 'Net', 'VAT'])
})

test('a pivot table of the file is saved with the columns that its source has by now', async () => {
  const { editor: first, path } = await pivotOfList()
  await saveSheetsEditor(first)
  first.close()
  // Each round saves to the same path, so the second begins with five columns and ends with three.
  for (const [change, columns] of [
    [(now: Workbook, list: string) => insertLines(now, list, 'columns', 2, 1), 'A1:E4'],
    [(now: Workbook, list: string) => removeLines(now, list, 'columns', 1, 2), 'A1:C4'],
  ] as const) {
    const editor = await openSheetsEditor(desk, path)
    const [list, own] = editor.snapshot.workbook.sheets.map(({ id }) => id) as [string, string]
    // `refreshPivots` only counts the tables of the shown sheet, so the one with the pivot table
    // must be shown first.
    editor.showSheet(own)
    editor.edit(now => change(now, list))
    await refreshPivots(deskOf(editor))
    expect([3, 4, 5].map(row => editor.book.cell(editor.sheet, { row, column: 1 }).value)).toEqual([11, 25, 36])
    await saveSheetsEditor(editor)
    expect(await readXlsxPart(path, 'xl/pivotCache/pivotCacheDefinition1.xml')).toContain(`<worksheetSource ref="${columns}"`)
    editor.close()
  }
})

test('a pivot table goes with all of its cells, with its rows, or with its sheet, and nothing remembers its source', async () => {
  const { editor: first, path: stored } = await pivotOfList()
  await saveSheetsEditor(first)
  first.close()
  for (const [at, remove] of [
    (editor: SheetsEditor) => {
      const { outputRef } = editor.book.feature(editor.sheet, 'pivotTables')[0]!.record
      const area = parseA1Area(outputRef)!
      // Without its last row the area covers the table only in part, which the guard refuses.
      const part = { ...area, endRow: area.endRow - 1 }
      expect([[area], [part]].map(areas => refusalOf(editor, areas, true))).toEqual([undefined, 'pivot'])
      editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
      return clearContents(editor)
    },
    (editor: SheetsEditor) => {
      // Rows 0 to 20 in full width, which takes in the whole table at rows 2 to 5.
      editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, endRow: 20, startColumn: 0, endColumn: LAST_COLUMN }] })
      return deleteSelected(editor)
    },
    (editor: SheetsEditor) => deleteSheet(editor, editor.sheet),
  ].entries()) {
    // Each way of removing gets its own copy, so that none meets a file from which the table has
    // already gone.
    const path = desk.file(`gone${at}.xlsx`, readFileSync(stored))
    const refusals: string[] = []
    const editor = await openSheetsEditor(desk, path, code => refusals.push(code))
    editor.showSheet(editor.snapshot.workbook.sheets[1]!.id)
    expect(editor.book.feature(editor.sheet, 'pivotTables')).toHaveLength(1)
    await remove(editor)
    await editor.calculation.accepted()
    await saveSheetsEditor(editor)
    const again = await openSheetsEditor(desk, path)
    // The open book and the file read again must agree that no sheet has a pivot table.
    for (const { book } of [editor, again]) expect(book.workbook.sheets.flatMap(sheet => book.feature(sheet, 'pivotTables'))).toEqual([])
    expect([refusals, await readXlsxPart(path, 'xl/pivotCache/pivotCacheDefinition1.xml')]).toEqual([[], ''])
    for (const one of [editor, again]) one.close()
  }
})

test('a table of the file that has become smaller may grow again', async () => {
  const { path, editor: first, table, source, texts, pivot } = await pivotOfList()
  const was = pivot().made!.design
  // Net comes second, so it stands in column 2, the one that goes and comes back below.
  const wide = [...was.values, { fieldIndex: 2, agg: 'sum' as const }]
  await changePivot(first, pivot(), { was, design: { ...was, values: wide }, source, table, isOnlyFilled: false }, texts)
  await saveSheetsEditor(first)

  const editor = await openSheetsEditor(desk, path)
  editor.showSheet(editor.snapshot.workbook.sheets[1]!.id)
  const inFile = (await readDesign(editor, editor.book.feature(editor.sheet, 'pivotTables')[0]!.record))!
  // Shrinking empties column 2 in the book, but the file still has cells there. Growing back must
  // not take them for foreign ones: they lie within the area that the file records for this table.
  for (const [values, last] of [
    [was.values, null],
    [wide, 'sum: Net'],
  ] as const) {
    const [current] = editor.book.feature(editor.sheet, 'pivotTables')
    // A table just opened from the file has no `made` yet, so the first round starts from the
    // design that was read, and the second from what the first has left.
    const change = { was: current!.made?.design ?? inFile.design, design: { ...was, values }, source: inFile.source, table }
    // Undefined means that no cell stood in the way.
    expect(await changePivot(editor, current!, { ...change, isOnlyFilled: false }, texts)).toBeUndefined()
    expect(editor.book.cell(editor.sheet, { row: 2, column: 2 }).value).toBe(last)
  }
  await saveSheetsEditor(editor)
})
