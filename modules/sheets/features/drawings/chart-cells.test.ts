/*
 * Puts charts over the cells of small workbooks, edits, deletes or moves those cells, and compares
 * the title, names and points that come out with the expected ones. `withChartOf` makes the
 * starting point and `shownBy` flattens the result into strings. Several tests run the same steps
 * in the editor that made the chart and in one that opened its saved file, as references have to
 * work both from memory and from the file. Codes of refusals go into an array that has to stay
 * empty. The tests share one desk, and give their files different names.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor, saveSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../../test/fakes/xlsx'
import { LAST_COLUMN, type ChartInfo } from '../../../../main/xlsx/contract'
import { parseA1Area } from '../../../../main/xlsx/package'
import { deleteSelected } from '../../editing/rows-columns'
import { deleteSheet } from '../../editing/sheets'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { editCells } from '../../model/edits/cells'
import { withFeature } from '../../model/edits/features'
import type { Drawing } from '../../model/features/drawings'
import { moveChartCells } from './chart-cells'
import { readChartNow } from '../../editing/charted-cells'
import { withChart } from './charts/chart-drawings'
import { chartOfCells } from './charts/chart-of-cells'

let desk: SheetsDesk
beforeAll(async () => {
  desk = await openSheetsDesk()
})
afterAll(() => desk.dispose())

/**
 * No number occurs twice: fees are tens, costs 1 to 4, taxes 5 to 8. A point that comes from a
 * wrong row or column therefore shows in the compared text.
 */
const ROWS = [
  ['Month', 'Fees', 'Costs', 'Taxes'],
  ['May', 10, 1, 5],
  ['June', 20, 2, 6],
  ['July', 30, 3, 7],
  ['August', 40, 4, 8],
]
/**
 * Row 8 lies below the five written rows, so the chart does not cover its own cells.
 */
const START = { fromRow: 8, fromColumn: 1, fromRowOffset: 0, fromColumnOffset: 0 }
const ANCHOR = { ...START, toRow: 14, toColumn: 4, toRowOffset: 0, toColumnOffset: 0 }

/**
 * Returns an editor whose chart is not saved yet: `path` still holds the empty workbook until the
 * caller saves. The area is selected before `chartOfCells`, which is given no cells of its own.
 * The id `new` is what the tests of dragging pass on.
 */
async function withChartOf(name: string, cells: string): Promise<{ editor: SheetsEditor; path: string }> {
  const path = desk.file(name, await buildXlsx({ sheets: { Data: '', Other: '' } }))
  const editor = await openSheetsEditor(desk, path)
  const written = ROWS.flatMap((values, row) => values.map((value, column) => ({ row, column, content: { value } })))
  editor.edit(workbook => editCells(workbook, editor.sheet.id, written))
  const area = parseA1Area(cells)!
  editor.select({ active: { row: area.startRow, column: area.startColumn }, ranges: [area] })
  const chart = (await chartOfCells(editor, 'column', 'Series'))!
  const drawing: Drawing = { id: 'new', sheetId: editor.sheet.id, kind: 'chart', anchor: ANCHOR, chart, added: { chartColors: [] } }
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'drawings', [drawing]))
  return { editor, path }
}

/**
 * Takes the first drawing of the editor's present sheet, and fails if there is none. The title
 * comes first, then a line for each series, such as `Fees: May 10, June 20`. A series without
 * points leaves `Fees: `, so a kept name can be told from a lost one.
 */
async function shownBy(editor: SheetsEditor): Promise<unknown> {
  const [drawing] = editor.book.feature(editor.sheet, 'drawings')
  const { title, series } = await readChartNow(editor, drawing!.chart!)
  return [
    title,
    ...series.map(({ name, categories, values }) => `${name}: ${categories.map((one, at) => `${one} ${values[at]}`).join(', ')}`),
  ]
}

test('a chart calls its series and itself as their headings do now, in the saved file too', async () => {
  // A1:B3 gives one series, whose heading is also the title of the chart. A1:C3 gives two, and the
  // title stays empty.
  for (const [cells, names] of [
    ['A1:B3', ['Honorários', 'Honorários: May 10, June 20']],
    ['A1:C3', ['', 'Honorários: May 10, June 20', 'Costs: May 1, June 2']],
  ] as const) {
    const { editor, path } = await withChartOf(`${cells.replace(':', '')}.xlsx`, cells)
    await saveSheetsEditor(editor)
    // Opened before the heading is edited, so this file still says `Fees`, and the new name can
    // only come by way of the reference that was saved.
    const saved = await openSheetsEditor(desk, path)
    for (const one of [editor, saved]) {
      one.edit(workbook => editCells(workbook, one.sheet.id, [{ row: 0, column: 1, content: { value: 'Honorários' } }]))
      expect([cells, ...((await shownBy(one)) as string[])]).toEqual([cells, ...names])
    }
    // Some programs show what the file remembers.
    await saveSheetsEditor(saved)
    const again = await openSheetsEditor(desk, path)
    // Taken straight from the drawing, not through `readChartNow`: this is the title as the file
    // holds it, not one read anew from the cell.
    expect(again.book.feature(again.sheet, 'drawings')[0]!.chart!.title).toBe(names[0])
    for (const one of [editor, saved, again]) one.close()
  }
})

