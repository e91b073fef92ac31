// What the panels and dialogs make is the same after the workbook was saved and opened again.

import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart, relationshipsXml } from '../../../test/fakes/xlsx'
import { SHEET_NS } from '../../../main/office-graphics/package'
import type { CellScalar, DrawingAnchor } from '../../../main/xlsx/contract'
import { valueWriting } from '../../../main/xlsx/number-format'
import { readLast } from '../book/read-cells'
import { accentColors, themeColors, themeFonts } from '../book/theme'
import { copyCells, pasteCopied } from '../editing/clipboard'
import { clearAll, clearContents, toggleMerge } from '../editing/contents'
import { removeDuplicates } from '../editing/duplicates'
import { figuresOf } from '../editing/figures'
import { fillArea } from '../editing/fill'
import { refusalOf, sheetRefusal } from '../editing/guard'
import { deleteSelected, insertSelected } from '../editing/rows-columns'
import { copySheet, deleteSheet, insertSheet } from '../editing/sheets'
import { sortSelection } from '../editing/sort'
import { insertSum } from '../editing/sum'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { CellEntry } from '../entry/cell-entry'
import { enteredCells } from '../entry/entered-cells'
import { kindOfRule, ruleOfKind, type RuleKind } from '../features/conditional-formats/rule-kinds'
import { readSeriesData } from '../editing/charted-cells'
import { withChart } from '../features/drawings/charts/chart-drawings'
import { chartOfCells } from '../features/drawings/charts/chart-of-cells'
import { shapeLook } from '../features/drawings/new-shape'
import type { Drawing } from '../model/features/drawings'
import { linkAt } from '../formula/links'
import { filterColumn, toggleFilter, valuesOfColumn } from '../features/filters/filtering'
import { CellSearch } from '../features/finding/search'
import { countHidden, filtersOf, type RowFilter } from '../book/filters-now'
import { definedNames } from '../formula/defined-names'
import { nameSelection } from '../features/names/name-selection'
import { pageNow } from '../features/page-setup/page-now'
import { addPivot, changePivot } from '../features/pivot-tables/place-pivot'
import { readDesign } from '../features/pivot-tables/read-design'
import { firstDesign, readSource, sourceOf } from '../features/pivot-tables/source'
import { addSparklines } from '../features/sparklines/add-sparklines'
import { addTable } from '../features/tables/add-table'
import { tableLooks } from '../features/tables/looks'
import { withTheme } from '../features/theme/change-theme'
import { PALETTES } from '../features/theme/palettes'
import { sheetLines } from '../grid/sheet-lines'
import { editCells } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import type { FeatureName, FeatureValues } from '../model/features'
import { areaOf } from '../model/selection'
import type { Sheet } from '../model/workbook'
import { csvText } from './csv-text'

/**
 * One desk serves the tests one after another and is disposed of after the last. They share no
 * workbook: each writes its file first and opens an editor of its own on it.
 */
let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/**
 * Rows and columns count from 0 and both ends belong to the area, so this is A1:C5: the header and
 * the four rows of `startBook`.
 */
const CELLS = { startRow: 0, startColumn: 0, endRow: 4, endColumn: 2 }
/**
 * C2:C5, the third column without its header. Rules and validation are set on it, so their ranges
 * must move along when rows come in above.
 */
const AMOUNTS = { startRow: 1, startColumn: 2, endRow: 4, endColumn: 2 }
const START = { fromRow: 8, fromColumn: 1, fromRowOffset: 0, fromColumnOffset: 9525 }
/**
 * The offsets differ from 0 in one direction at each corner. An anchor whose offsets were lost or
 * swapped in the file would therefore not equal this one.
 */
const ANCHOR: DrawingAnchor = { ...START, toRow: 14, toColumn: 4, toRowOffset: 19_050, toColumnOffset: 0, explicitTo: true }
/**
 * The words that a pivot table writes into its cells. They end up in the sheet, so expected texts
 * below, such as the line that starts with "Total,", depend on them.
 */
const WORDS = {
  grandTotal: 'Total',
  total: (name: string) => `${name} total`,
  blank: '-',
  all: '(all)',
  measure: (agg: string, field: string) => `${agg}: ${field}`,
}
/** The format of cells with style 1, and the differential one 0. */
const YELLOW =
  '<fills><fill/><fill><patternFill patternType="solid"><fgColor rgb="FFFFFF00"/></patternFill></fill></fills><cellXfs><xf/><xf fillId="1"/></cellXfs>' +
  '<dxfs count="1"><dxf><fill><patternFill><bgColor rgb="FFFFFF00"/></patternFill></fill></dxf></dxfs>'
/**
 * The order counts: `makeAll` gives the first kind priority 1, the second 2 and so on. `contentOf`
 * asks `kindOfRule` for the kind of each, so a rule that comes back from the file in another shape
 * shows up as a difference.
 */
const RULES: RuleKind[] = ['greaterThan', 'containsText', 'top', 'duplicateValues', 'expression', 'colorScale', 'dataBar', 'iconSet']

// The sequence is: make everything, put rows in above, note what is shown, save, open again and
// compare. Since the rows come in before the save, references that failed to move in the editor or
// in the file would make the two records differ.
test('all that panels and dialogs make comes back from the file, and follows rows that come in above', async () => {
  const path = desk.file('features.xlsx', await startBook())
  const editor = await openSheetsEditor(desk, path)
  await makeAll(editor)
  editor.showSheet(editor.snapshot.workbook.sheets[0]!.id)
  // The selection is two cells high, so two rows are inserted and whatever lies on the first sheet
  // moves down by two. The link that `makeAll` puts into row 6 is looked for in row 8 by
  // `contentOf` for this reason.
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 1, endColumn: 0 }] })
  insertSelected(editor, 'rows')
  // This record is taken while the changes live in the editor alone. The one it is compared with
  // comes from a second editor, which knows nothing but the file.
  const shown = contentOf(editor)
  // The pivot table has its own sheet, the second one, so the rows inserted on the first do not
  // move it. A3:B6 holds its header, May, June and the total.
  expect(shown.pivotTables[1]).toEqual(['A3:B6'])
  await saveSheetsEditor(editor)
  expect(contentOf(await openSheetsEditor(desk, path))).toEqual(shown)
})

// Two rounds make a copy of the same sheet. In the first, charts, notes and names exist in the
// editor only; in the second they have been saved and read again. Copies must come out alike both
// ways.
test('a copied sheet has charts, notes and names of its own, whether the file has them already or not', async () => {
  const path = desk.file('copied.xlsx', await startBook())
  let editor = await openSheetsEditor(desk, path)
  const [data] = editor.snapshot.workbook.sheets as [Sheet]
  editor.select({ active: { row: 0, column: 0 }, ranges: [CELLS] })
  const chart = (await chartOfCells(editor, 'column', 'Series'))!
  const drawing: Drawing = { id: 'new', sheetId: data.id, kind: 'chart', anchor: ANCHOR, chart, added: { chartColors: [] } }
  // The type parameter ties the value to the feature's name, so a list of notes cannot be set as
  // drawings. The value replaces what the sheet had of that feature; it is not added to it.
  const set = <Name extends FeatureName>(sheetId: string, name: Name, value: FeatureValues[Name]): void =>
    editor.edit(workbook => withFeature(workbook, sheetId, name, value))
  set(data.id, 'drawings', [drawing])
  set(data.id, 'notes', [{ row: 1, column: 1, author: 'Eva', text: 'Check' }])
  set(data.id, 'page', { printArea: 'A1:C5' })
  addSparklines(editor, { type: 'column', color: '#ff0000', cells: [{ cell: 'E2', sourceRef: 'Data!$C$2:$C$5' }] })
  // The `sheetId` makes the name one that only this sheet knows. A copy of the sheet therefore
  // needs a name of its own, which points to the copy's cells.
  editor.edit(workbook => ({ ...workbook, names: [{ name: 'fees', formula: 'Data!$C$2:$C$5', sheetId: data.id }] }))

  // What is compared of each sheet. The last sheet is left out because its shape is no chart, and
  // reading `chart!.title` of it would throw.
  const told = ({ book }: SheetsEditor) => ({
    names: definedNames(book).map(({ formula }) => formula),
    sheets: book.workbook.sheets.slice(0, -1).map(sheet => ({
      charts: book.feature(sheet, 'drawings').map(one => [one.chart!.title, one.chart!.series[0]!.valuesRef, one.anchor.fromRow]),
      notes: book.feature(sheet, 'notes').map(({ row, text }) => [row, text]),
      sparklines: book.feature(sheet, 'sparklines').flatMap(({ cells }) => cells.map(({ sourceRef }) => sourceRef)),
      printed: pageNow(book, sheet).areas,
    })),
  })
  // What a sheet should show if its amounts begin in `row`, counted from 1. For 2 the chart reads
  // C2:C5 and starts at row index 8, the note is at index 1 and the printed area runs from index 0
  // to 4. For 3 each of these is one further down.
  const ofSheet = (name: string, row: number, title = 'Amount', note = 'Check') => ({
    charts: [[title, `${name}!$C$${row}:$C$${row + 3}`, row + 6]],
    notes: [[row - 1, note]],
    sparklines: [`${name}!$C$${row}:$C$${row + 3}`],
    printed: [{ ...CELLS, startRow: row - 2, endRow: row + 2 }],
  })
  // May is copied before anything was saved. June is copied from the same original after the file
  // was written and opened again, with May already beside it.
  for (const name of ['May', 'June']) {
    const original = editor.snapshot.workbook.sheets[0]!
    copySheet(editor, original, () => name)
    // The copy is the sheet shown by now, so the row comes in there. Its amounts then start in row
    // 3 while those of the original stay in row 2, which tells references of the two apart.
    insertSelected(editor, 'rows')
    const { book, sheet } = editor
    const [copied] = book.feature(sheet, 'drawings') as [Drawing & { chart: NonNullable<Drawing['chart']> }]
    // `titleRef` is taken out so that the chart keeps no reference beside the title typed for it.
    // The underscore only receives the value that is dropped.
    const { titleRef: _, ...typed } = copied.chart
    // Title and note are changed on the copy alone. The original must go on with "Amount" and
    // "Check", which it would not if the two sheets shared a drawing or a note.
    set(sheet.id, 'drawings', [withChart(copied, { ...typed, title: name })])
    set(sheet.id, 'notes', [{ ...book.feature(sheet, 'notes')[0]!, text: name }])
    const shown = told(editor)
    // The original comes first and the newest copy next to it. In the second round May follows as
    // a third, which is not looked at here but is part of the comparison after the save.
    expect(shown.sheets.slice(0, 2)).toEqual([ofSheet('Data', 2), ofSheet(name, 3, name, name)])
    expect(shown.names.slice(0, 1)).toEqual(['Data!$C$2:$C$5'])
    // The place in the list is left open, because in the second round the name of the earlier copy
    // is there as well.
    expect(shown.names).toContain(`${name}!$C$3:$C$6`)
    await saveSheetsEditor(editor)
    // The variable is given the reopened editor, so the next round copies what came from the file
    // and not what this one still remembers.
    editor = await openSheetsEditor(desk, path)
    expect(told(editor)).toEqual(shown)
  }
})

