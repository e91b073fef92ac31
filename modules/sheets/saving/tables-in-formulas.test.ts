// Columns of tables in formulas: as people write them, in the file, and after a header has got another text.

import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart, relationshipsXml } from '../../../test/fakes/xlsx'
import { parseA1Area } from '../../../main/xlsx/package'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { valueWriting } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import { readRows } from '../book/read-cells'
import { copyCells, pasteCopied } from '../editing/clipboard'
import { fillBesideNeighbour } from '../editing/fill'
import { deleteSelected, insertSelected } from '../editing/rows-columns'
import { copySheet, deleteSheet, insertSheet } from '../editing/sheets'
import type { SheetsEditor } from '../editor/sheets-editor'
import { CellEntry } from '../entry/cell-entry'
import { faultOf } from '../formula/tokens'
import { formulaAsWritten, readFormula, sheetFault, writingInFile } from '../formula/written-formula'
import { growTableOver } from '../features/tables/grow-table'
import { editCells } from '../model/edits/cells'
import { withFeature } from '../model/edits/features'
import { insertLines, lineLook, removeLines, setLineLook } from '../model/edits/lines'
import { cellSelection } from '../model/selection'
import type { Place } from '../model/steps'

/**
 * One desk serves all tests here and is disposed of after the last one. The tests share no
 * workbook: each builds its own through openTable.
 */
let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/** "Fees" in A1:C3, with hours 2 and 3 at rates of 100 and 200. `cells`: in the rows from the second on, behind the table's first two columns. */
const openFees = (name: string, ...cells: readonly string[]): ReturnType<typeof openTable> => openTable(name, cells, 'ref="A1:C3"')

/**
 * Builds a workbook with one sheet, Data, and the table "Fees", and opens it. `range` goes into
 * the table's element as raw attributes, so a caller can also declare a totals row there.
 * `refusals` fills up later, while the test runs: the editor calls back with a code when a change
 * is turned down.
 */
async function openTable(
  name: string,
  cells: readonly string[],
  range: string,
): Promise<{ editor: SheetsEditor; path: string; refusals: string[] }> {
  const texts = ['Hours', 'My rate', 'Total'].map((text, at) => `<c r="${'ABC'[at]}1" t="inlineStr"><is><t>${text}</t></is></c>`)
  // The fourth row is empty so that a third entry of `cells` has a row to stand in, below a table
  // that ends in row 3. A fourth entry would be dropped, as no row asks for it.
  const rows = [texts.join(''), '<c r="A2"><v>2</v></c><c r="B2"><v>100</v></c>', '<c r="A3"><v>3</v></c><c r="B3"><v>200</v></c>', '']
  const columns = ['Hours', 'My rate', 'Total'].map((text, at) => `<tableColumn id="${at + 1}" name="${text}"/>`).join('')
  // `cells` is read one behind the rows: its first entry lands in row 2. The header row asks for
  // index -1, gets undefined and so adds nothing.
  const path = desk.file(
    name,
    await buildXlsx({
      sheets: {
        Data: `<sheetData>${rows.map((row, at) => `<row r="${at + 1}">${row}${cells[at - 1] ?? ''}</row>`).join('')}</sheetData><tableParts><tablePart r:id="rId1"/></tableParts>`,
      },
      parts: {
        'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['rId1', 'table', '../tables/table1.xml']),
        'xl/tables/table1.xml': `<table id="1" name="Fees" displayName="Fees" ${range}><tableColumns>${columns}</tableColumns></table>`,
      },
    }),
  )
  const refusals: string[] = []
  return { editor: await openSheetsEditor(desk, path, code => refusals.push(code)), path, refusals }
}

/**
 * Rows and columns count from 0: "C2" is row 1, column 2. Of an area such as "A3:C3" this is the
 * first cell. What cannot be parsed throws here.
 */
function placeOf(address: string): Place {
  const { startRow: row, startColumn: column } = parseA1Area(address)!
  return { row, column }
}

/**
 * All entries go in as one edit, so they take effect together and one undo takes them back. What
 * begins with "=" becomes a formula without a result, which notes how many steps the workbook has
 * had by then. Everything else stays text, "7" too: a test that needs a number has to call
 * editCells itself.
 */