test('cells that a chart shows can be deleted: it remembers its names, and shows what is left', async () => {
  // Rows count from 0 and both ends are deleted. The points lie in rows 1 and 2, so deleting row 1
  // takes May and leaves June 20, and deleting 0 to 2 leaves no points at all.
  for (const [name, from, to, shown] of [
    ['headings', 0, 0, ['Fees', 'Fees: May 10, June 20']],
    ['some', 1, 1, ['Fees', 'Fees: June 20']],
    ['all', 0, 2, ['Fees', 'Fees: ']],
  ] as const) {
    const { editor, path } = await withChartOf(`${name}.xlsx`, 'A1:B3')
    await saveSheetsEditor(editor)
    const refusals: string[] = []
    const saved = await openSheetsEditor(desk, path, code => refusals.push(code))
    for (const one of [editor, saved]) {
      // From the first column to the last, so that whole rows are selected.
      one.select({ active: { row: from, column: 0 }, ranges: [{ startRow: from, endRow: to, startColumn: 0, endColumn: LAST_COLUMN }] })
      await deleteSelected(one)
      // Awaited before `refusals` is compared: a callback fills that array, and looking earlier
      // could miss a code.
      await one.calculation.accepted()
      expect([name, await shownBy(one), refusals]).toEqual([name, shown, []])
    }
    await saveSheetsEditor(saved)
    const again = await openSheetsEditor(desk, path)
    expect([name, await shownBy(again)]).toEqual([name, shown])
    for (const one of [editor, saved, again]) one.close()
  }
})

test('a chart that was deleted keeps nobody from deleting its cells', async () => {
  const { editor, path } = await withChartOf('deleted.xlsx', 'A1:B3')
  await saveSheetsEditor(editor)
  editor.close()
  const refusals: string[] = []
  const saved = await openSheetsEditor(desk, path, code => refusals.push(code))
  // The chart goes first, while the file still has it. If its references outlived it, deleting the
  // rows below could be refused.
  saved.edit(workbook => withFeature(workbook, saved.sheet.id, 'drawings', []))
  saved.select({ active: { row: 1, column: 0 }, ranges: [{ startRow: 0, endRow: 2, startColumn: 0, endColumn: LAST_COLUMN }] })
  await deleteSelected(saved)
  await saved.calculation.accepted()
  await saveSheetsEditor(saved)
  expect(refusals).toEqual([])
  const again = await openSheetsEditor(desk, path)
  expect(again.book.feature(again.sheet, 'drawings')).toEqual([])
  for (const one of [saved, again]) one.close()
})

test('a chart stays when the sheet goes that it reads, without its numbers', async () => {
  const { editor, path } = await withChartOf('sheet.xlsx', 'A1:B3')
  const [data, other] = editor.snapshot.workbook.sheets.map(({ id }) => id) as [string, string]
  // A drawing names its sheet itself, so `sheetId` has to change together with the list that it
  // lies in. Its references still point to the first sheet.
  const moved = editor.book.feature(editor.sheet, 'drawings').map(drawing => ({ ...drawing, sheetId: other }))
  editor.edit(workbook => withFeature(withFeature(workbook, other, 'drawings', moved), data, 'drawings', []))
  await saveSheetsEditor(editor)
  editor.close()
  const refusals: string[] = []
  const saved = await openSheetsEditor(desk, path, code => refusals.push(code))
  // The id comes from the first editor, so this counts on a sheet having the same id when its file
  // is opened again.
  await deleteSheet(saved, saved.book.sheet(data))
  await saved.calculation.accepted()
  await saveSheetsEditor(saved)
  const again = await openSheetsEditor(desk, path)
  expect([await shownBy(saved), await shownBy(again), refusals]).toEqual([['Fees', 'Fees: '], ['Fees', 'Fees: '], []])
  for (const one of [saved, again]) one.close()
})