// Covers three ways to lose or replace a sparkline: clearing a cell that holds nothing else,
// clearing contents beside it, and clearing everything. In between, a new one of another type
// takes a place that has become free.
test('a sparkline goes with what its cell holds, or alone, and leaves its place to another', async () => {
  const path = desk.file('sparklines.xlsx', await startBook())
  const line = (row: number, column = 'E') => ({ cell: `${column}${row}`, sourceRef: 'Data!$C$2:$C$5' })
  // One entry for each group: its type, then its cells. A group that has lost a cell can so be
  // told from one that was split.
  const placesOf = ({ book, sheet }: SheetsEditor) =>
    book.feature(sheet, 'sparklines').map(({ type, cells }) => [type, ...cells.map(({ cell }) => cell)])
  let editor = await openSheetsEditor(desk, path)
  // The three cells form one group. What happens to a single one of them later must leave the
  // others in that group.
  addSparklines(editor, { type: 'line', color: '#ff0000', cells: [line(2), line(3), line(4)] })
  await saveSheetsEditor(editor)

  editor = await openSheetsEditor(desk, path)
  const place = { row: 1, column: 4 }
  // E2 holds a sparkline and no value. Clearing its contents therefore takes the sparkline, since
  // there is nothing else that could be meant.
  editor.select({ active: place, ranges: [areaOf(place, place)] })
  await clearContents(editor)
  addSparklines(editor, { type: 'column', color: '#ff0000', cells: [line(2)] })
  // Row 3 has values in A to C beside the sparkline in E3. Clearing contents here takes the values
  // and leaves the sparkline, unlike above where it stood alone. The active cell is still E2,
  // outside this range, and must not be touched.
  editor.select({ active: place, ranges: [{ startRow: 2, endRow: 2, startColumn: 0, endColumn: 5 }] })
  await clearContents(editor)
  const shown = [
    ['line', 'E3', 'E4'],
    ['column', 'E2'],
  ]
  expect(placesOf(editor)).toEqual(shown)
  // The same row is still selected. Now the sparkline in E3 goes too, and its group is left with
  // E4, while the column in E2 stays.
  await clearAll(editor)
  await saveSheetsEditor(editor)
  expect(placesOf(await openSheetsEditor(desk, path))).toEqual([
    ['line', 'E4'],
    ['column', 'E2'],
  ])
})

// Deletes two sheets: a new one that a defined name points to, and the last one of the range
// Jan:Mar. The name must end as an error, but the formula must shrink to the sheets that are left.
test('nothing names a sheet that is gone, and a range of sheets goes on with those that are left', async () => {
  // A1 holds 1 on Jan, 2 on Feb and 3 on Mar, so each possible range of sheets has a sum that
  // tells which sheets it took.
  const sheets = Object.fromEntries(['Jan', 'Feb', 'Mar'].map((name, at) => [name, `<row r="1"><c r="A1"><v>${at + 1}</v></c></row>`]))
  const sums = '<row r="1"><c r="A1"><f>SUM(Jan:Mar!A1)</f></c></row>'
  const path = desk.file('months.xlsx', await buildXlsx({ sheets: { ...sheets, Sums: sums } }))
  const editor = await openSheetsEditor(desk, path)
  insertSheet(editor, () => 'New')
  // Inserting a sheet shows it, so this is the new one. It is kept in a variable because it has to
  // be named again when it is deleted.
  const { sheet } = editor
  editor.edit(workbook => ({ ...workbook, names: [{ name: 'rates', formula: 'New!$A$1:$A$9' }] }))
  await deleteSheet(editor, sheet)
  await deleteSheet(
    editor,
    editor.snapshot.workbook.sheets.find(({ name }) => name === 'Mar')!,
  )
  await saveSheetsEditor(editor)
  const { book } = await openSheetsEditor(desk, path)
  expect(definedNames(book)).toEqual([{ name: 'rates', formula: '#REF!' }])
  // With Mar gone the range is Jan to Feb, and 1 + 2 gives 3. An untouched result would be 6, that
  // of three sheets.
  expect(await csvText(readLast(book, book.workbook.sheets.at(-1)!))).toBe('3\n')
})

// The source of this pivot table is told by the name of a table and not only by its cells. That
// name has to survive the first save as well as a change of the design.
test('a pivot table of a table reads its cells, and goes on doing so after it has changed', async () => {
  const path = desk.file('named.xlsx', await startBook())
  let editor = await openSheetsEditor(desk, path)
  const dataId = editor.sheet.id
  const fees = { name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }
  await addTable(editor, { area: CELLS, ...fees }, 'Column')
  // The third argument names the table. Compare the other tests, which leave it out and so have a
  // source of plain cells.
  const source = sourceOf(editor.book, { sheetId: dataId, area: CELLS }, 'Fees')
  const table = await readSource(editor, dataId, CELLS, 'Column')
  addPivot(editor, { design: firstDesign(table)!, source, table, sheetName: 'Pivot', name: 'Sums' }, WORDS)
  // Each round first saves what was done before it: the new pivot table in the first, the one
  // regrouped by Office in the second. The numbers are fields of the source, counted from 0: 1 is
  // Office and 0 is Month.
  for (const office of [1, 0]) {
    await saveSheetsEditor(editor)
    editor = await openSheetsEditor(desk, path)
    editor.showSheet(editor.snapshot.workbook.sheets[1]!.id)
    const [pivot] = editor.book.feature(editor.sheet, 'pivotTables')
    const found = await readDesign(editor, pivot!.record)
    // The source is read back both as an area and by name. Finding the area alone would mean that
    // the tie to the table was lost in the file.
    expect(found?.source).toMatchObject({ reference: 'Data!A1:C5', name: 'Fees' })
    const design = { ...found!.design, rows: [{ field: office }] }
    await changePivot(editor, pivot!, { was: found!.design, design, source: found!.source, table, isOnlyFilled: false }, WORDS)
  }
})

// Truth values are neither texts nor numbers in the file, yet the design names them by their
// words. So the hidden "FALSE" has to be found again as the value false.
test('a pivot table groups by truth values, and one that is left out stays out', async () => {
  const path = desk.file('paid.xlsx', await startBook())
  const editor = await openSheetsEditor(desk, path)
  // Overwrites the offices in B2:B5 with true and false in turn. The header stays, so the field is
  // still called Office and has the index 1.
  const paid = [true, false, true, false].map((value, at) => ({ row: at + 1, column: 1, content: { value } }))
  editor.edit(workbook => editCells(workbook, editor.sheet.id, paid))
  const table = await readSource(editor, editor.sheet.id, CELLS, 'Column')
  const source = sourceOf(editor.book, { sheetId: editor.sheet.id, area: CELLS })
  const rows = [{ field: 1, hidden: ['FALSE'] }]
  addPivot(editor, { design: { ...firstDesign(table)!, rows }, source, table, sheetName: 'Pivot', name: 'Paid' }, WORDS)
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  saved.showSheet(saved.snapshot.workbook.sheets[1]!.id)
  // The figure is left open. What matters is that the total follows the line of TRUE at once: a
  // line for FALSE would stand between them and break the match.
  expect(await csvText(readLast(saved.book, saved.sheet))).toMatch(/^TRUE,\d+\nTotal,/m)
  const [pivot] = saved.book.feature(saved.sheet, 'pivotTables')
  // The value that was left out must also be known from the file. Otherwise it would come back
  // with the next change of the design.
  expect((await readDesign(saved, pivot!.record))?.design.rows).toEqual(rows)
})

// Checks where the values of the first series end. With two offices they take two rows, and a
// third one in the reference would be the grand total.
test('a chart of a pivot table leaves out its grand totals', async () => {
  const editor = await openSheetsEditor(desk, desk.file('sums-chart.xlsx', await startBook()))
  const table = await readSource(editor, editor.sheet.id, CELLS, 'Column')
  const source = sourceOf(editor.book, { sheetId: editor.sheet.id, area: CELLS })
  // Without a field in the columns the offices stand in rows 4 and 5. A field there adds a line of
  // headings, so they move to rows 5 and 6. Row 6 or 7 below them holds the total and must not be
  // read.
  for (const [columns, valuesRef] of [
    [[], "'Pivot 0'!$B$4:$B$5"],
    [[{ field: 0 }], "'Pivot 1'!$B$5:$B$6"],
  ] as const) {
    // The number of column fields makes the names "Pivot 0" and "Pivot 1". Because of the space,
    // references put them in quotes, as the expected texts show.
    const sheetName = `Pivot ${columns.length}`
    addPivot(
      editor,
      { design: { ...firstDesign(table)!, rows: [{ field: 1 }], columns }, source, table, sheetName, name: sheetName },
      WORDS,
    )
    // A single cell is selected, A4, which lies in the pivot table in both cases. The chart has to
    // find the rest of the area by itself.
    editor.select({ active: { row: 3, column: 0 }, ranges: [{ startRow: 3, endRow: 3, startColumn: 0, endColumn: 0 }] })
    expect((await chartOfCells(editor, 'column', 'Series'))?.series[0]?.valuesRef).toBe(valuesRef)
  }
})

test('selected cells get a name that nobody has', async () => {
  const editor = await openSheetsEditor(desk, desk.file('names.xlsx', await startBook()))
  editor.select({ active: { row: 1, column: 2 }, ranges: [{ startRow: 1, endRow: 4, startColumn: 2, endColumn: 2 }] })
  // The order matters: the first call makes the name, so FEES is refused as the same name in
  // capital letters. A1 is refused as it reads as a cell, and "two words" for its space.
  expect(['Fees', 'FEES', 'A1', 'two words'].map(name => nameSelection(editor, name))).toEqual([true, false, false, false])
  expect(definedNames(editor.book)).toEqual([{ name: 'Fees', formula: 'Data!$C$2:$C$5' }])
})