function enter(editor: SheetsEditor, entries: Record<string, string>): void {
  editor.edit(workbook =>
    editCells(
      workbook,
      editor.sheet.id,
      Object.entries(entries).map(([address, text]) => ({
        ...placeOf(address),
        content: text.startsWith('=') ? { value: null, formula: { text: text.slice(1), steps: workbook.steps.length } } : { value: text },
      })),
    ),
  )
}

/**
 * Returns from within the loop, so reading ends at the first row. A row that does not come, or
 * comes without the cell, gives undefined.
 */
async function cellAt(editor: SheetsEditor, address: string): Promise<Cell | undefined> {
  for await (const { cells } of readRows(editor, editor.sheet, parseA1Area(address)!)) return cells[0]?.cell
  return undefined
}

/** As the formula bar shows it, with its result. */
async function shown(editor: SheetsEditor, address: string): Promise<unknown[]> {
  // The place is handed on because the writing depends on it: within the table its name can be
  // left out. A cell that holds just a value gives undefined as its formula. One that is not there
  // throws, so tests for empty cells ask cellAt.
  const { book, sheet } = editor
  const { formula, value } = (await cellAt(editor, address))!
  return [formula && formulaAsWritten(book.formula(sheet, formula), book, sheet, placeOf(address)), value]
}

test('what is written within a table or outside is in the file as other programs read it', async () => {
  const { editor } = await openFees('written.xlsx')
  const { book, sheet } = editor
  for (const [address, written, inFile, shownAs = written] of [
    ['C2', '[@Hours]*[@[My rate]]', 'Fees[[#This Row],[Hours]]*Fees[[#This Row],[My rate]]'],
    ['C2', '[@[Hours]]', 'Fees[[#This Row],[Hours]]', '[@Hours]'],
    ['C2', 'SUM([Hours])/SUM(Fees[@])', 'SUM(Fees[Hours])/SUM(Fees[#This Row])', 'SUM([Hours])/SUM([@])'],
    ['C2', 'SUM([@[Hours]:[My rate]])&"[@Hours]"', 'SUM(Fees[[#This Row],[Hours]:[My rate]])&"[@Hours]"'],
    [
      'E2',
      'fees[@Hours]+SUM(Fees[[#Data];[Hours]])',
      'fees[[#This Row],[Hours]]+SUM(Fees[[#Data],[Hours]])',
      'fees[@Hours]+SUM(Fees[[#Data],[Hours]])',
    ],
    ['E2', 'VLOOKUP("fees",Fees,2,FALSE)&"a[]"', 'VLOOKUP("fees",Fees[],2,FALSE)&"a[]"'],
    ['E2', "[1]Data!A1+'[2]My data'!B2+[@Hours]", "[1]Data!A1+'[2]My data'!B2+[@Hours]"],
    [
      'E2',
      'SUM(data!A1:B2)+\'DATA\'!C1+LEN("data!A1")',
      'SUM(Data!A1:B2)+Data!C1+LEN("data!A1")',
      'SUM(Data!A1:B2)+Data!C1+LEN("data!A1")',
    ],
    ['E2', 'SUM(A1#)', 'SUM(A1#)'],
  ]) {
    const stored = writingInFile(book)(written!, sheet, placeOf(address!))
    expect(stored).toBe(inFile)
    expect(formulaAsWritten(stored, book, sheet, placeOf(address!))).toBe(shownAs)
    expect(faultOf(`=${written}`), written).toBeUndefined()
  }
})

// `at` counts from the "=", which is 0: in "=1+Dta!A1" the unknown sheet begins at 3. A missing
// sheet of this workbook leaves its address behind the error, while a reference into a workbook
// given by file name is replaced as a whole.
test('cells of a sheet that is not there are refused, and an error where nobody can be asked', async () => {
  const { editor } = await openFees('sheets.xlsx')
  const { book, sheet } = editor
  for (const [written, at, inFile] of [
    ['1+Dta!A1', 3, '1+#REF!A1'],
    ["SUM('Data:Old'!A1)", 5, 'SUM(#REF!A1)'],
    ['[costs.xlsx]Data!A1*2', 1, '#REF!*2'],
    ["'/home/ana/[costs.xlsx]Data'!A1", 1, '#REF!'],
  ] as const) {
    // The same text goes both ways: sheetFault says where the trouble is, so that somebody can be
    // asked, and writingInFile has to put the error in its place.
    expect(sheetFault(`=${written}`, book.workbook)).toEqual({ fault: 'sheet-unknown', at })
    expect(writingInFile(book)(written, sheet, placeOf('E2'))).toBe(inFile)
  }
  // Numbered workbooks, another case of a sheet's name and an error that already stands there are
  // no unknown sheets.
  expect(sheetFault("='[2]My data'!B2+data!A1+#REF!B2", book.workbook)).toBeUndefined()
})

