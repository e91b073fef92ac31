// The workbook editor in the real program: calculate, insert rows, save; lose the program while it saves, and find the work again.

import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame, Locator } from 'playwright-core'
import { PDFDocument } from '@pdfme/pdf-lib'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ZipArchive } from '../../main/files/zip'
import { boxOf } from '../fakes/box-of'
import { startProgram, type StartedProgram } from '../fakes/program'
import { pageInSight } from '../fakes/steered-browser'
import { testFolder } from '../fakes/test-folder'
import { buildXlsx } from '../fakes/xlsx'

/**
 * Drives the started program with real keys and clicks, then checks what the grid says of its
 * active cell and what the files on disk hold. The workbooks that most depend on special content
 * are written before the program starts; some tests write their own later. One program and one
 * folder serve the whole run, so the order of the tests matters: a workbook saved by one test is
 * opened by a later one in that state, and edits that must not leak are undone. Screen state is
 * polled because calculation, sorting and dialogs finish some time after the key that began them.
 * One test kills the program and starts another on the same folder, which the tests after it then
 * use.
 */
const userData = testFolder()
const path = join(userData, 'fees.xlsx')
const charts = join(userData, 'charts.xlsx')
const mirrored = join(userData, 'mirrored.xlsx')
const statement = join(userData, 'statement.csv')
const long = join(userData, 'long.xlsx')
const many = join(userData, 'many.xlsx')
const rates = join(userData, 'rates.xlsx')
const empty = join(userData, 'empty.xlsx')
const texts = join(userData, 'texts.xlsx')
const boxes = join(userData, 'boxes.xlsx')
/**
 * The same folder is given at every start; that is how a second program finds the copies that a
 * killed one left behind.
 */
const start = () => startProgram({ userData })
/**
 * Replaced when the program is killed and started again, so tests must read this variable and not
 * hold on to an earlier program.
 */
let program: StartedProgram

/**
 * Small enough to follow by hand: B2 holds a formula with its stored result, 8 * 200 = 1600.
 */
const ROWS =
  '<row r="1"><c r="A1" t="inlineStr"><is><t>Hours</t></is></c></row>' +
  '<row r="2"><c r="A2"><v>8</v></c><c r="B2"><f>A2*200</f><v>1600</v></c></row>' +
  '<row r="3"><c r="A3"><v>12</v></c></row>'