test('a frame of a chart that is dragged takes along what lies beside it', async () => {
  // Places count as in `referencesOf`: 0 is the categories, 1 the fees, 2 the costs. B2:B4 makes
  // the series one row longer, so A2:A3 and C2:C3 grow to row 4 as well and July appears in both.
  // A3:A5 still overlaps the old rows, so the headings in row 1 keep naming the series.
  for (const [place, area, shown] of [
    // Longer: the other series and their categories too.
    [1, 'B2:B4', ['', 'Fees: May 10, June 20, July 30', 'Costs: May 1, June 2, July 3']],
    [0, 'A3:A5', ['', 'Fees: June 20, July 30, August 40', 'Costs: June 2, July 3, August 4']],
    // Aside: only this series, with its name.
    [2, 'D2:D3', ['', 'Fees: May 10, June 20', 'Taxes: May 5, June 6']],
  ] as const) {
    const { editor } = await withChartOf(`${area.replace(':', '')}.xlsx`, 'A1:C3')
    await moveChartCells(editor, 'new', place, parseA1Area(area)!)
    expect([area, ...((await shownBy(editor)) as string[])]).toEqual([area, ...shown])
    editor.close()
  }
  // With one series the title refers to the same heading as the name. Moving from B to D therefore
  // changes both to `Taxes`, and the file has to keep both.
  const { editor, path } = await withChartOf('alone.xlsx', 'A1:B3')
  await moveChartCells(editor, 'new', 1, parseA1Area('D2:D3')!)
  await saveSheetsEditor(editor)
  expect(await shownBy(await openSheetsEditor(desk, path))).toEqual(['Taxes', 'Taxes: May 5, June 6'])
  editor.close()
})

test('charts of the newer kinds show what their cells hold, and nothing that happens to them keeps a workbook from being saved', async () => {
  // `ptCount` is fixed, so this takes lists of two.
  const level = (values: readonly (string | number)[]): string =>
    `<cx:lvl ptCount="2">${values.map((value, at) => `<cx:pt idx="${at}">${value}</cx:pt>`).join('')}</cx:lvl>`
  // The remembered numbers are 1 and 2, while the cells hold 10 and 20. So the values expected
  // below prove that the cells were read.
  const data = `<cx:strDim><cx:f>Fees!$A$1:$A$2</cx:f>${level(['May', 'June'])}</cx:strDim><cx:numDim><cx:f>Fees!$B$1:$B$2</cx:f>${level([1, 2])}</cx:numDim>`
  const frame = '<xdr:graphicFrame><a:graphic><a:graphicData><cx:chart r:id="c"/></a:graphicData></a:graphic></xdr:graphicFrame>'
  // One number serves as column and row: the frame runs from 3, 3 to 9, 9.
  const marker = (name: string, at: number): string => `<xdr:${name}><xdr:col>${at}</xdr:col><xdr:row>${at}</xdr:row></xdr:${name}>`
  const cells = [10, 20].map((fee, at) => `<row r="${at + 1}"><c r="B${at + 1}"><v>${fee}</v></c></row>`).join('')
  const bytes = await buildXlsx({
    sheets: { Fees: `<sheetData>${cells}</sheetData><drawing r:id="d"/>` },
    parts: {
      'xl/worksheets/_rels/sheet1.xml.rels': relationshipsXml(['d', 'drawing', '../drawings/drawing1.xml']),
      'xl/drawings/drawing1.xml': `<xdr:wsDr><xdr:twoCellAnchor>${marker('from', 3)}${marker('to', 9)}${frame}</xdr:twoCellAnchor></xdr:wsDr>`,
      'xl/drawings/_rels/drawing1.xml.rels': relationshipsXml(['c', 'chartEx', '../charts/chartEx1.xml']),
      'xl/charts/chartEx1.xml': `<cx:chartSpace><cx:chartData><cx:data id="0">${data}</cx:data></cx:chartData><cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="waterfall"><cx:dataId val="0"/></cx:series></cx:plotAreaRegion></cx:plotArea></cx:chart></cx:chartSpace>`,
    },
  })
  const path = desk.file('waterfall.xlsx', bytes)
  const editor = await openSheetsEditor(desk, path)
  // Looks the drawing up anew at each call, as an edit can replace it.
  const drawing = (): Drawing & { chart: ChartInfo } => editor.book.feature(editor.sheet, 'drawings')[0] as Drawing & { chart: ChartInfo }
  expect((await readChartNow(editor, drawing().chart)).series[0]!.values).toEqual([10, 20])
  // `toBe` asks for the very same object: `withChart` leaves a chart of this kind as it is, even
  // for a new title.
  expect(withChart(drawing(), { ...drawing().chart, title: 'Account' })).toBe(drawing())
  editor.select({ active: { row: 0, column: 1 }, ranges: [{ startRow: 0, startColumn: 1, endRow: 0, endColumn: 1 }] })
  // Column B holds the values of the chart. Saving has to succeed once with the chart whose cells
  // are gone, and once more after the chart itself is removed.
  await deleteSelected(editor, 'columns')
  await saveSheetsEditor(editor)
  editor.edit(workbook => withFeature(workbook, editor.sheet.id, 'drawings', []))
  await saveSheetsEditor(editor)
  expect((await openSheetsEditor(desk, path)).book.feature(editor.sheet, 'drawings')).toEqual([])
})