test('columns that no table has are refused, and what only looks like them is not', async () => {
  const { editor } = await openFees('columns.xlsx')
  const { book, sheet } = editor
  for (const [written, address, at] of [
    ['SUM(Fees[Hour])', 'E2', 5],
    ['ROWS(Fee[Hours])', 'E2', 6],
    ['1+[@Hours]', 'E2', 3],
    ['Fees[[#Header],[Hours]]', 'E2', 1],
    ['[@Hours]*[@[my RATE]]+SUM(fees[[#Totals];[Hours]:[Total]])+ROWS(Fees[])+ROWS(Fees)', 'C2', undefined],
    ['"Fees[x]"&\'[2]My data\'!B2', 'E2', undefined],
  ] as const) {
    const fault = at === undefined ? undefined : { fault: 'column-unknown', at }
    // The formula comes back unchanged even when it has a fault. Without one, spreading undefined
    // adds no key to what is expected.
    expect(readFormula(`=${written}`, book, sheet, placeOf(address)), written).toEqual({ formula: `=${written}`, ...(fault && { fault }) })
  }
})

// E4 comes from the file, the others are entered before or after the names change places, so both
// ways a formula can be held are covered. C2 reads 2 * 100 from beginning to end, whatever its
// columns are called.
test('a header that is written over renames its column in all formulas at once, and saves them so', async () => {
  const { editor, path } = await openFees('renamed.xlsx', '', '', '<c r="E4"><f>SUM(Fees[Hours])</f><v>5</v></c>')
  enter(editor, { C2: '=[@Hours]*[@[My rate]]', E2: '=SUM(Fees[My rate])' })
  // Each takes the name that another has had.
  enter(editor, { A1: 'Total', C1: 'Hours' })
  enter(editor, { C3: '=[@Total]*2', E3: '=SUM(Fees[Total])+ROWS(Fees[Hours])' })
  enter(editor, { B1: 'Rate' })
  const all = async (one: SheetsEditor): Promise<unknown[]> => Promise.all(['C2', 'C3', 'E2', 'E3', 'E4'].map(cell => shown(one, cell)))
  const expected = [
    ['[@Total]*[@Rate]', 200],
    ['[@Total]*2', 6],
    ['SUM(Fees[Rate])', 300],
    ['SUM(Fees[Total])+ROWS(Fees[Hours])', 7],
    ['SUM(Fees[Total])', 5],
  ]
  // E4 has gone from Hours to Total because column A was renamed, and still adds up 2 + 3.
  // Renaming one name after the other would have merged both columns into one.
  expect(await all(editor)).toEqual(expected)
  await saveSheetsEditor(editor)
  expect(await all(await openSheetsEditor(desk, path))).toEqual(expected)
  // Undoing everything must also bring back the old name in a formula that nobody has entered
  // here, and this still works after a save.
  while (editor.snapshot.canUndo) editor.undo()
  expect(await shown(editor, 'E4')).toEqual(['SUM(Fees[Hours])', 5])
})

// "total" clashes with the "Total" in C1, as case does not count, and gets a number. An empty
// header gets a name too, and its number is not its position: B is the second column and becomes
// "Column1".
test('a header is a text of its own at once', async () => {
  const { editor, path } = await openFees('headers.xlsx')
  enter(editor, { A1: 'total', B1: '' })
  // Goes round `enter`, which would make a text of it: the point is that a number in a header
  // turns into text.
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 0, column: 2, content: { value: 2026 } }]))
  const headers = (one: SheetsEditor): Promise<unknown[]> =>
    Promise.all(['A1', 'B1', 'C1'].map(async cell => (await cellAt(one, cell))?.value))
  expect(await headers(editor)).toEqual(['total2', 'Column1', '2026'])
  await saveSheetsEditor(editor)
  expect(await headers(await openSheetsEditor(desk, path))).toEqual(['total2', 'Column1', '2026'])
})