// The header cells have 300 letters, and two of them are the same. Both must be cut for the names
// of columns, and then still be told apart, while texts in the rows stay as long as they are.
test('texts that are too long for the name of a column make tables and pivot tables all the same', async () => {
  const long = 'x'.repeat(300)
  const text = (place: string, words: string): string => `<c r="${place}" t="str"><v>${words}</v></c>`
  // Column A has long texts that differ in their last character only, the number of the row. If
  // they were cut like the headers, the pivot table could not tell its groups apart.
  const rows = [2, 3, 4].map(
    row => `<row r="${row}">${text(`A${row}`, long + row)}${text(`B${row}`, 'b')}<c r="C${row}"><v>${row}</v></c></row>`,
  )
  const head = `<row r="1">${text('A1', long)}${text('B1', long)}${text('C1', 'Fee')}</row>`
  const path = desk.file('long.xlsx', await buildXlsx({ sheets: { Data: head + rows.join('') } }))
  const editor = await openSheetsEditor(desk, path)
  const area = { startRow: 0, startColumn: 0, endRow: 3, endColumn: 2 }
  await addTable(editor, { area, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  const table = await readSource(editor, editor.sheet.id, area, 'Column')
  // Groups by the first column, so that the long texts become items of the pivot table and are
  // written out in its cells.
  const design = { ...firstDesign(table)!, rows: [{ field: 0 }] }
  addPivot(
    editor,
    { design, source: sourceOf(editor.book, { sheetId: editor.sheet.id, area }), table, sheetName: 'Pivot', name: 'Sums' },
    WORDS,
  )
  await saveSheetsEditor(editor)
  const { book } = await openSheetsEditor(desk, path)
  const [data, pivot] = book.workbook.sheets as [Sheet, Sheet]
  // 247 letters and the ellipsis make 248 characters. Both headers are cut to the same text, so
  // the second gets " 2" after it and has 250.
  const start = `${long.slice(0, 247)}…`
  expect(book.feature(data, 'tables')[0]!.columns).toEqual([start, `${start} 2`, 'Fee'])
  // The header cells themselves are changed too. A table whose columns are named otherwise than
  // its header cells say would not be consistent in the file.
  expect(await csvText(readLast(book, data))).toMatch(new RegExp(`^${start},${start} 2,Fee\n`))
  // Items are not cut: the whole text of 300 letters and its number stands in the pivot table.
  expect(await csvText(readLast(book, pivot))).toContain(`${long}2,`)
})

// Four headers of a table are edited in four ways: left alone, given brackets, made a repetition
// of another, and emptied. Formulas on two sheets and a defined name refer to these columns and
// must go on with the names that come out.
test('columns of a table are called as its header says, also in formulas, and each in its own way', async () => {
  const text = (place: string, words: string): string => `<c r="${place}" t="inlineStr"><is><t>${words}</t></is></c>`
  // Each cell holds the number of its row. A column of the table, with rows 2 and 3, so sums to 5,
  // and two columns to 10.
  const row = (at: number): string =>
    `<row r="${at}">${['A', 'B', 'C', 'D'].map(column => `<c r="${column}${at}"><v>${at}</v></c>`).join('')}</row>`
  const header = `<row r="1">${['Client', 'Amount', 'Tax', 'Paid'].map((name, at) => text(`${'ABCD'[at]}1`, name)).join('')}</row>`
  // Different ways to name a column: alone, as the start or end of a stretch, with a part of the
  // table before it, and through a defined name. The quoted "Fees[Tax]" is text and must stay as
  // it is, while `fees` in small letters does mean the table.
  const formulas = [
    'SUM(Fees[Amount])',
    'SUM(Fees[[Client]:[Amount]])',
    'SUM(fees[[#Data],[Tax]])+LEN("Fees[Tax]")',
    'SUM(Rates)',
    'SUM(Fees[Paid])',
  ]
  const sums = formulas.map((formula, at) => `<row r="${at + 1}"><c r="A${at + 1}"><f>${formula}</f></c></row>`).join('')
  const columns = ['Client', 'Amount', 'Tax', 'Paid'].map((name, at) => `<tableColumn id="${at + 1}" name="${name}"/>`).join('')
  const path = desk.file(
    'header.xlsx',
    await buildXlsx({
      sheets: {
        Data: `<sheetData>${header}${row(2)}${row(3)}<row r="4"><c r="B4"><f>SUM([Amount])&amp;"[Amount]"</f></c></row></sheetData><tableParts><tablePart r:id="rId1"/></tableParts>`,
        Sums: sums,
      },
      workbook: '<definedNames><definedName name="Rates">Fees[Tax]</definedName></definedNames>',
      parts: {
        'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
        'xl/tables/table1.xml': `<table id="1" name="Fees" displayName="Fees" ref="A1:D3"><tableColumns>${columns}</tableColumns></table>`,
      },
    }),
  )
  const editor = await openSheetsEditor(desk, path)
  // Tax becomes "client", which differs from Client in its capital only and so needs a number
  // after it. Paid becomes empty, which no column may be, and gets a name of its own.
  const headers = ['Client', 'Amount [€]', 'client', null].map((value, column) => ({ row: 0, column, content: { value } }))
  editor.edit(workbook => editCells(workbook, editor.sheet.id, headers))
  await saveSheetsEditor(editor)
  const { book } = await openSheetsEditor(desk, path)
  const [data, other] = book.workbook.sheets as [Sheet, Sheet]
  expect(book.feature(data, 'tables')[0]!.columns).toEqual(['Client', 'Amount [€]', 'client2', 'Column1'])
  // The cells show the same names as the table's list. The names that had to be completed are thus
  // written into the sheet, even into the cell that was emptied.
  expect(await csvText(readLast(book, data))).toMatch(/^Client,Amount \[€\],client2,Column1\n/)
  // The third is 5 for the column and 9 for the length of "Fees[Tax]", in all 14. Had the quoted
  // text been renamed as well, its length and the sum would be others.
  expect(await csvText(readLast(book, other))).toBe('5\n10\n14\n5\n5\n')
  const written: (string | undefined)[] = []
  // First B4 below the table, then the formulas of the other sheet from A1 on. One cell and five
  // make the six texts expected below.
  for (const [sheet, startRow, startColumn] of [
    [data, 3, 1],
    [other, 0, 0],
  ] as const) {
    const cells = { startRow, endRow: 4, startColumn, endColumn: startColumn }
    for await (const { cells: ofRow } of readLast(book, sheet, cells)) written.push(...ofRow.map(({ cell }) => cell.formula?.text))
  }
  // Brackets in a name are written with an apostrophe before them, and such a name takes a second
  // pair of brackets around it. The formula with Rates stays, as it names no column itself; what
  // changes is the formula behind that name.
  expect(written).toEqual([
    `SUM([[Amount '[€']]])&"[Amount]"`,
    "SUM(Fees[[Amount '[€']]])",
    "SUM(Fees[[Client]:[Amount '[€']]])",
    'SUM(fees[[#Data],[client2]])+LEN("Fees[Tax]")',
    'SUM(Rates)',
    'SUM(Fees[Column1])',
  ])
})

// The file writes a whole table as `Fees[]`, but the user sees and types `Fees`. The test goes
// both ways: the search reads the shown form, and what it writes must arrive in the form of the
// file.
test('a table is named as a whole in formulas, without the brackets of files', async () => {
  const editor = await openSheetsEditor(desk, desk.file('whole.xlsx', await startBook()))
  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  // The formula is given with the present number of steps. It so counts as written by now, and
  // earlier steps are not applied to it once more.
  editor.edit(workbook =>
    editCells(workbook, editor.sheet.id, [
      { row: 0, column: 5, content: { value: null, formula: { text: 'ROWS(Fees[])', steps: workbook.steps.length } } },
    ]),
  )
  await editor.calculation.settle([{ sheetId: editor.sheet.id, area: { startRow: 0, endRow: 0, startColumn: 5, endColumn: 5 } }])
  // Four, since the header does not count among the rows of a table.
  expect(editor.book.cell(editor.sheet, { row: 0, column: 5 }).value).toBe(4)
  // The search finds the formula as it is shown, and writes it as the file has it.
  const rules = valueWriting('en', 'm/d/yyyy')
  const search = new CellSearch(editor, () => rules)
  // The text to find has no brackets, though the stored formula does. A search in the stored text
  // would find nothing here and the replacement would change nothing.
  search.find({ text: 'ROWS(Fees)', matchCase: true, wholeWords: false, inAllSheets: false })
  await search.replaceAll('COLUMNS(Fees)', { signal: new AbortController().signal, tell: () => undefined })
  search.close()
  const { formula } = editor.book.cell(editor.sheet, { row: 0, column: 5 })
  // The replacement was typed without brackets. It is stored with them, so it can be read again as
  // a reference to the table.
  expect(editor.book.formula(editor.sheet, formula!)).toBe('COLUMNS(Fees[])')
})

// The parts of the text are formatted differently, and one of the words to replace reaches over
// the border between two of them. The borders must move with the text, and no part may take the
// format of its neighbour.
test('words that are replaced leave bold and coloured parts of a text as they are', async () => {
  const editor = await openSheetsEditor(desk, desk.file('parts.xlsx', await startBook()))
  const plain = { bold: false, italic: false, underline: false, strikethrough: false }
  // Parts at even places are bold, the others are not. The expected list at the end is made the
  // same way, so a part that vanished or was joined with another would shift the bold ones.
  const parts = (...texts: string[]) => texts.map((text, at) => ({ ...plain, bold: at % 2 === 0, text }))
  const place = { row: 0, column: 5 }
  const rich = parts('Silva owes', ' Silva', ' & Co 9')
  // The value is the parts written one after another. The two have to agree, since places found in
  // the value are looked up in the parts.
  const content = { value: rich.map(({ text }) => text).join(''), rich }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ ...place, content }]))
  const rules = valueWriting('en', 'm/d/yyyy')
  // The second match begins with the last letter of the second part and ends in the third. The new
  // text goes to the part where the match begins: ` Costa` becomes ` Costa, C`, and ` & Co 9`
  // keeps `o 9`. The third replacement is empty and leaves `o`.
  for (const [text, replacement] of [
    ['silva', 'Costa'],
    ['a & c', 'a, C'],
    [' 9', ''],
  ] as const) {
    // A new search for each round, because the text has changed by then and places found earlier
    // no longer hold.
    const search = new CellSearch(editor, () => rules)
    search.find({ text, matchCase: false, wholeWords: false, inAllSheets: false })
    await search.replaceAll(replacement, { signal: new AbortController().signal, tell: () => undefined })
    search.close()
  }
  expect(editor.book.cell(editor.sheet, place).rich).toEqual(parts('Costa owes', ' Costa, C', 'o'))
})

// The first formula makes the engine calculate before there is a table. The second one names a
// column of the table made in between, which the engine has to learn of first.
test('formulas can name the columns of a table that was just made', async () => {
  const editor = await openSheetsEditor(desk, desk.file('sums.xlsx', await startBook()))
  const sheetId = editor.sheet.id
  const sum = { row: 0, column: 5 }
  // The engine has the workbook without the table by then.
  for (const [text, result] of [
    ['SUM(C2:C5)', 72],
    ['SUM(Fees[Amount])+1', 73],
  ] as const) {
    // The value is null, so whatever is read afterwards comes from the calculation and not from
    // this edit.
    editor.edit(workbook => editCells(workbook, sheetId, [{ ...sum, content: { value: null, formula: { text, steps: 0 } } }]))
    await editor.calculation.settle([{ sheetId, area: { startRow: 0, endRow: 0, startColumn: 5, endColumn: 5 } }])
    expect(editor.book.cell(editor.sheet, sum).value).toBe(result)
    await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  }
})

// Only the first cell of an array formula holds it in the file. The second has just a stored
// result, which would stay old if a save renewed only cells with formulas.
test('all results of an array formula are right after a save', async () => {
  const number = (place: string, value: number, formula = ''): string => `<c r="${place}">${formula}<v>${value}</v></c>`
  const doubled = '<f t="array" ref="B1:B2">A1:A2*2</f>'
  const rows = `<row r="1">${number('A1', 1)}${number('B1', 2, doubled)}</row><row r="2">${number('A2', 1)}${number('B2', 2)}</row>`
  const path = desk.file('array.xlsx', await buildXlsx({ sheets: { Data: rows } }))
  const editor = await openSheetsEditor(desk, path)
  // Changes the second number, on which B2 depends and B1 does not. The stored 2 in B2 has to
  // become 14.
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 1, column: 0, content: { value: 7 } }]))
  await saveSheetsEditor(editor)
  const { book, sheet, calculation } = await openSheetsEditor(desk, path)
  await calculation.settle([{ sheetId: sheet.id, area: { startRow: 0, endRow: 1, startColumn: 1, endColumn: 1 } }])
  expect(await csvText(readLast(book, sheet))).toBe('1,2\n7,14\n')
})

