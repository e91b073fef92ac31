/*
 * Drives copying, cutting and pasting through a real editor on small workbooks built for each
 * test, and checks the cells, formulas, formats, merges and selection that result. Cells copied
 * here go through `copyCells` and `pasteCopied`, which work on the current selection, so the tests
 * select the source, copy, select the target and paste. Text from elsewhere goes through
 * `pasteForeign`, which answers undefined when it has pasted and a reason such as "locked" when it
 * has refused. Some tests also insert rows, filter, undo or save, since what was copied has to
 * agree with those.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../test/fakes/sheets-editor'
import { buildXlsx, readXlsxPart } from '../../../test/fakes/xlsx'
import type { SheetsEditor } from '../editor/sheets-editor'
import { LAST_COLUMN, LAST_ROW } from '../../../main/xlsx/contract'
import { valueWriting } from '../../../main/xlsx/number-format'
import { parseA1Area } from '../../../main/xlsx/package'
import { filtersOf } from '../book/filters-now'
import { readLast } from '../book/read-cells'
import { filterColumn, toggleFilter } from '../features/filters/filtering'
import { editCells } from '../model/edits/cells'
import { insertLines } from '../model/edits/lines'
import { areaOf, areaText, cellSelection } from '../model/selection'
import { copyCells, pasteCopied, pasteForeign } from './clipboard'
import { insertSelected } from './rows-columns'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

test('a copied formula counts from its own cell, whatever rows come or go before it is pasted, and on other sheets too', async () => {
  const path = desk.file('months.xlsx', await buildXlsx({ sheets: { Jan: '<row r="2"><c r="B2"><f>A2+$A$1</f></c></row>', Feb: '' } }))
  const insertRow = (editor: SheetsEditor): void => editor.edit(workbook => insertLines(workbook, editor.sheet.id, 'rows', 0, 1))
  // Puts one row above everything, so that B2 becomes B3 and its formula reads A3+$A$2.
  for (const [name, before, between, formula] of [
    ['nothing inserted', [], [], 'C5+$A$1'],
    ['a row inserted before', [insertRow], [], 'C5+$A$2'],
    ['a row inserted after', [], [insertRow], 'C5+$A$2'],
    ['a row inserted, and taken back', [insertRow], [(editor: SheetsEditor) => editor.undo()], 'C5+$A$2'],
  ] as const) {
    // Going from B2 to D5 is three rows down and two columns across, so A2 becomes C5 and $A$1
    // stays. With a row inserted first, the way from B3 is only two rows down: A3 becomes C5 as
    // well, and the absolute part reads $A$2. Where the inserted row is taken back after copying,
    // the formula is still pasted as it read when it was copied.
    for (const target of [0, 1]) {
      const editor = await openSheetsEditor(desk, path)
      for (const change of before) change(editor)
      // Each row inserted before copying has pushed the formula down by one, so the selection has
      // to follow it.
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

test('a cell that is pasted into whole columns fills them as far as the sheet is used', async () => {
  const editor = await openSheetsEditor(
    desk,
    desk.file('fees.xlsx', await buildXlsx({ sheets: { A: '<row r="3"><c><v>1</v></c></row>' } })),
  )
  editor.select(cellSelection({ row: 2, column: 0 }))
  const { copied } = (await copyCells(editor, false))!
  // Both columns are selected down to the last row that a sheet can have, but the only value
  // stands in row 3. The paste therefore ends at row index 2, and the selection shrinks to what
  // was filled; otherwise a single value would be written into millions of cells.
  editor.select({ active: { row: 0, column: 1 }, ranges: [{ startRow: 0, endRow: LAST_ROW, startColumn: 1, endColumn: 2 }] })
  await pasteCopied(editor, copied)
  expect(editor.snapshot.selection.ranges).toEqual([{ startRow: 0, endRow: 2, startColumn: 1, endColumn: 2 }])
  expect(editor.book.cell(editor.sheet, { row: 2, column: 2 }).value).toBe(1)
})

test('the first cells of several rows are enough to paste a copied row into each of them, and so it is with columns', async () => {
  const row = '<row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c><c r="C1"><v>3</v></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('row.xlsx', await buildXlsx({ sheets: { A: row } })))
  // The copied row is three cells wide. Three selected first cells give three copies of it, A3:C5.
  // Transposed, it is three cells high, so two selected columns give E3:F5. A selection of two by
  // two fits neither one copy nor a multiple, and gets a single copy from its first cell. In all
  // three cases the last pasted cell holds 3.
  for (const [what, selected, pasted] of [
    ['all', 'A3:A5', 'A3:C5'],
    ['transposed', 'E3:F3', 'E3:F5'],
    // Neither once nor twice.
    ['all', 'A7:B8', 'A7:C7'],
  ] as const) {
    const select = (area: string): void => {
      const range = parseA1Area(area)!
      editor.select({ active: { row: range.startRow, column: range.startColumn }, ranges: [range] })
    }
    select('A1:C1')
    const { copied } = (await copyCells(editor, false))!
    select(selected)
    await pasteCopied(editor, copied, what)
    const [range] = editor.snapshot.selection.ranges
    expect([areaText(range!), editor.book.cell(editor.sheet, { row: range!.endRow, column: range!.endColumn }).value]).toEqual([pasted, 3])
  }
})

test('nothing is pasted over locked cells beside those that are selected', async () => {
  const sheet = '<sheetData/><sheetProtection sheet="1"/><protectedRanges><protectedRange sqref="A1:A9" name="open"/></protectedRanges>'
  const editor = await openSheetsEditor(desk, desk.file('form.xlsx', await buildXlsx({ sheets: { A: sheet } })))
  editor.select(cellSelection({ row: 0, column: 0 }))
  const rules = valueWriting('en', 'dd/mm/yyyy')
  const paste = (text: string) => pasteForeign(editor, { html: '', text }, rules, { what: 'values' })
  const value = (column: number) => editor.book.cell(editor.sheet, { row: 0, column }).value
  // The entries are evaluated from left to right, so the values are read after the paste. "b"
  // would land in B1, outside the unlocked A1:A9, and then A1 must stay empty too: a paste is
  // refused as a whole. Below each other, both texts fit into the unlocked cells.
  expect([paste('a\tb'), value(0), value(1)]).toEqual(['locked', null, null])
  expect([paste('a\nb'), value(0)]).toEqual([undefined, 'a'])
})

test('what only looks like a formula is pasted as a text, and a bracket that lacks comes by itself', async () => {
  const editor = await openSheetsEditor(desk, desk.file('formulas.xlsx', await buildXlsx({ sheets: { A: '' } })))
  editor.select(cellSelection({ row: 0, column: 2 }))
  pasteForeign(editor, { html: '', text: '=A1*0,12\t=SUM(A1:A2\t=Costs!A1' }, valueWriting('en', 'dd/mm/yyyy'))
  const pasted = [2, 3, 4].map(column => editor.book.cell(editor.sheet, { row: 0, column }))
  // The text of a formula has no "=" while a plain text keeps the one it was written with. That
  // tells the three apart: only the sum, with its bracket closed, became a formula. The last one
  // names a sheet that this workbook does not have.
  expect(pasted.map(({ value, formula }) => formula?.text ?? value)).toEqual(['=A1*0,12', 'SUM(A1:A2)', '=Costs!A1'])
  editor.close()
})

test('a formula that comes as text shows its result as if it were typed: by what it counts with, which may come with it', async () => {
  const editor = await openSheetsEditor(desk, desk.file('results.xlsx', await buildXlsx({ sheets: { A: '' } })))
  const money = { row: 0, column: 0, content: { value: 100 }, style: { numberFormat: '#,##0.00 €' } }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [money]))
  editor.select(cellSelection({ row: 0, column: 1 }))
  // Goes into B1:F1, where later cells read earlier ones of the same paste. C1 adds A1 and B1 and
  // takes their money format, although B1 has just got its own. E1 is a date plus 15 and so a date
  // again, shown in the format of the rules and not as it was written. F1 subtracts two dates,
  // which gives a number of days and no date format.
  pasteForeign(
    editor,
    { html: '', text: '=A1*23%\t=A1+B1\t2026-12-28\t=D1+15\t=D1-E1' },
    { ...valueWriting('en', 'dd/mm/yyyy'), dateOrder: 'ymd' },
  )
  const formats = [1, 2, 4, 5].map(column => editor.book.cell(editor.sheet, { row: 0, column }).style.numberFormat)
  expect(formats).toEqual(['#,##0.00 €', '#,##0.00 €', 'dd/mm/yyyy', undefined])
  // Among others a date looks as they do.
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 0, column: 3, style: { numberFormat: 'd.m.yy' } }]))
  editor.select(cellSelection({ row: 0, column: 3 }))
  pasteForeign(editor, { html: '', text: '2026-12-29' }, { ...valueWriting('en', 'dd/mm/yyyy'), dateOrder: 'ymd' })
  expect(editor.book.cell(editor.sheet, { row: 0, column: 3 }).style.numberFormat).toBe('d.m.yy')
  editor.close()
})

test('what is pasted into cells for texts stays as it was written', async () => {
  const editor = await openSheetsEditor(desk, desk.file('texts.xlsx', await buildXlsx({ sheets: { A: '' } })))
  const style = { numberFormat: '@' }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [{ row: 0, column: 0, style }]))
  editor.select(cellSelection({ row: 0, column: 0 }))
  // Pastes from A1 on and reads back as many cells as the text has columns. A1 alone has the text
  // format, so later rows put an "x" there and test the others in ordinary cells.
  const pasted = (text: string): unknown[] => {
    pasteForeign(editor, { html: '', text }, valueWriting('en', 'dd/mm/yyyy'))
    return text.split('\t').map((_, column) => editor.book.cell(editor.sheet, { row: 0, column }).value)
  }
  // The same "12" stays a text in A1 and becomes a number in B1.
  expect(pasted('12\t12')).toEqual(['12', 12])
  // Elsewhere, the numbers of cases, files and telephones do.
  expect(pasted('x\t007\t1/2\t3-4\t12E5\t+351912345678')).toEqual(['x', '007', '1/2', '3-4', '12E5', '+351912345678'])
  // The day comes first here: 1/2/2026 is 1 February, day 46,054, and 4 March is 31 days later.
  // Unlike the bare 1/2 above, a date with a year is clear enough to be converted.
  expect(pasted('x\t0\t0.5\t1/2/2026\t-5%\t4 March 2026')).toEqual(['x', 0, 0.5, 46_054, -0.05, 46_085])
  // A comma for decimals is understood although the rules are made for "en".
  expect(pasted('x\t1.240,50 €\t1,5')).toEqual(['x', 1240.5, 1.5])
})

test('what the sheet or a cell has no room for is refused, and not cut', async () => {
  const editor = await openSheetsEditor(desk, desk.file('end.xlsx', await buildXlsx({ sheets: { A: '' } })))
  const paste = (row: number, text: string) => {
    editor.select(cellSelection({ row, column: 0 }))
    return pasteForeign(editor, { html: '', text }, valueWriting('en', 'dd/mm/yyyy'))
  }
  const { workbook } = editor.snapshot
  expect([paste(LAST_ROW, 'a\nb'), paste(0, 'x'.repeat(32_768))]).toEqual(['no-room', 'too-long'])
  // Being the very same object proves that neither refusal has left a partial change behind.
  expect(editor.snapshot.workbook).toBe(workbook)
  expect([paste(LAST_ROW, 'a'), paste(0, 'x'.repeat(32_767))]).toEqual([undefined, undefined])
  // The last row now holds "a", which an inserted row would push off the sheet, so rows are
  // refused. Columns still have room, because the pasted texts stand in the first one.
  expect([insertSelected(editor, 'rows'), insertSelected(editor, 'columns')]).toEqual(['no-room', undefined])
})

test('rows can be inserted although another program has written a last row without contents', async () => {
  const rows = '<row r="2"><c r="A2"><v>1</v></c></row><row r="1048575"><c r="A1048575" s="1"/></row><row r="1048576" ht="12.8"></row>'
  const styles = '<cellXfs count="2"><xf/><xf numFmtId="10"/></cellXfs>'
  const path = desk.file('last-row.xlsx', await buildXlsx({ sheets: { A: rows }, styles }))
  const editor = await openSheetsEditor(desk, path)
  // Two rows over their full width are selected, so two are inserted and the value of row 2 must
  // be saved in row 4. The styled but empty cell near the end of the sheet would be pushed beyond
  // it, which must not count as lost contents.
  const area = areaOf({ row: 1, column: 0 }, { row: 2, column: LAST_COLUMN })
  editor.select({ active: { row: 1, column: 0 }, ranges: [area] })
  expect(insertSelected(editor)).toBeUndefined()
  await saveSheetsEditor(editor)
  expect(await readXlsxPart(path, 'xl/worksheets/sheet1.xml')).toMatch(/<row r="4"[^>]*><c r="A4"><v>1<\/v>/)
})

test('others get what is seen of the copied cells; here, hidden columns come along', async () => {
  const cells =
    '<cols><col min="2" max="2" hidden="1"/></cols><sheetData><row r="1"><c r="A1"><v>1</v></c><c r="B1"><v>2</v></c><c r="C1"><f>B1+1</f><v>3</v></c></row>' +
    '<row r="2" hidden="1"><c r="A2"><v>4</v></c></row><row r="3"><c r="A3"><v>5</v></c></row></sheetData><mergeCells><mergeCell ref="A3:C3"/></mergeCells>'
  const editor = await openSheetsEditor(desk, desk.file('hidden.xlsx', await buildXlsx({ sheets: { A: cells } })))
  editor.select({ active: { row: 0, column: 0 }, ranges: [areaOf({ row: 0, column: 0 }, { row: 2, column: 2 })] })
  const { copied, html } = (await copyCells(editor, false))!
  // Column B and row 2 are hidden, so the text has A1 and C1, then A3 and the empty rest of its
  // merged cell. In the HTML, that cell spans the two visible columns instead of three.
  expect(copied.text).toBe('1\t3\n5\t')
  expect(html.match(/<col width/g)).toHaveLength(2)
  expect(html).toMatch(/<td colspan="2"[^>]*>5<\/td><\/tr><\/table>/)
  // It would count from other cells there.
  expect(html).not.toContain('formula')
  editor.select(cellSelection({ row: 4, column: 0 }))
  await pasteCopied(editor, copied)
  // Pasted within the program, the hidden B1 has come along and stands in B5.
  expect(editor.book.cell(editor.sheet, { row: 4, column: 1 }).value).toBe(2)
})

test('parts of the same rows, or of the same columns, are copied as one table', async () => {
  // Values tell their place: row 2 holds 20, 21 and 22. The last one is a formula that reads
  // column A, so copying A and C without B also tests a formula whose distance to its cell
  // changes.
  const row = (at: number): string =>
    `<row r="${at}">${['A', 'B', 'C'].map((letter, column) => `<c r="${letter}${at}">${letter === 'C' ? `<f>A${at}+2</f>` : ''}<v>${at * 10 + column}</v></c>`).join('')}</row>`
  const editor = await openSheetsEditor(desk, desk.file('parts.xlsx', await buildXlsx({ sheets: { A: row(1) + row(2) + row(3) } })))
  const part = (startRow: number, startColumn: number, endRow: number, endColumn: number) => ({ startRow, startColumn, endRow, endColumn })
  // Parts are put together in the order of the sheet and not of the selection: row 3 is selected
  // before row 1 but comes after it. A1 and B2:B3 share neither rows nor columns, so just the part
  // with the active cell is copied.
  for (const [ranges, text] of [
    [[part(0, 0, 1, 0), part(0, 2, 1, 2)], '10\t12\n20\t22'],
    [[part(2, 0, 2, 1), part(0, 0, 0, 1)], '10\t11\n30\t31'],
    // These make no table.
    [[part(0, 0, 0, 0), part(1, 1, 2, 1)], '21\n31'],
  ] as const) {
    editor.select({ active: { row: ranges[1].startRow, column: ranges[1].startColumn }, ranges })
    const { copied } = (await copyCells(editor, false))!
    expect(copied.text).toBe(text)
    editor.select(cellSelection({ row: 6, column: 0 }))
    await pasteCopied(editor, copied)
    editor.select({ ...editor.snapshot.selection })
    // Pasting leaves the pasted cells selected, so copying again shows whether they hold the same
    // table, results of formulas included.
    expect((await copyCells(editor, false))!.copied.text).toBe(text)
    editor.undo()
  }
  editor.close()
})

test('nothing that is pasted hides behind merged cells, where sums would count it', async () => {
  const cells = '<row r="1"><c r="A1"><v>5</v></c><c r="B1"><v>6</v></c></row><row r="2"><c r="A2"><v>7</v></c></row>'
  const merges = '<mergeCells count="2"><mergeCell ref="D1:E1"/><mergeCell ref="D2:E2"/></mergeCells>'
  const path = desk.file('form.xlsx', await buildXlsx({ sheets: { Form: `<sheetData>${cells}</sheetData>${merges}` } }))
  // The values are listed as D1, E1, D2, E2, and E1 and E2 lie behind merged cells. One copied
  // cell fills each merged cell once, and two below each other go into two of them. Two beside
  // each other would put the 6 behind D1:E1, so that merge is dissolved, while D2:E2 is not
  // touched and stays.
  for (const [from, to, what, shown, merged] of [
    ['A1', 'D1:E1', 'all', [5, null, null, null], ['D1:E1', 'D2:E2']],
    ['A1', 'D1:E2', 'values', [5, null, 5, null], ['D1:E1', 'D2:E2']],
    ['A1:A2', 'D1:E1', 'all', [5, null, 7, null], ['D1:E1', 'D2:E2']],
    ['A1:B1', 'D1:E1', 'values', [5, 6, null, null], ['D2:E2']],
  ] as const) {
    const editor = await openSheetsEditor(desk, path)
    const select = (area: string): void => {
      const range = parseA1Area(area)!
      editor.select({ active: { row: range.startRow, column: range.startColumn }, ranges: [range] })
    }
    select(from)
    const { copied } = (await copyCells(editor, false))!
    select(to)
    await pasteCopied(editor, copied, what)
    const { book, sheet } = editor
    const places = [0, 1].flatMap(row => [3, 4].map(column => ({ row, column })))
    expect(places.map(place => book.cell(sheet, place).value)).toEqual(shown)
    expect(book.feature(editor.sheet, 'merges').map(areaText)).toEqual(merged)
    editor.close()
  }
})

test('what is pasted under a filter goes into the rows that are shown, and the hidden ones stay', async () => {
  const rows = ['paid', 'open', 'paid', 'open', 'open'].map(
    (text, at) => `<row r="${at + 2}"><c r="A${at + 2}" t="inlineStr"><is><t>${text}</t></is></c><c r="B${at + 2}"><v>${at}</v></c></row>`,
  )
  const head = '<row r="1"><c r="A1" t="inlineStr"><is><t>State</t></is></c><c r="B1" t="inlineStr"><is><t>Fee</t></is></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('filtered.xlsx', await buildXlsx({ sheets: { A: head + rows.join('') } })))
  const select = (address: string): void => {
    const area = parseA1Area(address)!
    editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
  }
  // Reads rows 2 to 6 of a column, hidden ones included. The filter leaves rows 3, 5 and 6
  // visible, so the first and third entries belong to hidden rows.
  const column = (at: number): unknown[] => [1, 2, 3, 4, 5].map(row => editor.book.cell(editor.sheet, { row, column: at }).value)
  select('A1')
  await toggleFilter(editor)
  await filterColumn(editor, filtersOf(editor.book, editor.sheet)[0]!, 0, { colId: 0, values: ['open'] })
  select('B3:B6')
  const { copied } = (await copyCells(editor, false))!
  select('C3')
  await pasteCopied(editor, copied)
  // Copying B3:B6 takes 1, 3 and 4 without the hidden 2, and pasting spreads them over the visible
  // rows 3, 5 and 6.
  expect(column(2)).toEqual([null, 1, null, 3, 4])
  const one = { row: 2, column: 3, content: { value: null, formula: { text: 'B3*2', steps: 0 } } }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [one]))
  select('D3')
  const formula = (await copyCells(editor, false))!
  select('D3:D6')
  await pasteCopied(editor, formula.copied)
  // Results are calculated after the paste, so they have to be awaited before they are read. D5
  // has become B5*2, which is 6, and D6 gives 8.
  await editor.calculation.settle([{ sheetId: editor.sheet.id, area: parseA1Area('D1:D6')! }])
  expect(column(3)).toEqual([null, 2, null, 6, 8])
  select('E3')
  pasteForeign(editor, { html: '', text: 'a\nb\nc' }, valueWriting('en', 'dd/mm/yyyy'))
  expect(column(4)).toEqual([null, 'a', null, 'b', 'c'])
  // Somebody has gone to a hidden row by its address.
  select('B4')
  const hidden = (await copyCells(editor, false))!
  select('H2:I2')
  await pasteCopied(editor, hidden.copied)
  // A hidden cell that is selected by itself is copied all the same. The target row 2 is hidden
  // too, so the value lands in the next visible one, row 3.
  expect(column(7)).toEqual([null, 2, null, null, null])
  // Cells that are cut leave the hidden ones behind, and go as one step.
  const before = editor.snapshot.workbook
  const sum = { row: 0, column: 6, content: { value: null, formula: { text: 'SUM(B3,B6)', steps: 0 } } }
  editor.edit(workbook => editCells(workbook, editor.sheet.id, [sum]))
  select('B3:B6')
  const cut = (await copyCells(editor, true))!
  select('F3')
  await pasteCopied(editor, cut.copied)
  const left: unknown[] = []
  for await (const { cells } of readLast(editor.book, editor.sheet, parseA1Area('B2:B6')!))
    for (const { cell } of cells) if (cell.value !== null) left.push(cell.value)
  expect([left, column(5)]).toEqual([
    [0, 2],
    [null, 1, null, 3, 4],
  ])
  expect(editor.book.formula(editor.sheet, editor.book.cell(editor.sheet, sum).formula!)).toBe('SUM(F3,F6)')
  // The first undo takes back the whole cut and paste, the second the sum. Only if the paste was a
  // single step is the earlier workbook reached again.
  editor.undo()
  editor.undo()
  expect(editor.snapshot.workbook).toBe(before)
})