// The column has the same formula in both of its rows, so a new row can take it over.
test('a row that comes before the totals of a table has its formulas', async () => {
  const { editor } = await openFees('totals.xlsx')
  enter(editor, { C2: '=[@Hours]*2', C3: '=[@Hours]*2' })
  const [table] = editor.book.feature(editor.sheet, 'tables')
  // Takes in row 4 as the totals row: the table is then A1:C4, with its data still in rows 2 and
  // 3.
  const withTotals = { ...table!, range: { ...table!.range, endRow: 3 }, totalsRowCount: 1 }
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'tables', [withTotals]))
  editor.select({ active: placeOf('A4'), ranges: [parseA1Area('A4')!] })
  insertSelected(editor)
  // The new row pushes the totals down to row 5. Column C gives it its formula, while B4 stays
  // empty because plain values are not repeated.
  expect([(await shown(editor, 'C4'))[0], await cellAt(editor, 'B4')]).toEqual(['[@Hours]*2', undefined])
  // The last row, counted from 0, moves from 3 to 4: the table has grown to A1:C5 and the new row
  // is within it.
  expect(editor.book.feature(editor.sheet, 'tables')[0]!.range.endRow).toBe(4)
})

// Each case has a name, what is copied, whether it is cut, where it goes, on which sheet, the cell
// to look at and what it must show. The copied row gives 3 * 200 = 600, the table's first row 2 *
// 100 = 200, so reading the wrong row shows in the result. Copied with its cells the formula turns
// to plain addresses. Without them a copy on another sheet keeps just its value, while a cut one
// goes on reading the old sheet.
test('a row that is taken out of its table goes on reading its own cells', async () => {
  for (const [name, copied, isCut, onto, sheet, pasted, expected] of [
    // As after a filter: the second row comes to lie where the table has its first.
    ['copied to another sheet', 'A3:C3', false, 'A2', 'New', 'C2', ['A2*B2', 600]],
    ['copied further down', 'A3:C3', false, 'A9', 'Data', 'C9', ['A9*B9', 600]],
    ['copied beside the table', 'A3:C3', false, 'F2', 'Data', 'H2', ['F2*G2', 600]],
    ['copied without what it reads', 'C3', false, 'A2', 'New', 'A2', [undefined, 600]],
    ['copied below the last row', 'A3:C3', false, 'A4', 'Data', 'C4', ['[@Hours]*[@[My rate]]', 600]],
    ['the formula alone, beside its row', 'C3', false, 'E3', 'Data', 'E3', ['Fees[@Hours]*Fees[@[My rate]]', 600]],
    ['cut', 'A3:C3', true, 'A2', 'New', 'C2', ['A2*B2', 600]],
    ['cut without what it reads', 'C3', true, 'A2', 'New', 'A2', ['Data!A3*Data!B3', 600]],
  ] as const) {
    const { editor } = await openFees(`${name}.xlsx`)
    enter(editor, { C2: '=[@Hours]*[@[My rate]]', C3: '=[@Hours]*[@[My rate]]' })
    const select = (address: string): void => editor.select({ active: placeOf(address), ranges: [parseA1Area(address)!] })
    select(copied)
    // Must come before the new sheet is inserted, since from then on the editor shows that one and
    // selections belong to it.
    const { copied: cells } = (await copyCells(editor, isCut))!
    if (sheet === 'New') insertSheet(editor, () => sheet)
    select(onto)
    await pasteCopied(editor, cells)
    await growTableOver(editor, editor.snapshot.selection.ranges[0]!)
    expect(await shown(editor, pasted), name).toEqual(expected)
    editor.close()
  }
})