// A file can hold sheets that consist of one chart. They are listed beside the others, so actions
// on cells must be refused there, for an area and for the sheet as a whole.
test('nothing is written on the sheet of a chart, which has no cells', async () => {
  // Takes the place of the second worksheet that `buildXlsx` makes, so the workbook lists a chart
  // sheet under the name Chart.
  const chart = { 'xl/worksheets/sheet2.xml': `<chartsheet xmlns="${SHEET_NS}"><sheetViews/></chartsheet>` }
  const path = desk.file('chart-sheet.xlsx', await buildXlsx({ sheets: { Data: '', Chart: '' }, parts: chart }))
  const editor = await openSheetsEditor(desk, path)
  const refusals = editor.snapshot.workbook.sheets.map(({ id }) => {
    editor.showSheet(id)
    return [refusalOf(editor, [CELLS]), sheetRefusal(editor)]
  })
  // The first sheet refuses nothing. The second answers as a protected one does, so callers need
  // no case of its own for it.
  expect(refusals).toEqual([
    [undefined, undefined],
    ['sheet-protected', 'sheet-protected'],
  ])
})

// In the file a cell does not inherit from its row or column: one without a style number has style
// 0, the plain one. Formats of rows and columns are for places where no cell is written.
test('a cell without the format of its row or column stays so', async () => {
  const columns = '<cols><col min="1" max="1" style="1"/><col min="3" max="3" style="1"/></cols>'
  // A1 has no style number and C1 an explicit 0, both in columns with a yellow fill. B2 has 0 in a
  // yellow row. Only C2 asks for the fill itself.
  const rows =
    '<row r="1"><c r="A1"/><c r="C1" s="0"><v/></c></row><row r="2" s="1" customFormat="1"><c r="B2" s="0"/><c r="C2" s="1"/></row>'
  const path = desk.file('plain.xlsx', await buildXlsx({ sheets: { Data: `${columns}<sheetData>${rows}</sheetData>` }, styles: YELLOW }))
  const { book, sheet } = await openSheetsEditor(desk, path)
  const fills: (string | undefined)[] = []
  for await (const { row, cells } of readLast(book, sheet, CELLS)) {
    for (const { column, cell } of cells) fills.push(`${row} ${column} ${cell.style.fillColor}`)
  }
  // Each text gives row, column and fill, the first two from 0. Places without a cell in the file,
  // such as B1 and A2, do not come up in the reading.
  expect(fills).toEqual(['0 0 undefined', '0 2 undefined', '1 1 undefined', '1 2 #FFFF00'])
})

// There are two ways by which a merged area could get into a table: by merging a selection that
// reaches into it, and by pasting one that was copied elsewhere. Both are tried.
test('cells of a table are not merged, which no file could hold', async () => {
  const editor = await openSheetsEditor(desk, desk.file('merged.xlsx', await startBook()))
  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  // B4:B10 begins in the last rows of the table and ends far below it. Touching the table is
  // enough for the refusal.
  const rows = { startRow: 3, endRow: 9, startColumn: 1, endColumn: 1 }
  editor.select({ active: { row: 3, column: 1 }, ranges: [rows] })
  await toggleMerge(editor)
  expect(editor.book.feature(editor.sheet, 'merges')).toEqual([])
  // F9:F10 lies apart from the table and may be merged. It serves as what is copied next, and must
  // be the only merged area in the end.
  const elsewhere = { startRow: 8, endRow: 9, startColumn: 5, endColumn: 5 }
  editor.select({ active: { row: 8, column: 5 }, ranges: [elsewhere] })
  await toggleMerge(editor)
  const { copied } = (await copyCells(editor, false))!
  editor.select({ active: { row: 2, column: 2 }, ranges: [{ startRow: 2, endRow: 2, startColumn: 2, endColumn: 2 }] })
  // Pasted at C3, inside the table. The merged area stays behind, and the one at its origin is not
  // lost either.
  await pasteCopied(editor, copied)
  expect(editor.book.feature(editor.sheet, 'merges')).toEqual([elsewhere])
})

// A cell right below a table counts as belonging to it here. Otherwise the request would make a
// filter of the sheet itself beside that of the table.
test('whoever stands below a table and asks for a filter gets that of the table, since no file could hold two', async () => {
  const editor = await openSheetsEditor(desk, desk.file('below.xlsx', await startBook()))
  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  const below = { row: CELLS.endRow + 1, column: 0 }
  editor.select({ active: below, ranges: [{ startRow: below.row, endRow: below.row, startColumn: 0, endColumn: 0 }] })
  // A table is made with a filter, so the first call takes it away. That the sheet's own filter is
  // null shows that none was made instead.
  await toggleFilter(editor)
  expect([editor.book.feature(editor.sheet, 'filter'), filtersOf(editor.book, editor.sheet)]).toEqual([null, []])
  await toggleFilter(editor)
  // The second call brings the filter back, and it is again that of the table, as its name in the
  // result tells.
  expect(filtersOf(editor.book, editor.sheet)).toMatchObject([{ table: 'Fees' }])
  await saveSheetsEditor(editor)
})

// The table has not been saved when its columns change. The save must so write the table as it is
// by then, and not as it was when it was made.
test('a table that was just made takes new columns, and gives others up', async () => {
  const path = desk.file('columns.xlsx', await startBook())
  const editor = await openSheetsEditor(desk, path)
  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  // Selects one column of the table over its five rows. The editor inserts before the selected
  // column and deletes the selected one.
  const select = (column: number): void =>
    editor.select({ active: { row: 0, column }, ranges: [{ ...CELLS, startColumn: column, endColumn: column }] })
  // A column comes in before Office: Month, Column1, Office, Amount. Then Month is deleted, and
  // the new one, named by the word given to `addTable`, is the first.
  select(1)
  insertSelected(editor, 'columns')
  select(0)
  await deleteSelected(editor, 'columns')
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  expect(saved.book.feature(saved.sheet, 'tables')[0]?.columns).toEqual(['Column1', 'Office', 'Amount'])
})

// Dates are numbers in the file, so a column of them could be taken for a series. Here it has no
// header and stands between the names and the amounts, where it must be passed over.
test('a chart of a short list shows its amounts, not its dates', async () => {
  const invoices = '<row r="1"><c r="C1" t="str"><v>Fees</v></c><c r="D1" t="str"><v>Interest</v></c></row>'
  const rows = [2, 3].map(
    row => `<row r="${row}"><c r="A${row}" t="str"><v>No. ${row}</v></c><c r="B${row}" s="1"><v>4600${row}</v></c></row>`,
  )
  // Style 1 has the built-in number format 14, that of a date. By it alone the numbers in column B
  // can be told from amounts.
  const styles =
    '<fonts><font/></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf numFmtId="14" applyNumberFormat="1"/></cellXfs>'
  const path = desk.file('invoices.xlsx', await buildXlsx({ sheets: { Data: invoices + rows.join('') }, styles }))
  const editor = await openSheetsEditor(desk, path)
  // Fills C2:D3 by an edit, each cell with its row times its column. So the chart is made of cells
  // from the file and changed ones together.
  const amounts = [1, 2].flatMap(row => [2, 3].map(column => ({ row, column, content: { value: row * column } })))
  editor.edit(workbook => editCells(workbook, editor.sheet.id, amounts))
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 2, endColumn: 3 }] })
  const chart = await chartOfCells(editor, 'column', 'Series')
  expect(chart?.series.map(({ name, valuesRef, categories }) => [name, valuesRef, categories])).toEqual([
    ['Fees', 'Data!$C$2:$C$3', ['No. 2', 'No. 3']],
    ['Interest', 'Data!$D$2:$D$3', ['No. 2', 'No. 3']],
  ])
})

// A first column of numbers may be labels or values. The same cells are filled anew for each case,
// and the number of series tells how they were taken.
test('years before amounts are what these belong to, but other numbers are values', async () => {
  const editor = await openSheetsEditor(desk, desk.file('years.xlsx', await buildXlsx({ sheets: { Data: '' } })))
  // Three years in a row, none twice, are labels, so Cases is the only series. With 2023 twice, or
  // with 100 to 102, the column becomes a series itself and the chart has no labels.
  for (const [first, names] of [
    [[2023, 2024, 2025], ['Cases']],
    [
      [2023, 2023, 2025],
      ['Year', 'Cases'],
    ],
    [
      [100, 101, 102],
      ['Year', 'Cases'],
    ],
  ] as const) {
    const rows = [['Year', 'Cases'], ...first.map(value => [value, 7])]
    const cells = rows.flatMap((values, row) => values.map((value, column) => ({ row, column, content: { value } })))
    editor.edit(workbook => editCells(workbook, editor.sheet.id, cells))
    editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 3, endColumn: 1 }] })
    const chart = await chartOfCells(editor, 'column', 'Series')
    expect(chart?.series.map(({ name }) => name)).toEqual(names)
    expect(chart?.series[0]?.categories).toEqual(names.length === 1 ? first.map(String) : [])
  }
})

// The same question for numbers in the first row, where the amounts below make it harder: some of
// them, such as 2000 and 2001, could be years as well.
test('years above amounts are their names, where that is plain', async () => {
  const editor = await openSheetsEditor(desk, desk.file('years-above.xlsx', await buildXlsx({ sheets: { Data: '' } })))
  const amounts = [
    ['Claim', 12_500, 14_000.5, 0.18],
    ['Trial', 2000, 2001, 0.21],
    ['Appeal', 9000, 11_250, 0.24],
    ['Costs', 300, 400, 0.2],
  ]
  // Years that go up by one or down by two are names, also with a word after them or nothing in
  // the corner. 2000, 1950, 2020 and 2025, 1800 are not: then no cell of the row gives a name, not
  // even Margin, and the series are numbered.
  for (const [heads, names] of [
    [
      ['Phase', 2025, 2026, 'Margin'],
      ['2025', '2026', 'Margin'],
    ],
    [
      ['', 2026, 2024, 2022],
      ['2026', '2024', '2022'],
    ],
    [
      ['Phase', 2025, 2026, 2027],
      ['2025', '2026', '2027'],
    ],
    [
      ['Claim', 2000, 1950, 2020],
      ['Series 1', 'Series 2', 'Series 3'],
    ],
    [
      ['Phase', 2025, 1800, 'Margin'],
      ['Series 1', 'Series 2', 'Series 3'],
    ],
  ] as const) {
    const cells = [heads, ...amounts].flatMap((values, row) => values.map((value, column) => ({ row, column, content: { value } })))
    editor.edit(workbook => editCells(workbook, editor.sheet.id, cells))
    editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 4, endColumn: 3 }] })
    const chart = await chartOfCells(editor, 'column', 'Series')
    expect(chart?.series.map(({ name }) => name)).toEqual(names)
  }
})