/** So that a save takes its time. */
const LONG = Array.from(
  { length: 40_000 },
  (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c><c r="B${at + 1}"><f>A${at + 1}*2</f><v>${at * 2}</v></c></row>`,
).join('')

beforeAll(async () => {
  writeFileSync(path, await buildXlsx({ sheets: { Fees: ROWS }, parts: { 'xl/other.xml': '<kept/>' } }))
  // Here, so that it belongs to the user who starts the program.
  writeFileSync(long, await buildXlsx({ sheets: { Long: LONG } }))
  // Six cells of text too wide for their columns, followed by a number in G, for 3,000 rows:
  // enough to fill many printed pages.
  const cells = (row: number): string =>
    ['A', 'B', 'C', 'D', 'E', 'F'].map(column => `<c r="${column}${row}" t="inlineStr"><is><t>Words that do not fit</t></is></c>`).join('')
  const statements = Array.from({ length: 3_000 }, (_, at) => `<row r="${at + 1}">${cells(at + 1)}<c r="G${at + 1}"><v>${at}</v></c></row>`)
  writeFileSync(many, await buildXlsx({ sheets: { Many: statements.join('') } }))
  writeFileSync(charts, await buildXlsx({ sheets: { Fees: ROWS } }))
  writeFileSync(boxes, await buildXlsx({ sheets: { Fees: ROWS } }))
  // The view has to stand before the rows in a sheet's XML, so this sheet brings its own sheetData
  // element instead of bare rows.
  const view = '<sheetViews><sheetView rightToLeft="1" workbookViewId="0"/></sheetViews>'
  writeFileSync(mirrored, await buildXlsx({ sheets: { Fees: `${view}<sheetData>${ROWS}</sheetData>` } }))
  // Semicolons part the fields because the comma is the decimal sign here: 1.234,50 is 1234.5.
  writeFileSync(statement, 'Date;Amount\r\n31/12/2026;1.234,50\r\n')
  // Formats of a workbook's own need ids above the built-in ones; these two become 200 and 201,
  // which the looks below refer to.
  const formats = ['dd/mm/yyyy', '0.00'].map((code, at) => `<numFmt numFmtId="${at + 200}" formatCode="${code}"/>`).join('')
  // 46204 is the day number of 1 July 2026, and 0.123456 squared gives the stored 0.015241383936.
  // The text 007 would lose its zeros if it were read as a number. B3 is empty but has a look, as
  // it lies under the merged area A3:B3.
  const rows =
    '<row r="1"><c r="A1" s="1"><v>46204</v></c><c r="B1" t="inlineStr"><is><t>007</t></is></c></row>' +
    '<row r="2"><c r="A2" s="2"><v>0.123456</v></c><c r="B2"><f>A2*$A$2</f><v>0.015241383936</v></c></row>' +
    '<row r="3"><c r="A3" s="3" t="inlineStr"><is><t>As of July</t></is></c><c r="B3" s="3"/></row>'
  const borders = '<borders count="2"><border/><border><bottom style="double"><color rgb="FFFF0000"/></bottom></border></borders>'
  // A cell's s attribute is a position in this list: 0 is plain, 1 the date, 2 two decimals, 3 the
  // double red line with wrapped text at the top.
  const looks = '<xf/><xf numFmtId="200"/><xf numFmtId="201"/><xf borderId="1"><alignment vertical="top" wrapText="1"/></xf>'
  const styles = `<numFmts count="2">${formats}</numFmts>${borders}<cellXfs count="4">${looks}</cellXfs>`
  const merged = '<mergeCells count="1"><mergeCell ref="A3:B3"/></mergeCells>'
  writeFileSync(rates, await buildXlsx({ sheets: { Rates: `<sheetData>${rows}</sheetData>${merged}` }, styles }))
  // Four empty cells whose look uses format 49, the built-in one for text, so that whatever is
  // typed there should stay text.
  const forTexts = [1, 2, 3, 4].map(row => `<row r="${row}"><c r="A${row}" s="1"/></row>`).join('')
  writeFileSync(texts, await buildXlsx({ sheets: { Texts: forTexts }, styles: '<cellXfs count="2"><xf/><xf numFmtId="49"/></cellXfs>' }))
  writeFileSync(empty, await buildXlsx({ sheets: { Empty: '' } }))
  program = await start()
})

// If the setup fails before the program has started, there is nothing to stop.
afterAll(() => program?.stop())

/** What a screen reader hears of the active cell: the field points to it. */
const activeCell = (page: Frame): Promise<string | null | undefined> =>
  page
    .locator('.grid .cm-content')
    .evaluate(field => document.getElementById(field.getAttribute('aria-activedescendant') ?? '')?.textContent)
/**
 * Reads the first sheet straight from the file, so it shows what was written and not what the
 * editor believes. Each cell becomes its address, its formula if it has one, and its value.
 */
const savedCells = async (file: string): Promise<string[]> => {
  const zip = ZipArchive.open(new Uint8Array(readFileSync(file)))
  const xml = (await zip.text('xl/worksheets/sheet1.xml'))!
  const cells = [...xml.matchAll(/<c r="(\w+)"[^>]*>(.*?)<\/c>/g)]
  // A run of tags turns into one space: a cell B3 with the formula A3*200 and the value 1600 reads
  // 'B3 A3*200 1600'. Attributes are dropped, so looks have to be checked in the XML itself.
  return cells.map(([, address, content]) => `${address} ${content!.replaceAll(/(<.*?>)+/g, ' ').trim()}`)
}
test('typed values and formulas are calculated at once, follow inserted rows, and are saved', async () => {
  const page = await program.open(path)
  await expect.poll(() => activeCell(page)).toBe('Hours, A1')
  // The first key jumps to A3, the last filled cell, and the second steps to the empty A4 below
  // it.
  await program.press('Control+ArrowDown', 'ArrowDown')
  await program.type('=SUM(A2:A3)')
  // Enter moves on to the next row, so ArrowUp is needed to come back to the cell just written.
  // The sum is 8 + 12 = 20.
  await program.press('Enter', 'ArrowUp')
  await expect.poll(() => activeCell(page)).toBe('20, Hours, A4, formula')
  // Now A3 is overwritten: 12 becomes 22, and the sum below it must follow to 8 + 22 = 30 without
  // being touched.
  await program.press('ArrowUp')
  await program.type('22')
  await program.press('Enter')
  await expect.poll(() => activeCell(page)).toBe('30, Hours, A4, formula')

  // Selects the whole of row 2 and inserts a row there, which pushes 8 to A3, 22 to A4 and the sum
  // to A5.
  await program.press('Control+Home', 'ArrowDown', 'Shift+Space', 'Control+Alt+=')
  await program.press('Control+End')
  await expect.poll(() => activeCell(page)).toContain('B5')
  await program.press('Home')
  // With a blank row under the heading, the word Hours is no longer expected in what is said of
  // the sum.
  await expect.poll(() => activeCell(page)).toBe('30, A5, formula')
  await program.save()
  // The formula in B has moved along with its row, and the sum now spans A2:A4, the blank row
  // included. Later tests that open this workbook count on 8 in A3 and 22 in A4.
  expect(await savedCells(path)).toEqual(['A1 Hours', 'A3 8', 'B3 A3*200 1600', 'A4 22', 'A5 SUM(A2:A4) 30'])
})

test('the key for menus opens that of the selected cells', async () => {
  const page = await program.open(path)
  // Selecting the whole row first is what makes the menu offer to delete rows.
  await program.press('Control+Home', 'Shift+Space', 'ContextMenu')
  await page.getByRole('menuitem', { name: 'Delete rows' }).press('Escape')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  // That the arrow moves the active cell shows that the grid has the keyboard again once the menu
  // is gone.
  await program.press('ArrowDown')
  await expect.poll(() => activeCell(page)).toContain('A2')
})

test('Ctrl+Shift+Enter enters a formula once, and its results fill the selected cells', async () => {
  const page = await program.open(path)
  await program.press('Control+Home', 'ArrowRight', 'ArrowRight')
  await expect.poll(() => activeCell(page)).toContain('C1')
  // Two cells, C1 and C2, are selected for the two results: 8 * 2 = 16 and 22 * 2 = 44.
  await program.press('Shift+ArrowDown')
  await program.type('=A3:A4*2')
  await program.press('Control+Shift+Enter')
  await expect.poll(() => activeCell(page)).toMatch(/^16, .*C1/)
  await program.press('ArrowDown')
  await expect.poll(() => activeCell(page)).toMatch(/^44, .*C2/)
  // One undo is meant to take back both results, as they were entered as one formula; the workbook
  // is used again further down.
  await program.press('Control+z')
})

test('a chart and a table made of selected cells, and changed beside them, are saved', async () => {
  const page = await program.open(charts)
  await expect.poll(() => activeCell(page)).toBe('Hours, A1')
  // Selects A1:A3 and makes a chart of it. The heading is not among the plotted values, so the
  // saved series refers to A2:A3 only.
  await program.press('Shift+ArrowDown', 'Shift+ArrowDown', 'Alt+F1')
  await page.getByRole('radio', { name: 'Lines' }).click()
  await expect.poll(() => activeCell(page)).toBe('Chart, Hours')
  // The edge of a column fits it, whatever is selected.
  await page.locator('.grid').dblclick({ position: { x: 116, y: 10 } })
  // A click on the chart takes the keyboard from its panel.
  await page.locator('.grid').click({ position: { x: 300, y: 150 } })
  // With the chart selected, Delete removes the chart and not the cells; the selection A1:A3 is
  // then still there beneath it.
  await program.press('Delete')
  await expect.poll(() => activeCell(page)).toBe('Hours, A1, A1:A3')
  // Brings the chart back, so that it is saved together with the table made next.
  await program.press('Control+z', 'Control+t')
  await page.getByRole('dialog').getByRole('button', { name: 'Insert' }).click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await program.save()
  const zip = ZipArchive.open(new Uint8Array(readFileSync(charts)))
  expect(await zip.text('xl/charts/chart1.xml')).toMatch(/<c:lineChart>.*<c:f>Fees!\$A\$2:\$A\$3<\/c:f>/s)
  expect(await zip.text('xl/tables/table1.xml')).toContain('ref="A1:A3"')
  // The double click on the column's edge was made while the chart was selected; a stored width
  // for column A shows that it worked all the same.
  expect(await zip.text('xl/worksheets/sheet1.xml')).toContain('<col min="1" max="1"')
})

test('what is typed and cut while a text box is selected is its text and the box, and the cell below it stays', async () => {
  const page = await program.open(boxes)
  await expect.poll(() => activeCell(page)).toBe('Hours, A1')
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Text box' }).click()
  // Nothing is clicked first: a new box takes the typed words at once, and its text field in the
  // panel has to show them.
  await program.type('Paid')
  await expect.poll(() => page.getByRole('textbox', { name: 'Text', exact: true }).inputValue()).toBe('Paid')
  const grid = page.locator('.grid')
  // The first click lands on an empty cell far down and makes it the active one; the second
  // selects the box, which lies over filled cells. Cutting must take the box and leave those cells
  // alone.
  await grid.click({ position: { x: 100, y: 300 } })
  await grid.click({ position: { x: 100, y: 40 } })
  await program.press('Control+x')
  await expect.poll(() => activeCell(page)).toMatch(/^empty/)
  await program.press('Control+v')
  await expect.poll(() => activeCell(page)).toMatch(/^Shape/)
  await program.save()
  const drawing = (await ZipArchive.open(new Uint8Array(readFileSync(boxes))).text('xl/drawings/drawing1.xml'))!
  // Matches come in file order: first the anchor's row, then the text. An anchor has no text
  // group, so it turns into a yes or no. Rows count from 0, so true means that the box was pasted
  // near the cell clicked far down and not where it first stood.
  expect([...drawing.matchAll(/<a:t>(.*?)<\/a:t>|<xdr:from>.*?<xdr:row>(\d+)/gs)].map(([, text, row]) => text ?? Number(row) > 5)).toEqual([
    true,
    'Paid',
  ])
  expect(await savedCells(boxes)).toEqual(['A1 Hours', 'A2 8', 'B2 A2*200 1600', 'A3 12'])
})

test('a text file stays one, but whoever writes formulas into it is asked first', async () => {
  const page = await program.open(statement)
  const text = readFileSync(statement, 'utf8')
  await expect.poll(() => activeCell(page)).toBe('Date, A1')
  // Goes to C2, the first free cell to the right of the amount.
  await program.press('ArrowDown', 'Tab', 'Tab')
  await program.type('=A2+B2*2')
  await program.press('Enter')
  await program.press('Control+s')
  await program.window.getByRole('button', { name: 'Continue as CSV' }).click()
  // A question stands between the key and the writing, so the file itself is watched until it
  // changes.
  await expect.poll(() => readFileSync(statement, 'utf8')).not.toBe(text)
  // The day number of 31/12/2026 is 46387, and 46387 + 1234.5 * 2 = 48856. Only the result is
  // written, and the fields that nobody touched keep their spelling.
  expect(readFileSync(statement, 'utf8')).toBe('Date;Amount\r\n31/12/2026;1.234,50;48856\r\n')
  // The formula is nowhere but here.
  await program.press('Control+w')
  await program.window.getByText('1 unsaved change').waitFor()
  // Cancelling keeps the workbook open, with the formula in it.
  await program.window.getByRole('button', { name: 'Cancel' }).click()
})

test('whoever closes a saved workbook behind a word that he is typing is asked, and keeps it', async () => {
  const file = join(userData, 'typed.xlsx')
  writeFileSync(file, await buildXlsx({ sheets: { Fees: '<row r="1"><c r="A1"><v>1</v></c></row>' } }))
  // This file is written while the program already runs, possibly as another user, so everybody
  // gets the right to write it.
  chmodSync(file, 0o666)
  const page = await program.open(file)
  await expect.poll(() => activeCell(page)).toBe('1, A1')
  // No Enter follows: the word is still in the open field when the workbook is closed, and saving
  // has to include it.
  await program.type('Half')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  // The page goes away once the workbook is closed; opening or reading the file before that could
  // come too early for the save.
  await expect.poll(() => page.isDetached()).toBe(true)
  const again = await program.open(file)
  await expect.poll(() => activeCell(again)).toBe('Half, A1')
  // A note that is being written is no other case.
  await program.press('Shift+F2')
  await again.getByRole('textbox', { name: 'Note' }).waitFor()
  await program.type('Call him')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => again.isDetached()).toBe(true)
  expect(await ZipArchive.open(readFileSync(file)).text('xl/comments1.xml')).toContain('Call him')
  // Nor is the name of a sheet.
  const last = await program.open(file)
  await last.getByRole('tab', { name: 'Fees' }).dblclick()
  await program.type('Costs')
  await program.press('Control+w')
  await program.window.getByRole('button', { name: 'Save', exact: true }).click()
  await expect.poll(() => last.isDetached()).toBe(true)
  expect(await ZipArchive.open(readFileSync(file)).text('xl/workbook.xml')).toContain('name="Costs"')
})

test('a sheet that begins at the right shows its first cell there', async () => {
  const page = await program.open(mirrored)
  await expect.poll(() => activeCell(page)).toBe('Hours, A1')
  const [grid, cell] = ['.grid-scroller', '.grid .cm-content'].map(part => page.locator(part))
  const end = await boxOf(grid!)
  // The distance from the right edge of the scrolled area to the right edge of the active cell.
  // With an area from 0 to 1000 and a cell from 850 to 950 it is 50. Were the sheet laid out from
  // the left, A1 would be much further away.
  const gapPx = async (): Promise<number> => {
    const { x, width } = await boxOf(cell!)
    return end.x + end.width - x - width
  }
  // The numbers of the rows stand between.
  await expect.poll(gapPx).toBeGreaterThan(0)
  expect(await gapPx()).toBeLessThan(100)
})

test('a sheet gets another name, and the selected cell keeps what it holds', async () => {
  const page = await program.open(mirrored)
  await page.getByRole('tab', { name: 'Fees' }).dblclick()
  await program.type('Costs')
  // Enter ends the naming; going down and up again makes the grid say anew what A1 holds.
  await program.press('Enter', 'ArrowDown', 'ArrowUp')
  await page.getByRole('tab', { name: 'Costs' }).waitFor()
  await expect.poll(() => activeCell(page)).toBe('Hours, A1')
})

test('a workbook that is ready behind another takes no keys from it', async () => {
  const behind = join(userData, 'behind.xlsx')
  writeFileSync(behind, await buildXlsx({ sheets: { Long: LONG } }))
  const shell = await program.page('shell')
  // The promise is dropped on purpose: the long workbook must still be loading when the new, empty
  // one is opened in front of it.
  await shell.evaluate(document => void globalThis.ruVadaze.openPath(document), behind)
  await shell.evaluate(() => globalThis.ruVadaze.newSheet())
  // These numbers depend on the workbooks that earlier tests leave open, so adding a test above
  // that leaves another one open can shift them.
  const pages = [await program.page('sheets', 5), await program.page('sheets', 6)]
  // Waits for being attached and not for being visible, because one of the two stays hidden behind
  // the other.
  for (const page of pages) await page.locator('.grid .cm-content').waitFor({ state: 'attached' })
  const second = await pageInSight(program.window)
  await expect.poll(() => activeCell(second)).toBe('empty, A1')
  // Both workbooks are ready by now, so the late one has had its chance to take the keyboard.
  await program.type('Here')
  await program.press('Enter', 'ArrowUp')
  await expect.poll(() => activeCell(second)).toBe('Here, A1')
  await program.press('Control+z')
})

test('a key waits for the cells that the one before it selects', async () => {
  const quick = join(userData, 'quick.xlsx')
  writeFileSync(quick, await buildXlsx({ sheets: { Long: LONG } }))
  const page = await program.open(quick)
  await expect.poll(() => activeCell(page)).toBe('0, A1')
  // The jump goes to B40000, and the typing follows without a wait. If keys overtook the
  // selection, 75 would end up in another cell.
  await program.press('ArrowRight', 'Control+ArrowDown')
  await program.type('75')
  await program.press('Enter', 'ArrowUp')
  await expect.poll(() => activeCell(page)).toMatch(/^75, .*B40000/)
  await program.press('Control+z', 'Control+Home')
  await expect.poll(() => activeCell(page)).toBe('0, A1')
  // Empties column A and undoes that in one go; the old 39999 must be back in A40000.
  await program.press('Control+Shift+ArrowDown', 'Delete', 'Control+z', 'Control+End', 'Home')
  await expect.poll(() => activeCell(page)).toMatch(/^39999, .*A40000/)
  await program.press('Control+Home', 'Control+Shift+ArrowDown', 'Delete')
  await expect.poll(() => activeCell(page)).toContain('empty')
  // Column B still has its formulas, so the end of the sheet remains in row 40000 although A is
  // empty.
  await program.press('Control+End', 'Home')
  await expect.poll(() => activeCell(page)).toMatch(/^empty, .*A40000/)
  // After the undo, a sum is put below the column: 0 + 1 + … + 39999 = 39999 * 40000 / 2 =
  // 799980000.
  await program.press('Control+z', 'Control+End', 'Home', 'ArrowDown', 'Alt+=', 'Enter', 'ArrowUp')
  await expect.poll(() => activeCell(page)).toMatch(/^799980000, .*A40001, formula/)
  // Undo takes back the sorting, which is still at work, and not the sum before it.
  await program.press('Control+Home')
  await page.getByRole('button', { name: 'Sort and filter' }).click()
  await page.getByRole('menuitem', { name: 'Sort from Z to A' }).click()
  await program.press('Control+z', 'Control+Home', 'Control+End', 'Home')
  await expect.poll(() => activeCell(page)).toMatch(/^799980000, .*A40001, formula/)
  // A double click opens the cell that was hit, and not the one that is still being sorted.
  await program.press('Control+Home')
  // Measured beforehand, so that nothing comes between starting the sort and the double click.
  const { x, y } = await boxOf(page.locator('.grid canvas').first())
  await page.getByRole('button', { name: 'Sort and filter' }).click()
  await page.getByRole('menuitem', { name: 'Sort from Z to A' }).click()
  await program.window.mouse.dblclick(x + 300, y + 55)
  await program.type('x')
  await program.press('Enter', 'ArrowUp')
  await expect.poll(() => activeCell(page)).toMatch(/^x, .*2/)
  await program.press('Control+Home')
  // The highest number on top shows that the sort was completed and that the typed x did not stop
  // or replace it.
  await expect.poll(() => activeCell(page)).toBe('39999, A1')
})

test('a click right behind Enter is for the cell that was written, not for its field', async () => {
  const clicked = join(userData, 'clicked.xlsx')
  writeFileSync(clicked, await buildXlsx({ sheets: { Fees: ROWS } }))
  const page = await program.open(clicked)
  await expect.poll(() => activeCell(page)).toMatch(/A1$/)
  await program.press('ArrowRight')
  await program.type('7')
  const field = page.locator('.entry[data-open] .cm-content')
  await field.waitFor()
  // Before anything is painted again.
  const isFieldHit = await field.evaluate(element => {
    const { left, top } = element.getBoundingClientRect()
    const isHit = (): boolean => element.contains(document.elementFromPoint(left + 3, top + 3))
    const before = isHit()
    element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13, bubbles: true, cancelable: true }))
    return [before, isHit()]
  })
  expect(isFieldHit).toEqual([true, false])
  await program.press('Control+z')
})

test('what is typed into cells for texts stays as it was written', async () => {
  const page = await program.open(texts)
  await expect.poll(() => activeCell(page)).toContain('A1')
  // A number with zeros in front, a date and a sum without an equals sign must stay as typed. A
  // formula is still calculated, even in a cell for text.
  for (const text of ['007', '31/12/2026', '-5+3', '=1+1']) {
    await program.type(text)
    await program.press('Enter')
  }
  // A save does not wait long for results.
  await program.press('ArrowUp')
  await expect.poll(() => activeCell(page)).toMatch(/^2, .*A4/)
  // Editing must begin with the text 007: adding 1 gives 0071, whereas a number would give 71.
  await program.press('Control+Home', 'F2', 'End')
  await program.type('1')
  await program.press('Enter')
  await program.save()
  expect(await savedCells(texts)).toEqual(['A1 0071', 'A2 31/12/2026', 'A3 -5+3', 'A4 1+1 2'])
})

test('cells copied into another workbook have their days, digits, formulas, lines and merged areas there', async () => {
  const source = await program.open(rates)
  await expect.poll(() => activeCell(source)).toContain('01/07/2026')
  await program.press('Control+a', 'Control+c')
  const target = await program.open(empty)
  await expect.poll(() => activeCell(target)).toBe('empty, A1')
  // Pasting at B2 moves everything one column to the right and one row down.
  await program.press('ArrowDown', 'ArrowRight', 'Control+v')
  await expect.poll(() => activeCell(target)).toContain('01/07/2026')
  await program.press('ArrowRight', 'ArrowDown')
  await expect.poll(() => activeCell(target)).toContain('0.015')
  await program.save()
  // Both references in the formula have moved with the copied cells, the one with dollar signs
  // too: A2*$A$2 has become B3*$B$3.
  expect(await savedCells(empty)).toEqual(['B2 46204', 'C2 007', 'B3 0.123456', 'C3 B3*$B$3 0.015241383936', 'B4 As of July'])
  const saved = ZipArchive.open(new Uint8Array(readFileSync(empty)))
  expect(await saved.text('xl/worksheets/sheet1.xml')).toContain('<mergeCell ref="B4:C4"/>')
  const styles = await saved.text('xl/styles.xml')
  expect(styles).toContain('<bottom style="double"><color rgb="FFFF0000"/></bottom>')
  // The lookahead accepts the two attributes whichever of them comes first.
  expect(styles).toMatch(/<alignment(?=[^>]* vertical="top")[^>]* wrapText="1"/)
})

test('an open workbook writes its numbers as new ones do when the user has chosen another language', async () => {
  const page = await program.open(rates)
  const shell = await program.page('shell')
  await shell.evaluate(() => globalThis.ruVadaze.setLanguage('pt'))
  await program.press('Control+Home', 'ArrowDown')
  // The last comma is the one that parts the value from the rest, so the value itself is 0,12: two
  // decimals, with a comma as the decimal sign.
  await expect.poll(() => activeCell(page)).toContain('0,12,')
  // Later tests look for buttons by their English names.
  await shell.evaluate(() => globalThis.ruVadaze.setLanguage('en'))
})

test('cells that are cut go to a sheet that is made for them', async () => {
  const page = await program.open(rates)
  // Takes A2:B2, the number and the formula that squares it. On the new sheet they land in A1:B1,
  // and the result must be the same.
  await program.press('Control+Home', 'ArrowDown', 'Shift+ArrowRight', 'Control+x')
  await page.getByRole('button', { name: 'New sheet' }).click()
  await expect.poll(() => activeCell(page)).toBe('empty, A1')
  await program.press('Control+v', 'ArrowRight')
  await expect.poll(() => activeCell(page)).toBe('0.015241384, B1, formula')
  await page.getByRole('tab', { name: 'Rates' }).click()
  // Back on the first sheet, the cell that was cut is still the active one and has to be empty.
  await expect.poll(() => activeCell(page)).toContain('empty')
})

test('a program that ends while it saves leaves a whole file, and the work is there again', async () => {
  const before = readFileSync(long)
  const opened = await program.open(long)
  await expect.poll(() => activeCell(opened)).toBe('0, A1')
  await program.type('77')
  await program.press('Enter')
  // Other workbooks may have left copies, too.
  const kept = (): Promise<string[][]> =>
    Promise.all(
      program
        .keptFiles('sheets-autosave')
        .filter(file => file.endsWith('.xlsx'))
        .map(savedCells),
    )
  // The kill must not come before a copy with the new value exists, or there would be nothing to
  // restore.
  await expect.poll(async () => (await kept()).flat()).toContain('A1 77')
  // Only the key is sent, without waiting for the end of the save, since the program is to die in
  // the middle of it.
  await program.press('Control+s')
  // Any moment will do: the save takes many times as long.
  await new Promise(resolve => setTimeout(resolve, 100))
  // This signal cannot be caught, so the program has no chance to finish or tidy up.
  process.kill(program.pid, 'SIGKILL')
  await program.stop()
  // The bytes must be the old ones exactly. The check also relies on the pause being shorter than
  // the save: a finished save would have changed the file.
  expect(readFileSync(long).equals(before)).toBe(true)

  // Assigned to the shared variable, so that the tests below and the final stop get the new
  // program.
  program = await start()
  // One question for all that was left; the workbook that was opened last comes in front.
  await program.window.getByRole('button', { name: 'Restore' }).click()
  const page = await program.page('sheets')
  await program.press('Control+Home')
  await expect.poll(() => activeCell(page)).toBe('77, A1')
  await page.getByRole('status').getByText('Unsaved changes', { exact: true }).waitFor()
  await program.press('ArrowRight')
  // The kept copy brings back working formulas: B1 is 77 * 2 = 154, and the save that follows
  // writes both.
  await expect.poll(() => activeCell(page)).toBe('154, B1, formula')
  await program.save()
  expect((await savedCells(long)).slice(0, 3)).toEqual(['A1 77', 'B1 A1*2 154', 'A2 1'])
})

test('the rows of a pivot table are chosen where its field stands', async () => {
  const costs = join(userData, 'costs.xlsx')
  // The first row gets the headings Client and Net as text; the others get a name and the numbers
  // 1 and 2. The conditional part also closes the opening tag of the cell in B.
  const rows = ['Client', 'Silva', 'Costa'].map(
    (client, at) =>
      `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${client}</v></c><c r="B${at + 1}"${at === 0 ? ' t="str"><v>Net' : `><v>${at}`}</v></c></row>`,
  )
  writeFileSync(costs, await buildXlsx({ sheets: { Costs: rows.join('') } }))
  chmodSync(costs, 0o666)
  const page = await program.open(costs)
  await program.press('Control+t')
  await page.getByRole('dialog').getByRole('button', { name: 'Insert' }).click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await program.press('Control+a')
  await expect.poll(() => activeCell(page)).toContain('A1:B3')
  await page.getByRole('button', { name: 'Insert', exact: true }).click()
  await page.getByRole('menuitem', { name: /Pivot table/ }).click()
  await page.getByRole('tab', { name: 'Pivot table 1' }).waitFor()
  // The field of the rows stands in A3 of the new sheet, and Alt+ArrowDown opens its list there.
  await program.press('Control+Home', 'ArrowDown', 'ArrowDown')
  await expect.poll(() => activeCell(page)).toBe('Client, A3')
  await program.press('Alt+ArrowDown')
  // The click takes Costa out of the choice, so after applying it Silva stands right under the
  // field.
  await page.getByRole('dialog').getByText('Costa', { exact: true }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Apply' }).click()
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  await program.press('ArrowDown')
  await expect.poll(() => activeCell(page)).toContain('Silva')
  // Rows that the table gets later count too.
  await program.save()
  const zip = ZipArchive.open(new Uint8Array(readFileSync(costs)))
  // A source given by the table's name, and not by a fixed range, is what lets it grow with the
  // table.
  expect(await zip.text('xl/pivotCache/pivotCacheDefinition1.xml')).toMatch(/<worksheetSource [^>]*name="Table/)
})

test('a list that is sorted a second time still has its names in the first row', async () => {
  const names = join(userData, 'names.xlsx')
  writeFileSync(names, await buildXlsx({ sheets: { Names: '' } }))
  const page = await program.open(names)
  await expect.poll(() => activeCell(page)).toBe('empty, A1')
  for (const row of [
    ['Who', 'Where'],
    ['Zoe', 'Aveiro'],
    ['Ana', 'Viseu'],
  ]) {
    // Tab goes on to the second column, and Enter after it returns to the first column of the next
    // row.
    await program.type(row[0]!)
    await program.press('Tab')
    await program.type(row[1]!)
    await program.press('Enter')
  }
  await program.press('Control+Home')
  await page.getByRole('button', { name: 'Data', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Sort…' }).click()
  const sort = page.getByRole('button', { name: 'Sort', exact: true })
  // Nothing tells names from other words but the user.
  await page.getByRole('checkbox', { name: 'The first row holds names' }).check()
  await sort.click()
  await expect.poll(() => activeCell(page)).toBe('Who, A1, A1:B3')
  // The names must still be known after the first sort for the list to offer Where.
  await page.getByRole('combobox', { name: 'Column' }).click()
  await page.getByRole('option', { name: 'Where' }).click()
  await sort.click()
  await program.press('Control+g')
  await program.type('A2')
  await program.press('Enter')
  // Sorted by place, Aveiro comes before Viseu, so Zoe is in A2. Who is still said as the name of
  // the column, so the first row was not sorted in.
  await expect.poll(() => activeCell(page)).toBe('Zoe, Who, A2')
})

test('a field for cells keeps the keys when they have been dragged for it', async () => {
  const page = await program.open(path)
  await page.getByRole('button', { name: 'Data', exact: true }).click()
  await page.getByRole('menuitem', { name: 'Allowed values' }).click()
  await page.getByRole('combobox', { name: 'Allowed', exact: true }).click()
  await page.getByRole('option', { name: 'Values of a list' }).click()
  const field = page.getByRole('textbox', { name: 'Or the cells that hold them' })
  await field.click()
  // Measured with the panel already open, because the positions for dragging count from the grid
  // as it stands then.
  const { x, y } = await boxOf(page.locator('.grid'))
  const { mouse } = program.window
  const drag = async (): Promise<void> => {
    await mouse.move(x + 70, y + 55)
    await mouse.down()
    // Several small moves between pressing and releasing make this a drag over neighbouring cells.
    await mouse.move(x + 70, y + 75, { steps: 3 })
    await mouse.up()
  }
  await drag()
  // This field gets the sheet's name and dollar signs, whereas the one for the rule's own cells
  // gets a plain address such as A2:A3.
  await expect.poll(() => field.inputValue()).toMatch(/^Fees!\$A\$\d:\$A\$\d$/)
  const hasKeys = (one: Locator): Promise<boolean> => one.evaluate(input => input === document.activeElement)
  await expect.poll(() => hasKeys(field)).toBe(true)

  // The rule is shown until another cell is selected, also when its own ones are not.
  const cells = page.getByRole('textbox', { name: 'Cells', exact: true })
  await cells.click()
  await drag()
  await expect.poll(() => cells.inputValue()).toMatch(/^A\d:A\d$/)
  await expect.poll(() => hasKeys(cells)).toBe(true)
  // The second drag belongs to the other field and must not have changed this one.
  expect(await field.inputValue()).toMatch(/^Fees!/)
})

test('a sheet that is too long to be printed at once becomes one PDF', async () => {
  await program.open(many)
  await program.choose('File', 'Export as PDF')
  const pdf = join(userData, 'many.pdf')
  await program.enterPath(pdf)
  await expect.poll(() => existsSync(pdf)).toBe(true)
  // The exact number depends on how many rows fit on a page, so a change to row heights, margins
  // or paper size changes it too. A part missing from the joined file would show here as a lower
  // count.
  expect((await PDFDocument.load(readFileSync(pdf))).getPageCount()).toBe(63)
})