// The table moves from A1 to B5, so its header lies in row 5 and its data in rows 6 and 7. On an
// empty sheet it stays a table and formulas keep its name. In the second case a filter over A1:B5
// already holds the cell B5, so the table dissolves and the same formulas name plain areas of the
// new sheet.
test('sums of a table that is cut go on adding it up on its new sheet, also where it has no room to stay a table', async () => {
  for (const [filtered, moved, sums] of [
    [undefined, '[@Hours]/SUM([Hours])', ['SUM(Fees[My rate])+ROWS(Fees)', 'COUNTA(Fees[#Headers])']],
    ['A1:B5', 'B6/SUM(B6:B7)', ['SUM(New!C6:C7)+ROWS(New!B6:D7)', 'COUNTA(New!B5:D5)']],
  ] as const) {
    const { editor } = await openFees('moved-table.xlsx')
    // Kept because insertSheet leads the editor to the new sheet, and the sums to look at are on
    // the old one.
    const home = editor.sheet.id
    enter(editor, { C2: '=[@Hours]/SUM([Hours])', E2: '=SUM(Fees[My rate])+ROWS(Fees)', E3: '=COUNTA(Fees[#Headers])' })
    editor.select({ active: placeOf('A1'), ranges: [parseA1Area('A1:C3')!] })
    const { copied } = (await copyCells(editor, true))!
    insertSheet(editor, () => 'New')
    if (filtered) editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'filter', { range: parseA1Area(filtered)! }))
    editor.select(cellSelection(placeOf('B5')))
    await pasteCopied(editor, copied)
    // 2 of 5 hours is 0.4, in either writing.
    expect(await shown(editor, 'D6')).toEqual([moved, 0.4])
    editor.showSheet(home)
    // The rates add up to 300 and there are two rows, which makes 302. The headers are three.
    // Equal results in both cases show that just the writing has changed.
    expect([await shown(editor, 'E2'), await shown(editor, 'E3')]).toEqual([
      [sums[0], 302],
      [sums[1], 3],
    ])
    editor.close()
  }
})

// The file holds short forms that belong in the formula bar, and a prefix before a function that
// is stored without one.
test('formulas that were saved as they are written are mended by the next save', async () => {
  const { editor, path } = await openFees(
    'older.xlsx',
    '<c r="C2"><f>[@Hours]*SUM([My rate])</f></c>',
    '',
    '<c r="E4"><f>_xlfn.WORKDAY.INTL(A2,1)</f></c>',
  )
  // An entry away from the table and from both formulas: they are to be mended although nobody has
  // touched them.
  enter(editor, { G1: 'x' })
  await saveSheetsEditor(editor)
  // Takes all formulas of the sheet in the order of its cells, so the comparison also fails when
  // one is lost or added.
  const formulas = (await readXlsxPart(path, 'xl/worksheets/sheet1.xml')).match(/<f>.*?<\/f>/g)
  expect(formulas).toEqual(['<f>Fees[[#This Row],[Hours]]*SUM(Fees[My rate])</f>', '<f>WORKDAY.INTL(A2,1)</f>'])
})

// C lies in the table and D just beside it. Both are filled down to row 3, where the table ends,
// and D4 has to stay empty.
test('a row that is inserted in a table has the formulas of its columns, and the handle fills a column to the end of the table', async () => {
  const { editor } = await openFees('rows.xlsx')
  enter(editor, { C2: '=[@Hours]*2', D2: '=A2+1' })
  const select = (address: string): void => editor.select({ active: placeOf(address), ranges: [parseA1Area(address)!] })
  select('C2')
  await fillBesideNeighbour(editor)
  select('D2')
  await fillBesideNeighbour(editor)
  expect([await shown(editor, 'C3'), await shown(editor, 'D3'), await cellAt(editor, 'D4')]).toEqual([
    ['[@Hours]*2', 6],
    ['A3+1', 4],
    undefined,
  ])
  // First a row between the two data rows, then one directly below the header, where the row above
  // has no formula to give. The new rows have no hours yet, so the result is 0.
  for (const [row, address] of [
    [2, 'C3'],
    [1, 'C2'],
  ] as const) {
    editor.select({ active: { row, column: 0 }, ranges: [{ startRow: row, endRow: row, startColumn: 0, endColumn: LAST_COLUMN }] })
    insertSelected(editor)
    expect(await shown(editor, address), address).toEqual(['[@Hours]*2', 0])
  }
})