// A share of 0.125 and an amount of 1250 have different formats but one axis. It has to take the
// format of the amounts, although the shares come first.
test('a chart of shares and amounts is saved with an axis that is written as the amounts are', async () => {
  const path = desk.file('margins.xlsx', await buildXlsx({ sheets: { Data: '' } }))
  const editor = await openSheetsEditor(desk, path)
  const formats = ['General', '0.00%', '#,##0.00 "€"']
  const rows = [['Month', 'Margin', 'Revenue'], ...['May', 'June'].map(month => [month, 0.125, 1250])]
  // The format goes by the column: none for the months, a percentage for the margins, euros for
  // the revenue. Header cells get it too, which does nothing to their texts.
  const cells = rows.flatMap((values, row) =>
    values.map((value, column) => ({ row, column, content: { value }, style: { numberFormat: formats[column]! } })),
  )
  editor.edit(workbook => editCells(workbook, editor.sheet.id, cells))
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 2, endColumn: 2 }] })
  const chart = (await chartOfCells(editor, 'column', 'Series'))!
  const drawing: Drawing = { id: 'new', sheetId: editor.sheet.id, kind: 'chart', anchor: ANCHOR, chart, added: { chartColors: [] } }
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'drawings', [drawing]))
  await saveSheetsEditor(editor)
  const xml = await readXlsxPart(path, 'xl/charts/chart1.xml')
  // The pattern finds every number format in the chart, so exactly one is written.
  // `sourceLinked="0"` says that it holds by itself and is not taken from the cells, the first of
  // which are percentages.
  expect(xml.match(/<c:numFmt [^>]*>/g)).toEqual(['<c:numFmt formatCode="#,##0.00 &quot;€&quot;" sourceLinked="0"/>'])
})

// The months are dates, and so numbers, above the amounts. One misreading would put 45658 among
// the values of a chart or into a sum.
test('months above amounts are their names: no chart shows them as values, and no sum counts them', async () => {
  const editor = await openSheetsEditor(desk, desk.file('months.xlsx', await buildXlsx({ sheets: { Data: '' } })))
  const months = [45_658, 45_689].map((value, at) => ({ row: 0, column: at + 1, content: { value }, style: { numberFormat: 'mmm-yy' } }))
  const clients = ['Silva', 'Costa', 'Ng'].map((value, at) => ({ row: at + 1, column: 0, content: { value } }))
  // Each amount is its row times its column: 1, 2, 3 under January and 2, 4, 6 under February.
  const amounts = [1, 2, 3].flatMap(row => [1, 2].map(column => ({ row, column, content: { value: row * column } })))
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [...months, ...clients, ...amounts]))
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 3, endColumn: 2 }] })
  const chart = await chartOfCells(editor, 'column', 'Series')
  expect(chart?.series.map(({ name, values, categories }) => [name, values, categories])).toEqual([
    ['Jan-25', [1, 2, 3], ['Silva', 'Costa', 'Ng']],
    ['Feb-25', [2, 4, 6], ['Silva', 'Costa', 'Ng']],
  ])
  // Two months, three clients and six amounts are 11 filled cells. The amounts alone make 18, and
  // their average is 18 / 6 = 3, so the months count as cells but not as numbers.
  expect(await figuresOf(editor, () => true)).toMatchObject({ count: 11, sum: 18, average: 3 })
  // An empty cell takes no column its sum.
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 3, column: 1, content: { value: null } }]))
  // With two columns of amounts the sums go into the cells below them, which are then selected.
  // That is how the test sees that the first column, whose last cell is empty, got one as well.
  await insertSum(editor, { open: () => undefined, commit: () => true, snapshot: { isOpen: false } } as unknown as CellEntry)
  expect(editor.snapshot.selection.ranges.map(({ startRow, startColumn }) => [startRow, startColumn])).toEqual([
    [4, 1],
    [4, 2],
  ])
})

// The labels of a scatter chart are its horizontal places. Format 4 would show 1000.5 as
// "1,000.50", and a text with such a comma could no longer be read as a number.
test('points stand where the numbers in their cells say, however these are written', async () => {
  const rows = [1, 2].map(row => `<row r="${row}"><c r="A${row}" s="1"><v>${row * 1000.5}</v></c><c r="B${row}"><v>${row}</v></c></row>`)
  const styles =
    '<fonts><font/></fonts><fills><fill/></fills><borders><border/></borders><cellXfs><xf/><xf numFmtId="4" applyNumberFormat="1"/></cellXfs>'
  const editor = await openSheetsEditor(desk, desk.file('points.xlsx', await buildXlsx({ sheets: { Data: rows.join('') }, styles })))
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, startColumn: 0, endRow: 1, endColumn: 1 }] })
  const chart = (await chartOfCells(editor, 'scatter', 'Series'))!
  // Reads the cells once more, as for a chart whose data has changed. It must give the same plain
  // numbers as the making of the chart did.
  const read = await readSeriesData(editor, chart.series[0]!, chart)
  expect([chart.series[0]!.categories, read.categories]).toEqual([
    ['1000.5', '2001'],
    ['1000.5', '2001'],
  ])
})

// Goes through three files: a filter that was made together with its table, the same after it was
// read, and the state after it was taken away. The hidden rows have to agree with the filter each
// time.
test('the filter of a table hides its rows for other programs too, and from charts', async () => {
  const path = desk.file('filtered.xlsx', await startBook())
  const editor = await openSheetsEditor(desk, path)
  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  const [filter] = filtersOf(editor.book, editor.sheet)
  // Column 0 of the filter is Month. Only June is chosen, so the two rows of May are hidden.
  await filterColumn(editor, filter!, 0, { colId: 0, values: ['June'] })
  const june = { valuesRef: 'Data!$C$2:$C$5', categoriesRef: 'Data!$B$2:$B$5' }
  // A chart leaves out the hidden rows, from its values and its labels alike. With `showsHidden`
  // the four amounts come back.
  expect(await readSeriesData(editor, june, {})).toEqual({ values: [35, 7], categories: ['Bern', 'Genf'] })
  expect((await readSeriesData(editor, june, { showsHidden: true })).values).toHaveLength(4)
  // A save of other sheets or rows makes the new table after everything else.
  insertSheet(editor, number => `New ${number}`)
  await saveSheetsEditor(editor)

  const saved = await openSheetsEditor(desk, path)
  const { rows } = sheetLines(saved.book, saved.sheet, { digitPx: 7 })
  // A size of 0 means that the row is hidden. Rows 1 and 2 are those of May; row 5 is the first
  // below the table and is not touched by its filter.
  expect([1, 2, 3, 4, 5].map(row => rows.sizeOf(row) > 0)).toEqual([false, false, true, true, true])
  // After the reading the choice comes as a stored column, with `blank` and `isStored` beside the
  // values. It is therefore compared in this form and not as it was given to `filterColumn`.
  const inFile = { table: 'Fees', range: CELLS, storedColumns: [{ colId: 0, values: ['June'], blank: false, isStored: true as const }] }
  expect(filtersOf(saved.book, saved.sheet)).toEqual([inFile])
  expect(countHidden(saved, inFile)).toBe(2)
  // Taking the filter away must also show the rows that the file itself has as hidden by now, and
  // the next save must keep them shown.
  await toggleFilter(saved)
  await saveSheetsEditor(saved)
  const shown = await openSheetsEditor(desk, path)
  expect(sheetLines(shown.book, shown.sheet, { digitPx: 7 }).rows.sizeOf(1)).toBeGreaterThan(0)
  expect(filtersOf(shown.book, shown.sheet)).toEqual([])
})