// Deleting the header row takes effect at once and is refused later. What came in between was
// addressed a row too high, so once the header is back it has to move down by one: B2 to B3, the
// selection from F7 to F8, the height of row index 1 to 2. The formula's own references move as
// well.
test('what was entered before a change turned out to be one that no save takes stays, in its cells', async () => {
  const { editor, refusals } = await openFees('header-deleted.xlsx')
  // Kept to compare with after the undoing: the very state before the deletion has to come back.
  const { workbook, selection } = editor.snapshot
  editor.edit(now => removeLines(now, editor.sheet.id, 'rows', 0, 1))
  // Above these stood the header: they are now a row higher than they will be.
  enter(editor, { A1: '7' })
  editor.edit(now => editCells(now, editor.sheet.id, [{ ...placeOf('B2'), content: { value: 300 }, style: { bold: true } }]))
  enter(editor, { E2: '=SUM(B1:B2)*2' })
  editor.select(cellSelection(placeOf('F7')))
  // An entry that is still open at F7. Its home has to move along with the selection, or the typed
  // text would end up in the wrong row.
  const entry = new CellEntry(editor, () => valueWriting('en'))
  editor.edit(now => setLineLook(now, editor.sheet.id, 'rows', 1, 1, { size: 40 }))
  editor.edit(now => setLineLook(now, editor.sheet.id, 'columns', 4, 4, { isHidden: true }))
  // The refusal arrives while this is awaited. Before it the deletion still counts, so nothing
  // below may be checked earlier.
  await editor.calculation.accepted()
  expect(refusals).toEqual(['table-header'])
  // He is still typing into this one.
  expect([entry.home.selection, editor.snapshot.selection]).toEqual([cellSelection(placeOf('F8')), cellSelection(placeOf('F8'))])
  // A1 is the header again and the entered "7" stands below it. E3 gives (100 + 300) * 2 = 800:
  // the 100 is from the file, the 300 was entered.
  const all = await Promise.all(['A1', 'A2', 'B3', 'E3'].map(cell => shown(editor, cell)))
  expect(all).toEqual([
    [undefined, 'Hours'],
    [undefined, '7'],
    [undefined, 300],
    ['SUM(B2:B3)*2', 800],
  ])
  expect([0, 1, 2, 3].map(row => lineLook(editor.sheet, 'rows', row)?.size)).toEqual([undefined, undefined, 40, undefined])
  // Rows came back, not columns, so the hidden column keeps its index.
  expect(lineLook(editor.sheet, 'columns', 4)).toEqual({ isHidden: true })
  // Five changes were kept: three of cells and two of lines. The refused deletion must not count
  // as a step of its own, so after five nothing is left to undo.
  for (let steps = 0; steps < 5; steps++) editor.undo()
  expect([editor.snapshot.workbook, editor.snapshot.selection, editor.snapshot.canUndo]).toEqual([workbook, selection, false])
})

// Here some changes come before the refused one and some after it. The inserted row, its "7" and
// its note had their right places before the deletion and return to them. The text for B2 came
// after it and so belongs in B3.
test('rows and notes that were made just before a change that no save takes stay', async () => {
  const { editor, refusals } = await openFees('quick.xlsx')
  const sheetId = editor.sheet.id
  editor.edit(now => insertLines(now, sheetId, 'rows', 1, 1))
  enter(editor, { A2: '7' })
  editor.edit(now => withFeature(now, sheetId, 'notes', [{ row: 1, column: 0, author: '', text: 'Ask him' }]))
  editor.edit(now => removeLines(now, sheetId, 'rows', 0, 1))
  enter(editor, { B2: '300' })
  await editor.calculation.accepted()
  expect(refusals).toEqual(['table-header'])
  expect(await Promise.all(['A1', 'A2', 'B3'].map(cell => shown(editor, cell)))).toEqual([
    [undefined, 'Hours'],
    [undefined, '7'],
    [undefined, '300'],
  ])
  // The deletion had moved the note up a row as well: index 1 shows that it has come back with its
  // cell.
  expect(editor.book.feature(editor.sheet, 'notes')).toMatchObject([{ row: 1, text: 'Ask him' }])
})

// C2 is from the file, C3 is entered. Renaming gives column B the name that column A has had, so
// the text in the file, taken literally, would read the wrong column in a copy.
test('formulas of a copied sheet read its own tables, also where headers have been renamed since the file was read', async () => {
  const inFile = '<c r="C2"><f>Fees[[#This Row],[Hours]]*Fees[[#This Row],[My rate]]</f></c>'
  const { editor, path } = await openFees('copied.xlsx', inFile)
  enter(editor, { C3: '=[@Hours]*[@[My rate]]', E1: '=SUM(Fees[Total])' })
  enter(editor, { B1: 'Hours', A1: 'Time' })
  // Shows one sheet after the other, as `shown` reads from the current one, and so leaves the
  // editor on the last.
  const told = async (from: SheetsEditor): Promise<unknown[]> => {
    const cells: unknown[] = []
    for (const { id, name } of from.snapshot.workbook.sheets) {
      from.showSheet(id)
      cells.push([name, ...(await Promise.all(['C2', 'C3', 'E1'].map(address => shown(from, address))))])
    }
    return cells
  }
  // The editor goes on in the copy: the edits that follow are meant for May, and Data must keep
  // its old header and values.
  copySheet(editor, editor.sheet, () => 'May')
  enter(editor, { C3: '=[@Time]*[@Hours]*2' })
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ ...placeOf('A2'), content: { value: 10 } }]))
  enter(editor, { A1: 'Spent' })
  // June is copied from May, not from Data, so it takes over "Spent" and the doubled C3.
  copySheet(editor, editor.sheet, () => 'June')
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ ...placeOf('A2'), content: { value: 20 } }]))
  // Each copy's table gets a name of its own, and its sum follows it. In May C2 is 10 * 100 and C3
  // is 3 * 200 * 2, together 2200. In June C2 is 20 * 100, which makes 3200.
  const expected = [
    ['Data', ['[@Time]*[@Hours]', 200], ['[@Time]*[@Hours]', 600], ['SUM(Fees[Total])', 800]],
    ['May', ['[@Spent]*[@Hours]', 1000], ['[@Spent]*[@Hours]*2', 1200], ['SUM(Fees_2[Total])', 2200]],
    ['June', ['[@Spent]*[@Hours]', 2000], ['[@Spent]*[@Hours]*2', 1200], ['SUM(Fees_3[Total])', 3200]],
  ]
  expect(await told(editor)).toEqual(expected)
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  expect(await told(saved)).toEqual(expected)
  const [data, may] = saved.snapshot.workbook.sheets
  saved.showSheet(data!.id)
  enter(saved, { E2: '=SUM(Fees_2[Total])/SUM(Fees[Total])' })
  // With its sheet the table Fees_2 is gone, so that part of the formula becomes an error while
  // the part on Fees stays readable.
  await deleteSheet(saved, may!)
  expect(await shown(saved, 'E2')).toEqual(['SUM(#REF!)/SUM(Fees[Total])', '#REF!'])
  // Nothing is compared afterwards: the save just has to succeed with a sheet and its table gone.
  await saveSheetsEditor(saved)
})