test('a filter lists words once that differ in capital letters only, as it tells them apart nowhere', async () => {
  const rows = ['State', 'closed', 'Closed', 'open'].map(
    (text, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${text}</v></c></row>`,
  )
  const editor = await openSheetsEditor(desk, desk.file('states.xlsx', await buildXlsx({ sheets: { A: rows.join('') } })))
  await toggleFilter(editor)
  // Asks for the filter anew each time. An edit makes a new record, and one that was kept would
  // not have the condition set since.
  const filter = (): RowFilter => filtersOf(editor.book, editor.sheet)[0]!
  // The first spelling stands for both, so the list has two entries for three rows. The rest of
  // the keys is what stays chosen after the first is taken out.
  const [closed, ...others] = (await valuesOfColumn(editor, filter(), 0)).keys()
  expect([closed, ...others]).toEqual(['closed', 'open'])
  await filterColumn(editor, filter(), 0, { colId: 0, values: others })
  // Both spellings are hidden by leaving out one entry: two rows, though one word was given up.
  expect(countHidden(editor, filter())).toBe(2)
})

// Conditions are counted from the first column of the filter, not of the sheet. Columns inserted
// before the filter change nothing in them, but one inserted within it moves the conditions after
// it.
test('a filter goes on where it was saved, and its conditions follow their columns', async () => {
  const path = desk.file('reopened.xlsx', await startBook())
  const editor = await openSheetsEditor(desk, path)
  editor.select({ active: { row: 0, column: 0 }, ranges: [CELLS] })
  await toggleFilter(editor)
  const filterOf = ({ book, sheet }: SheetsEditor): RowFilter => filtersOf(book, sheet)[0]!
  await filterColumn(editor, filterOf(editor), 0, { colId: 0, values: ['June'] })
  // The list of a column offers what the conditions of the other columns let through. With June
  // chosen these are 7 and 35, in the order of their size and not of their rows.
  expect([...(await valuesOfColumn(editor, filterOf(editor), 2)).keys()]).toEqual(['7', '35'])
  await saveSheetsEditor(editor)

  const saved = await openSheetsEditor(desk, path)
  saved.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }] })
  // The column comes in before the filter, which now covers B to D. Column 2 of the filter is
  // still Amount, and the saved condition on the months still limits its list.
  insertSelected(saved, 'columns')
  expect([...(await valuesOfColumn(saved, filterOf(saved), 2)).keys()]).toEqual(['7', '35'])
  await filterColumn(saved, filterOf(saved), 1, { colId: 1, values: ['Genf'] })
  // Column A is still selected, so the filter moves on to C to E. Office is then column D of the
  // sheet, where the next insertion takes place.
  insertSelected(saved, 'columns')
  saved.select({ active: { row: 0, column: 3 }, ranges: [{ startRow: 0, endRow: 0, startColumn: 3, endColumn: 3 }] })
  insertSelected(saved, 'columns')
  // The condition on Month stays at 0, in the form it has from the file. That on Office was set at
  // 1 and is at 2 now, as the new column stands before it.
  const columns = [
    { colId: 0, values: ['June'], blank: false },
    { colId: 2, values: ['Genf'] },
  ]
  expect(filterOf(saved).conditions).toMatchObject({ columns })
  // The column just inserted is still selected and is deleted again. Office goes back to 1, which
  // the saved file confirms.
  await deleteSelected(saved, 'columns')
  await saveSheetsEditor(saved)
  const again = await openSheetsEditor(desk, path)
  expect(filterOf(again).storedColumns?.map(({ colId }) => colId)).toEqual([0, 1])
})

// The user changes single conditions of a filter that holds others he did not make. These must be
// written back letter by letter, and the rows they hide must stay hidden as long as one of them
// stands.
test('columns that the user leaves alone stay filtered as the file has it, in whatever way that is, and their rows hidden', async () => {
  const ways = [
    '<colorFilter dxfId="0"/>',
    '<top10 percent="1" val="50" filterVal="3"/>',
    '<filters><dateGroupItem year="2026" month="1" dateTimeGrouping="month"/><dateGroupItem year="2026" month="3" dateTimeGrouping="month"/></filters>',
    '<customFilters and="1"><customFilter operator="notEqual" val=" "/><customFilter operator="notEqual" val="x"/></customFilters>',
    '<dynamicFilter type="aboveAverage" val="2"/><extLst><ext uri="{0}"/></extLst>',
  ].map(way => (colId: number) => `<filterColumn colId="${colId}">${way}</filterColumn>`)
  // The first way is put on column 1, the second on column 2 and so on. Column 0 has none, so the
  // user can set a condition there that is his alone.
  const inColumns = (...of: number[]): string => of.map(way => ways[way - 1]!(way)).join('')
  const filterXml = (ref: string, columns: string): string => `<autoFilter ref="${ref}">${columns}<sortState ref="${ref}"/></autoFilter>`
  // The rows that the file has as hidden. Row 3 fails by its colour and its number, row 5 by its
  // date; the other conditions hide none.
  const isHidden = (row: number): boolean => row === 3 || row === 5
  const letters = 'A B C D E F'.split(' ')
  // Beside its colour, the third row is too small, and the fifth one in February.
  const values = (row: number): (string | number)[] => [`A${row}`, 'b', row === 3 ? 1 : 5, row === 5 ? 46_060 : 46_030, 'e', 9]
  // Row 1 is the header. In the others, style 1 is the yellow one, which the filter by colour asks
  // for; row 3 has style 0.
  const rows = [1, 2, 3, 4, 5, 6].map(row => {
    const cells = letters.map((column, at) => {
      const value = row === 1 ? `${column}1` : values(row)[at]!
      return `<c r="${column}${row}" s="${row === 3 ? 0 : 1}"${typeof value === 'string' ? ' t="str"' : ''}><v>${value}</v></c>`
    })
    return `<row r="${row}"${isHidden(row) ? ' hidden="1"' : ''}>${cells.join('')}</row>`
  })
  const [data, filter] = [`<sheetData>${rows.join('')}</sheetData>`, filterXml('A1:F6', inColumns(1, 2, 3, 4, 5))]
  const names = letters.map((column, at) => `<tableColumn id="${at + 1}" name="${column}1"/>`)
  const table = `<table xmlns="${SHEET_NS}" id="1" name="T" displayName="T" ref="A1:F6">${filter}<tableColumns count="6">${names.join('')}</tableColumns></table>`
  const tableParts = {
    'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
    'xl/tables/table1.xml': table,
  }
  // The same filter once as that of the sheet and once as that of a table. `part` says in which
  // part of the file its text is found afterwards.
  for (const [part, texts] of [
    ['xl/worksheets/sheet1.xml', { sheets: { Data: data + filter } }],
    ['xl/tables/table1.xml', { sheets: { Data: `${data}<tableParts count="1"><tablePart r:id="rId1"/></tableParts>` }, parts: tableParts }],
  ] as const) {
    const path = desk.file('ways.xlsx', await buildXlsx({ ...texts, styles: YELLOW }))
    // Saves and looks into the file itself, not through the editor, because the exact text of the
    // untouched conditions is what counts. Hidden rows stand in the sheet even where the filter
    // belongs to a table.
    const saved = async (editor: SheetsEditor): Promise<{ filter: string | undefined; hidden: string[] }> => {
      await saveSheetsEditor(editor)
      const [sheet, filtered] = [await readXlsxPart(path, 'xl/worksheets/sheet1.xml'), await readXlsxPart(path, part)]
      return {
        filter: /<autoFilter.*<\/autoFilter>/s.exec(filtered)?.[0],
        hidden: Array.from(sheet.matchAll(/<row r="(\d)"[^>]* hidden="1"/g), ([, row]) => row!),
      }
    }
    // Without values the condition of the column is taken away. The filter is asked for each time,
    // since each change makes a new one.
    const change = (editor: SheetsEditor, colId: number, values?: string[]): Promise<void> =>
      filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, colId, values && { colId, values })
    const editor = await openSheetsEditor(desk, path)
    editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, endRow: 0, startColumn: 0, endColumn: 0 }] })
    // Moves the filter from A1:F6 to B1:G6 before anything else. Its conditions keep their
    // numbers, and the reference of the sorting inside it has to move too.
    insertSelected(editor, 'columns')
    // A3 is chosen although row 3 is hidden by its colour. It must stay hidden: the choice adds
    // rows 2 and 5 to what is hidden and shows none.
    await change(editor, 0, ['A3', 'A4', 'A6'])
    const chosen = '<filterColumn colId="0"><filters><filter val="A3"/><filter val="A4"/><filter val="A6"/></filters></filterColumn>'
    expect(await saved(editor)).toEqual({ filter: filterXml('B1:G6', chosen + inColumns(1, 2, 3, 4, 5)), hidden: ['2', '3', '5'] })
    await change(editor, 0)
    // Takes away the condition on the size of the numbers. Row 3 fails by its colour as well and
    // so stays hidden; row 2 is back, as the choice in column 0 was given up before.
    await change(editor, 2)
    expect(await saved(editor)).toEqual({ filter: filterXml('B1:G6', inColumns(1, 3, 4, 5)), hidden: ['3', '5'] })
    // Now the colour goes too, and nothing holds row 3 back any longer. Row 5 still has its date
    // in February, which the condition on column 3 leaves out.
    await change(editor, 1)
    expect(await saved(editor)).toEqual({ filter: filterXml('B1:G6', inColumns(3, 4, 5)), hidden: ['5'] })
    for (const colId of [3, 4, 5]) await change(editor, colId)
    // With the last conditions gone no row is hidden. The filter itself stays, with its range and
    // its sorting.
    expect(await saved(editor)).toEqual({ filter: filterXml('B1:G6', ''), hidden: [] })
    editor.close()
  }
})

// After the choice of another month it has to be told anew which rows to show. A colour can be
// read from the cell. What an icon shows is not known, so a row that the file had hidden stays so.
test('rows of another colour stay hidden when another column is filtered, and all where a filter goes by icons', async () => {
  const data = [
    ['June', 1],
    ['June', 0],
    ['July', 1],
    ['July', 0],
  ] as const
  // The file shows the yellow June row only, row 2. The other three are hidden, partly by the
  // month, partly by the second column.
  const rows = data.map(([month, style], at) => {
    const row = at + 2
    const hidden = at > 0 ? ' hidden="1"' : ''
    return `<row r="${row}"${hidden}><c r="A${row}" t="str"><v>${month}</v></c><c r="B${row}" s="${style}"><v>1</v></c></row>`
  })
  // July is in rows 4 and 5. By colour, row 4 is yellow and comes up while row 5 stays hidden. By
  // icons, row 4 cannot be judged, so no row is left to show.
  for (const [way, hidden] of [
    ['<colorFilter dxfId="0"/>', [2, 3, 5]],
    ['<iconFilter iconSet="3Arrows" iconId="1"/>', [2, 3, 4, 5]],
  ] as const) {
    const june = '<filterColumn colId="0"><filters><filter val="June"/></filters></filterColumn>'
    const filter = `<autoFilter ref="A1:B5">${june}<filterColumn colId="1">${way}</filterColumn></autoFilter>`
    const file = await buildXlsx({ sheets: { Data: `<sheetData><row r="1"/>${rows.join('')}</sheetData>${filter}` }, styles: YELLOW })
    const editor = await openSheetsEditor(desk, desk.file('colours.xlsx', file))
    await filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, 0, { colId: 0, values: ['July'] })
    const lines = sheetLines(editor.book, editor.sheet, { digitPx: 7 }).rows
    expect([2, 3, 4, 5].filter(row => lines.sizeOf(row - 1) === 0)).toEqual(hidden)
    editor.close()
  }
})

// Two tables share their rows, each with its own filter. A row may be shown only if neither of
// them hides it, so changing one filter must not bring back what the other has hidden.
test('the filter of a table leaves rows hidden that the filter of the table beside it hides', async () => {
  const rows = [1, 2, 3, 4].map(row => {
    const cells = ['A', 'C'].map(column => `<c r="${column}${row}" t="str"><v>${column}${row}</v></c>`)
    return `<row r="${row}"${row === 3 ? ' hidden="1"' : ''}>${cells.join('')}</row>`
  })
  // A table of one column over four rows. The criteria go into its filter as they are; without
  // them the filter is there but hides nothing.
  const table = (id: number, column: string, criteria = ''): string =>
    `<table xmlns="${SHEET_NS}" id="${id}" name="T${id}" displayName="T${id}" ref="${column}1:${column}4"><autoFilter ref="${column}1:${column}4">${criteria}</autoFilter><tableColumns count="1"><tableColumn id="1" name="${column}1"/></tableColumns></table>`
  const path = desk.file(
    'beside.xlsx',
    await buildXlsx({
      sheets: {
        Data: `<sheetData>${rows.join('')}</sheetData><tableParts count="2"><tablePart r:id="rId1"/><tablePart r:id="rId2"/></tableParts>`,
      },
      parts: {
        'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(
          ['rId1', 'table', '../tables/table1.xml'],
          ['rId2', 'table', '../tables/table2.xml'],
        ),
        'xl/tables/table1.xml': table(1, 'A'),
        'xl/tables/table2.xml': table(
          2,
          'C',
          '<filterColumn colId="0"><filters><filter val="C2"/><filter val="C4"/></filters></filterColumn>',
        ),
      },
    }),
  )
  const editor = await openSheetsEditor(desk, path)
  const shownRows = (): boolean[] => [1, 2, 3].map(row => sheetLines(editor.book, editor.sheet, { digitPx: 7 }).rows.sizeOf(row) > 0)
  // The first table now shows A3 and A4 and so hides row 2. Its choice includes row 3, but the
  // second table lists only C2 and C4, and keeps that row hidden.
  await filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, 0, { colId: 0, values: ['A3', 'A4'] })
  expect(shownRows()).toEqual([false, false, true])
  // Takes the first table's filter away, since the selection is in that table. Row 2 comes back
  // and row 3 does not.
  await toggleFilter(editor)
  expect(shownRows()).toEqual([true, false, true])
  await saveSheetsEditor(editor)
  // In the saved sheet row 3 alone is marked as hidden. The second table still has its two values,
  // so the mark has its reason in the file.
  expect(await readXlsxPart(path, 'xl/worksheets/sheet1.xml')).toMatch(/^[^]*<row r="2"><[^]*<row r="3" hidden="1"><[^]*<row r="4"><[^]*$/)
  expect(await readXlsxPart(path, 'xl/tables/table2.xml')).toContain('<filter val="C2"/><filter val="C4"/>')
  editor.close()
})

// The file keeps chosen amounts as texts, as they were shown when it was saved. Where the text
// matches what is shown now, the choice can be offered to the user; where not, it can only be kept
// as it is.
test('amounts that a saved filter shows stay chosen beside a new condition, where they are written as the user writes them', async () => {
  const rows = [1, 2, 3].map(row => `<row r="${row}"><c r="A${row}"><v>${row}</v></c><c r="B${row}"><v>${row}.5</v></c></row>`)
  // The cells show 2.5. A stored "2.5" becomes a choice of that value. A stored "2,5" matches no
  // cell, so the condition stays without values, marked only as coming from the file.
  for (const [chosen, left] of [
    ['2.5', { values: ['2.5'], blank: false }],
    ['2,5', {}],
  ] as const) {
    const filter = `<autoFilter ref="A1:B3"><filterColumn colId="1"><filters><filter val="${chosen}"/></filters></filterColumn></autoFilter>`
    const file = await buildXlsx({ sheets: { Data: `<sheetData>${rows.join('')}</sheetData>${filter}` } })
    const editor = await openSheetsEditor(desk, desk.file('amounts.xlsx', file))
    await filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, 0, { colId: 0, values: ['2', '3'] })
    expect(filtersOf(editor.book, editor.sheet)[0]!.conditions?.columns[1]).toEqual({ colId: 1, ...left, isStored: true })
    editor.close()
  }
})

// One filter, then a chain of actions on the selection over it: sort, copy, figures, sum, entry,
// clearing and deleting. Each starts from what the one before has left, so their order cannot be
// changed.
test('what is done to filtered rows leaves alone those that nobody sees', async () => {
  const editor = await openSheetsEditor(desk, desk.file('hidden.xlsx', await startBook()))
  const selectRows = (startRow: number, endRow: number): void =>
    editor.select({ active: { row: startRow, column: 2 }, ranges: [{ startRow, endRow, startColumn: 2, endColumn: 2 }] })
  // Reads column C with the hidden rows, as readers of the workbook get it. So the test sees
  // whether a value that is hidden was moved or changed.
  const amounts = async (): Promise<CellScalar[]> => {
    const found: CellScalar[] = []
    for await (const { cells } of readLast(editor.book, editor.sheet, { ...CELLS, startColumn: 2 })) found.push(cells[0]!.cell.value)
    return found
  }
  selectRows(1, 1)
  await toggleFilter(editor)
  // Only Genf stays: rows 2 and 4, with 20 and 7. The amounts 10 and 35 of Bern are hidden and
  // should stay in their places until the end.
  await filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, 1, { colId: 1, values: ['Genf'] })
  expect(await amounts()).toEqual(['Amount', 10, 20, 35, 7])
  await sortSelection(editor, false)
  // The two visible amounts change places among themselves, to 7 and 20. The hidden 10 and 35 stay
  // in rows 1 and 3, so the column as a whole is not in order.
  expect(await amounts()).toEqual(['Amount', 10, 7, 35, 20])
  selectRows(1, 4)
  const { copied, html } = (await copyCells(editor, false))!
  // The selection spans four rows, but two are copied, and they stand one below the other without
  // gaps.
  expect(copied.text).toBe('7\n20')
  expect(html).toMatch(/<td style="text-align:right"[^>]*>20<\/td>/)
  expect(await figuresOf(editor, () => true)).toMatchObject({ count: 2, sum: 27 })
  const open = vi.fn<CellEntry['open']>()
  await insertSum(editor, { open, commit: () => true, snapshot: { isOpen: false } } as unknown as CellEntry)
  // Function 9 of SUBTOTAL adds and leaves out rows that a filter hides. A plain SUM over the same
  // range would count the amounts of Bern too.
  expect(open).toHaveBeenCalledWith('=SUBTOTAL(9,C2:C5)')
  selectRows(1, 4)
  const entered = { text: '5', runs: undefined, rules: valueWriting('en'), isForAll: true }
  // `isForAll` puts one entry into the whole selection. It goes to the visible rows 2 and 4 and
  // not to those between.
  expect(enteredCells(editor.book, editor.snapshot, entered).map(({ row }) => row)).toEqual([2, 4])
  await clearContents(editor)
  expect(await amounts()).toEqual(['Amount', 10, null, 35, null])
  await deleteSelected(editor, 'rows')
  // The whole stretch was selected, and the two visible rows are gone. The hidden ones have closed
  // up below the header.
  expect(await amounts()).toEqual(['Amount', 10, 35])
})

test('cells come into mails and documents with their widths, borders and merged areas', async () => {
  const editor = await openSheetsEditor(desk, desk.file('mail.xlsx', await startBook()))
  const area = { startRow: 0, startColumn: 4, endRow: 1, endColumn: 5 }
  const edge = { style: 'thin', color: '#ff0000' } as const
  editor.edit(workbook =>
    editCells(workbook, editor.sheet.id, [{ row: 0, column: 4, content: { value: 'a<b' }, style: { borderBottom: edge, bold: true } }]),
  )
  editor.select({ active: { row: 0, column: 4 }, ranges: [{ ...area, endRow: 0 }] })
  await toggleMerge(editor)
  editor.select({ active: { row: 0, column: 4 }, ranges: [area] })
  // The widths are taken out before the comparison, and only the number of columns is checked. The
  // merged pair is one cell with `colspan`, its neighbour is not written, and the `<` of the text
  // is escaped.
  expect((await copyCells(editor, false))!.html.replaceAll(/<col .*?>/g, '<col>')).toBe(
    '<table style="border-collapse:collapse"><colgroup><col><col></colgroup>' +
      '<tr><td colspan="2" style="font-weight:700;border-bottom:1px solid #ff0000">a&lt;b</td></tr><tr><td></td><td></td></tr></table>',
  )
})

test('cells of a table come into mails and documents in the colours of its style', async () => {
  const editor = await openSheetsEditor(desk, desk.file('coloured.xlsx', await startBook()))
  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium2', bandedRows: true }, 'Column')
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ ...CELLS, endRow: 2 }] })
  const { html } = (await copyCells(editor, false, [tableLooks(editor.book, editor.sheet)]))!
  // Takes from each cell its text and the styles before its borders. Borders are left out, as the
  // test is about colours.
  const looks = Array.from(html.matchAll(/<td style="(.*?);?border.*?>(.*?)</g), ([, css, text]) => `${text}: ${css}`)
  // Three columns are copied, so every third entry is the first cell of a row: the header, a
  // banded row and one without a band. The colours come from the table's style, as these cells
  // have no fill of their own.
  expect(looks.filter((_, index) => index % 3 === 0)).toEqual([
    'Month: font-weight:700;color:#ffffff;background:#4472c4',
    'May: background:#DAE3F3',
    'May: ',
  ])
})

// Makes row 2 a repetition of row 1, apart from capital letters, and marks the last row in bold to
// see whether formats move with their rows.
test('of repeated rows the first stays, below the header, and the others close up', async () => {
  const editor = await openSheetsEditor(desk, desk.file('repeated.xlsx', await startBook()))
  const changes = [
    { row: 2, column: 1, content: { value: 'BERN' } },
    { row: 2, column: 2, content: { value: 10 } },
    { row: 4, column: 1, content: { value: 'Genf' }, style: { bold: true } },
  ]
  editor.edit(workbook => editCells(workbook, editor.sheet.id, changes))
  // One cell is selected, in the middle of the list. The area and its header have to be found from
  // there.
  editor.select({ active: { row: 1, column: 1 }, ranges: [{ startRow: 1, endRow: 1, startColumn: 1, endColumn: 1 }] })
  expect(await removeDuplicates(editor)).toEqual({ left: 3, removed: 1 })
  expect(await csvText(readLast(editor.book, editor.sheet))).toBe('Month,Office,Amount\nMay,Bern,10\nJune,Bern,35\nJune,Genf,7\n')
  // The bold Genf has moved up from row 4 to row 3, and no bold is left behind where it stood.
  expect([3, 4].map(row => editor.book.cell(editor.sheet, { row, column: 1 }).style.bold)).toEqual([true, false])
  expect(await removeDuplicates(editor)).toEqual({ left: 3, removed: 0 })
})

// Dates that are filled down usually go on by a day. With 0.75 this would give 1.75, which is
// shown as the same 18:00, so the check is on the value and not on the text.
test('hours stay the same when they are filled down, with no day hidden in them', async () => {
  const editor = await openSheetsEditor(desk, desk.file('hours.xlsx', await startBook()))
  const hours = { row: 6, column: 0, content: { value: 0.75 }, style: { numberFormat: 'h:mm' } }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [hours]))
  const area = { startRow: 6, endRow: 6, startColumn: 0, endColumn: 0 }
  await fillArea(editor, area, { ...area, endRow: 7 }, false)
  expect(editor.book.cell(editor.sheet, { row: 7, column: 0 }).value).toBe(0.75)
})

test('a sheet becomes a text as other programs of the same language read it', async () => {
  const editor = await openSheetsEditor(desk, desk.file('text.xlsx', await startBook()))
  // Changes B1 and C1 and adds D1. The text contains a semicolon, which needs quotes only where
  // fields are separated by semicolons.
  const cells = ['a;b', 1.5, true].map((value, at) => ({ row: 0, column: at + 1, content: { value } }))
  editor.edit(workbook => editCells(workbook, editor.sheet.id, cells))
  // The decimal comma makes the separator a semicolon, since 1,5 would otherwise fall into two
  // fields. The word for false comes first in `truthWords`.
  const portuguese = { separators: { decimal: ',', group: '.' }, truthWords: ['FALSO', 'VERDADEIRO'] as const }
  for (const [writing, line] of [
    [{}, 'Month,a;b,1.5,TRUE'],
    [portuguese, 'Month;"a;b";1,5;VERDADEIRO'],
  ] as const)
    expect((await csvText(readLast(editor.book, editor.sheet), writing)).split('\n')[0]).toBe(line)
})

test('totals below a list stay where they are when it is sorted or filtered', async () => {
  const editor = await openSheetsEditor(desk, desk.file('totals.xlsx', await startBook()))
  // The formula sums exactly the rows above it. By this the row can be told from the entries of
  // the list, though it follows them without a gap.
  const total = { row: 5, column: 2, content: { value: 72, formula: { text: 'SUM(C2:C5)', steps: 0 } } }
  const sheetId = editor.sheet.id
  editor.edit(workbook => editCells(workbook, sheetId, [{ row: 5, column: 0, content: { value: 'All' } }, total]))
  editor.select({ active: { row: 1, column: 2 }, ranges: [{ startRow: 1, startColumn: 2, endRow: 1, endColumn: 2 }] })
  await sortSelection(editor, true)
  const shown: CellScalar[] = []
  for await (const { cells } of readLast(editor.book, editor.sheet, { ...CELLS, startColumn: 2, endRow: 5 })) {
    shown.push(...cells.map(({ cell }) => cell.value))
  }
  // The four amounts are sorted from the largest down. 72 would come first if the total took part,
  // but it stays last.
  expect(shown).toEqual(['Amount', 35, 20, 10, 7, 72])
  // In the list, in its totals, and in the empty row below them.
  for (const row of [1, 5, 6]) {
    // The range found must be the same from each of these rows. The filter is taken away at the
    // end of a round, so the next one starts without any.
    editor.select({ active: { row, column: 2 }, ranges: [{ startRow: row, startColumn: 2, endRow: row, endColumn: 2 }] })
    await toggleFilter(editor)
    expect(editor.book.feature(editor.sheet, 'filter')?.range).toEqual(CELLS)
    await toggleFilter(editor)
  }
})

/**
 * The workbook that most tests begin with: a small list on Data, and a second sheet, Pictures,
 * with one shape and no cells.
 */
async function startBook(): Promise<Uint8Array> {
  const rows = [
    ['Month', 'Office', 'Amount'],
    ['May', 'Bern', 10],
    ['May', 'Genf', 20],
    ['June', 'Bern', 35],
    ['June', 'Genf', 7],
  ]
  // Numbers are written as values and texts within the cell itself, so the file needs no list of
  // shared texts.
  const cell = (value: string | number, address: string): string =>
    typeof value === 'number' ? `<c r="${address}"><v>${value}</v></c>` : `<c r="${address}" t="inlineStr"><is><t>${value}</t></is></c>`
  const data = rows.map(
    (cells, at) => `<row r="${at + 1}">${cells.map((value, column) => cell(value, 'ABC'[column]! + (at + 1))).join('')}</row>`,
  )
  const drawing = 'http://schemas.openxmlformats.org/drawingml/2006'
  // A shape that is anchored to one cell and turned by a quarter, 5400000 being in 60000ths of a
  // degree. Its anchor has a size but no end cell, which makes it the harder case when `makeAll`
  // gives it a new place and size.
  const picture =
    '<xdr:oneCellAnchor><xdr:from><xdr:col>1</xdr:col><xdr:colOff>0</xdr:colOff><xdr:row>1</xdr:row><xdr:rowOff>0</xdr:rowOff></xdr:from><xdr:ext cx="95250" cy="95250"/>' +
    '<xdr:sp><xdr:nvSpPr><xdr:cNvPr id="2" name="Box"/><xdr:cNvSpPr/></xdr:nvSpPr><xdr:spPr><a:xfrm rot="5400000"><a:ext cx="95250" cy="19050"/></a:xfrm><a:prstGeom prst="rect"/></xdr:spPr></xdr:sp><xdr:clientData/></xdr:oneCellAnchor>'
  return buildXlsx({
    sheets: { Data: data.join(''), Pictures: '<sheetData/><drawing r:id="rId1"/>' },
    parts: {
      'xl/worksheets/_rels/sheet2.xml.rels': relationshipsXml(['rId1', 'drawing', '../drawings/drawing1.xml']),
      'xl/drawings/drawing1.xml': `<xdr:wsDr xmlns:xdr="${drawing}/spreadsheetDrawing" xmlns:a="${drawing}/main">${picture}</xdr:wsDr>`,
    },
  })
}

/**
 * Uses one feature after another on the same workbook, so that a save has to write them together.
 * What it sets here is what `contentOf` reads; a feature added to one should be added to the
 * other.
 */
async function makeAll(editor: SheetsEditor): Promise<void> {
  const { book } = editor
  const [data, pictures] = editor.snapshot.workbook.sheets as [Sheet, Sheet]
  const set = <Name extends FeatureName>(sheet: Sheet, name: Name, value: FeatureValues[Name]): void =>
    editor.edit(workbook => withFeature(workbook, sheet.id, name, value))

  editor.edit(workbook => withTheme(workbook, { colors: { name: 'Warm', values: [...PALETTES.warm] } }, PALETTES.warm.slice(4, 10)))
  // The earlier theme is spread first, as the change replaces the whole record. Without that the
  // colours chosen just before would be lost with the new fonts.
  editor.edit(workbook =>
    withTheme(workbook, { ...workbook.theme, fonts: { name: 'x', major: 'Georgia', minor: 'Arial' } }, accentColors(book)),
  )
  editor.edit(workbook => ({ ...workbook, names: [{ name: 'amounts', formula: 'Data!$C$2:$C$5' }], lockStructure: true }))

  editor.select({ active: { row: 0, column: 0 }, ranges: [CELLS] })
  const chart = (await chartOfCells(editor, 'column', 'Series'))!
  const charts: Drawing = { id: 'new', sheetId: data.id, kind: 'chart', anchor: ANCHOR, chart, added: { chartColors: accentColors(book) } }
  // The text has two lines. They come back from the file as paragraphs, which `looksOf` joins
  // again to compare them.
  const shape = shapeLook({ shapeType: 'ellipse', fillColor: '#ff0000', text: 'two\nlines' })
  set(data, 'drawings', [charts, { ...shape, id: 'shape', sheetId: data.id, anchor: { ...ANCHOR, fromColumn: 5, toColumn: 8 } }])
  // It is turned, was anchored to one cell, and has a new size.
  set(
    pictures,
    'drawings',
    book.feature(pictures, 'drawings').map(drawing => ({ ...drawing, anchor: ANCHOR, frameWidth: 190_500, frameHeight: 38_100 })),
  )

  // The cells are read before the table is made of them, and the source is told by its area alone.
  // A pivot table over a named table has a test of its own.
  const table = await readSource(editor, data.id, CELLS, 'Column')
  const source = { sheetId: data.id, reference: 'Data!$A$1:$C$5', fileArea: CELLS }
  addPivot(editor, { design: firstDesign(table)!, source, table, sheetName: 'Pivot', name: 'Sums' }, WORDS)
  // Adding the pivot table has shown its new sheet. The table and the sparkline below go to the
  // sheet that is shown, so the first one must be back.
  editor.showSheet(data.id)

  await addTable(editor, { area: CELLS, name: 'Fees', style: 'TableStyleMedium4', bandedRows: true }, 'Column')
  addSparklines(editor, { type: 'column', color: '#ff0000', cells: [{ cell: 'E2', sourceRef: 'Data!$C$2:$C$5' }] })
  editor.edit(workbook => editCells(workbook, data.id, [{ row: 6, column: 0, content: { value: 'site' }, link: 'https://example.org/' }]))
  set(data, 'notes', [{ row: 1, column: 1, author: 'Eva', text: 'Check\nthis' }])
  // Each kind gets a priority of its own, from 1 on. The ranges are the same for all, so only kind
  // and priority tell which rule is which.
  set(
    data,
    'conditionalFormats',
    RULES.map((kind, priority) => ruleOfKind(kind, { ranges: [AMOUNTS], priority: priority + 1 })),
  )
  const rule = {
    ranges: [AMOUNTS],
    formulas: ['C1', '100'],
    operator: 'greaterThan',
    errorStyle: 'warning',
    error: 'No',
    promptTitle: 'Fee',
  }
  // The formula C1 is a reference to a cell that moves when rows come in above. The validation is
  // compared whole, so its formulas, flags and words must all come back.
  set(data, 'validation', [
    { ...rule, ruleType: 'decimal', allowBlank: true, suppressDropdown: false, showInputMessage: true, showErrorMessage: true },
  ])
  // One page wide and, with 0 for the height, as many pages long as needed. The header has an
  // ampersand within a text and one that begins a code, and both must come back as they are.
  set(data, 'page', {
    orientation: 'landscape',
    margins: 'narrow',
    fitToPage: true,
    fitToWidth: 1,
    fitToHeight: 0,
    printArea: 'A1:C5',
    printTitles: '1:1',
    rowBreaks: [3],
    header: { left: 'A & B', center: '&P' },
  })
  set(data, 'editableRanges', [{ name: 'Open', sqref: 'A1:B2' }])
  set(data, 'isProtected', true)
}

/** What the user sees of it, without what tells new things from those of the file. */
function contentOf({ book }: SheetsEditor) {
  // Reads the same thing of each sheet in the order of the tabs, so a drawing or pivot table that
  // landed on another sheet is a difference too.
  const each = <Value>(read: (sheet: Sheet) => Value): Value[] => book.workbook.sheets.map(read)
  const [data] = book.workbook.sheets as [Sheet]
  // Names that begin with `_xlnm` are those that the file format keeps for itself, such as for
  // print areas; the page's settings are compared instead. `was` is taken out of notes, and of
  // tables, rules and ranges only chosen fields are compared, so that new ones and those read from
  // the file can be equal.
  return {
    theme: [colored(themeColors(book)), themeFonts(book).major, themeFonts(book).minor],
    names: definedNames(book).filter(({ name }) => !name.startsWith('_xlnm')),
    drawings: each(sheet => book.feature(sheet, 'drawings').map(looksOf)),
    pivotTables: each(sheet => book.feature(sheet, 'pivotTables').map(({ record }) => record.outputRef)),
    tables: book
      .feature(data, 'tables')
      .map(({ name, range, columns, styleName, showRowStripes }) => ({ name, range, columns, styleName, showRowStripes })),
    sparklines: book.feature(data, 'sparklines').map(({ type, color, cells }) => ({ type, color: colored([color]), cells })),
    link: linkAt(book, data, { row: 8, column: 0 }),
    notes: book.feature(data, 'notes').map(({ was: _was, ...note }) => note),
    rules: book
      .feature(data, 'conditionalFormats')
      .map(rule => [kindOfRule(rule), rule.ranges, rule.priority, rule.cfvos, colored(rule.colors), colored([rule.look?.fillColor])]),
    validation: book.feature(data, 'validation'),
    page: pageNow(book, data),
    editableRanges: book.feature(data, 'editableRanges').map(({ name, sqref }) => ({ name, sqref })),
    isProtected: book.feature(data, 'isProtected'),
  }
}

/** In files they have capital letters. */
function colored(colors: readonly (string | undefined)[]): string {
  // A missing colour becomes an empty text between the commas. So a list that has lost one differs
  // from a complete list, and the places of the others stay recognisable.
  return colors.join().toLowerCase()
}

/**
 * Leaves out the id, which may be another after the file was opened, and keeps what is seen: kind,
 * place, size, fill, words and the data of a chart.
 */
function looksOf({ kind, anchor, frameWidth, frameHeight, chart, shapeType, fillColor, text, paragraphs }: Drawing) {
  // A shape has its words as paragraphs of runs or as one plain text. Both are brought to lines
  // joined by breaks, so it does not matter in which form they come.
  const words = paragraphs?.map(({ runs }) => runs.map(run => run.text).join('')).join('\n') ?? text
  // Takes the values together with the references they come from. A chart that kept its numbers
  // but lost the tie to its cells would be found out here.
  const series = chart?.series.map(({ name, values, valuesRef, categories, categoriesRef }) => ({
    name,
    values,
    valuesRef,
    categories,
    categoriesRef,
  }))
  return {
    kind,
    anchor,
    frame: [frameWidth, frameHeight],
    shapeType,
    fill: colored([fillColor]),
    words,
    title: chart?.title,
    type: chart?.type,
    series,
  }
}