// The addresses move with the columns. A new column B sends the product from C2 to D2 and the sum
// from E5 to F5. Deleting column C later brings them back to C2 and E5.
test('columns come into a table of the file, get names and other ones, and go: formulas follow, here and in the file', async () => {
  const { editor, path, refusals } = await openFees(
    'columns.xlsx',
    '<c r="C2"><f>Fees[[#This Row],[Hours]]*Fees[[#This Row],[My rate]]</f></c>',
  )
  enter(editor, { E5: '=SUM(Fees[Total])' })
  const column = (at: number) => ({ startRow: 0, endRow: LAST_ROW, startColumn: at, endColumn: at })
  // Waits for the answer after each change, so that a refusal would be in `refusals` before the
  // test goes on.
  const change = async (insert: boolean, at: number): Promise<void> => {
    editor.select({ active: { row: 0, column: at }, ranges: [column(at)] })
    if (insert) insertSelected(editor)
    else await deleteSelected(editor)
    await editor.calculation.accepted()
  }
  await change(true, 1)
  // It reads the same cells before and after anybody has named the new column.
  expect([await shown(editor, 'D2'), await shown(editor, 'F5')]).toEqual([
    ['[@Hours]*[@[My rate]]', 200],
    ['SUM(Fees[Total])', 200],
  ])
  enter(editor, { B1: 'VAT' })
  // B3 reads its own column in its own row, and thus itself. It is there to be renamed with the
  // others and is replaced before results are compared.
  enter(editor, { B2: '=[@Hours]*2', B3: '=[@VAT]' })
  enter(editor, { G2: '=SUM(Fees[VAT])' })
  enter(editor, { B1: 'Tax' })
  const expected = { B2: ['[@Hours]*2', 4], D2: ['[@Hours]*[@[My rate]]', 200], F5: ['SUM(Fees[Total])', 200], G2: ['SUM(Fees[Tax])', 4] }
  const told = async (from: SheetsEditor): Promise<object> =>
    Object.fromEntries(await Promise.all(Object.keys(expected).map(async cell => [cell, await shown(from, cell)])))
  // Takes the circle out. The "0" is text, which SUM passes over, so G2 is the 4 from B2 alone.
  enter(editor, { B3: '0' })
  expect(await told(editor)).toEqual(expected)
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  expect(await told(saved)).toEqual(expected)
  expect(saved.book.feature(saved.sheet, 'tables')[0]!.columns).toEqual(['Hours', 'Tax', 'My rate', 'Total'])
  saved.close()

  await change(false, 2)
  expect([await shown(editor, 'C2'), await shown(editor, 'F2')]).toEqual([
    ['[@Hours]*#REF!', '#REF!'],
    ['SUM(Fees[Tax])', 4],
  ])
  await saveSheetsEditor(editor)
  expect(await readXlsxPart(path, 'xl/tables/table1.xml')).toContain('ref="A1:C3"')
  expect(await readXlsxPart(path, 'xl/worksheets/sheet1.xml')).toContain('<f>Fees[[#This Row],[Hours]]*#REF!</f>')

  // All rows of the table go together, header included. Unlike deleting the header alone this is
  // accepted, as `refusals` shows at the end. The sum from E5 comes to lie in E2.
  editor.select({ active: placeOf('A1'), ranges: [{ startRow: 0, endRow: 2, startColumn: 0, endColumn: LAST_COLUMN }] })
  await deleteSelected(editor)
  await saveSheetsEditor(editor)
  const without = await openSheetsEditor(desk, path)
  expect([await shown(without, 'E2'), without.book.feature(without.sheet, 'tables')]).toEqual([['SUM(#REF!)', '#REF!'], []])
  expect(await readXlsxPart(path, 'xl/worksheets/sheet1.xml')).not.toContain('tablePart')
  expect(refusals).toEqual([])
  editor.close()
})

// Row 4 holds the totals. The formulas stand in rows 1 and 2 so that they outlive both deletions.
test('the totals row of a table can be deleted, with the last entries too', async () => {
  const totals = ['', '', '<c r="C4"><f>SUBTOTAL(109,Fees[Hours])</f></c>']
  const { editor, path, refusals } = await openTable('totals.xlsx', totals, 'ref="A1:C4" totalsRowCount="1"')
  enter(editor, { E1: '=SUM(Fees[Hours])', E2: '=Fees[[#Totals],[Total]]' })
  expect([await shown(editor, 'E1'), await shown(editor, 'E2')]).toEqual([
    ['SUM(Fees[Hours])', 5],
    ['Fees[[#Totals],[Total]]', 5],
  ])
  const deleteRows = async (startRow: number, endRow: number): Promise<void> => {
    editor.select({ active: { row: startRow, column: 0 }, ranges: [{ startRow, endRow, startColumn: 0, endColumn: LAST_COLUMN }] })
    await deleteSelected(editor)
    await editor.calculation.accepted()
  }
  // The sum lives on with the entries that are left, while the reference to the totals row becomes
  // an error as a whole.
  const expected = (sum: number): unknown[] => [
    ['SUM(Fees[Hours])', sum],
    ['#REF!', '#REF!'],
  ]
  await deleteRows(3, 3)
  expect([await shown(editor, 'E1'), await shown(editor, 'E2')]).toEqual(expected(5))
  editor.undo()
  // Takes the last data row along with the totals: just the 2 hours of row 2 remain, and the table
  // shrinks to A1:C2.
  await deleteRows(2, 3)
  expect([await shown(editor, 'E1'), await shown(editor, 'E2'), refusals]).toEqual([...expected(2), []])
  await saveSheetsEditor(editor)
  const saved = await openSheetsEditor(desk, path)
  expect([await shown(saved, 'E1'), await shown(saved, 'E2')]).toEqual(expected(2))
  expect(await readXlsxPart(path, 'xl/tables/table1.xml')).toContain('ref="A1:C2" totalsRowShown="0"')
})
