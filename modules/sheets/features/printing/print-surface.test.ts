/*
 * Opens small workbooks built in memory on one shared fake desk, then checks the SVG that
 * PrintSurface draws or the area that printedArea finds. The helpers at the end follow the path of
 * a real printout: line sizes, then the printed area, then a surface, then one drawn page, whose
 * markup is searched with regular expressions. Text widths come from fake measures that give the
 * same width for every text, so the expected columns and positions can be worked out by hand. The
 * desk and the stubbed browser globals are shared by all tests and undone after the last.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx, relationshipsXml } from '../../../../test/fakes/xlsx'
import type { TextMeasure } from '../../grid/text-measure'
import { sheetLines } from '../../grid/sheet-lines'
import { withFeature } from '../../model/edits/features'
import type { SheetsEditor } from '../../editor/sheets-editor'
import { editCells } from '../../model/edits/cells'
import { chartOfCells } from '../drawings/charts/chart-of-cells'
import { PrintSurface } from './print-surface'
import { printedArea } from './printed-area'

let desk: SheetsDesk
beforeAll(async () => {
  // These globals stand in for what a browser would provide. They are set before the desk is
  // opened and stay until all tests are done.
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => ({ measureText: () => ({ width: 10 }) }) }) })
  vi.stubGlobal('getComputedStyle', () => ({ fontFamily: 'Arial' }))
  vi.stubGlobal('Path2D', class {})
  desk = await openSheetsDesk()
})
afterAll(async () => {
  vi.unstubAllGlobals()
  await desk.dispose()
})

test('repeated rows stand below the letters of the columns on every page', async () => {
  const rows = Array.from({ length: 60 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>Text ${at + 1}</v></c></row>`)
  const editor = await openSheetsEditor(desk, desk.file('long.xlsx', await buildXlsx({ sheets: { Long: rows.join('') } })))
  const { id } = editor.sheet
  editor.edit(workbook => withFeature(workbook, id, 'page', { printTitles: '1:1', printHeadings: true }))
  // Pages count from 0, so this is the second one. The first page begins with row 1 itself and
  // would have no separate block of repeated rows.
  const texts = await textsOnPage(editor, 1)
  expect(texts.filter(text => text === 'A')).toHaveLength(1)
  // The order is that of painting: the cells of the repeated block, then its column letters, then
  // its row numbers. A second "A" would mean that the block below had drawn the letters again.
  expect(texts.slice(0, 3)).toEqual(['Text 1', 'A', '1'])
})

test('a chart that begins at the end of the repeated rows is not drawn on all pages', async () => {
  const rows = Array.from({ length: 120 }, (_, at) => `<row r="${at + 1}"><c r="A${at + 1}"><v>${at}</v></c></row>`)
  const editor = await openSheetsEditor(desk, desk.file('repeated.xlsx', await buildXlsx({ sheets: { Long: rows.join('') } })))
  const { id: sheetId } = editor.sheet
  const chart = { ...(await chartOfCells(editor, 'column', 'Series'))!, title: 'Fees' }
  const anchor = { fromRow: 0, fromColumn: 2, fromColumnOffset: 0, toRow: 12, toColumn: 6, toRowOffset: 0, toColumnOffset: 0 }
  // Draws the second page with the chart moved down by so many EMU, of which 9525 make a pixel.
  // The chart ends at row 12, far above the rows of that page, so its title can only come from the
  // repeated first row.
  const shownAt = async (fromRowOffset: number): Promise<boolean> => {
    const drawing = { id: 'new', sheetId, kind: 'chart' as const, chart, anchor: { ...anchor, fromRowOffset } }
    editor.edit(workbook => withFeature(withFeature(workbook, sheetId, 'page', { printTitles: '1:1' }), sheetId, 'drawings', [drawing]))
    return (await textsOnPage(editor, 1)).includes('Fees')
  }
  // The repeated row is 20 pixels high. From offset 0 the chart covers all of it. From 19.5 only
  // half a pixel is left, less than the whole pixel that a drawing must reach into a block.
  expect([await shownAt(0), await shownAt(9525 * 19.5)]).toEqual([true, false])
})

test('charts on paper show what their cells hold now, and take no more cells than they cover', async () => {
  const rows = '<row r="1"><c r="A1"><v>10</v></c></row><row r="2"><c r="A2"><v>20</v></c></row>'
  const editor = await openSheetsEditor(desk, desk.file('chart.xlsx', await buildXlsx({ sheets: { Fees: rows } })))
  const { id: sheetId } = editor.sheet
  editor.select({ active: { row: 0, column: 0 }, ranges: [{ startRow: 0, endRow: 1, startColumn: 0, endColumn: 0 }] })
  const chart = (await chartOfCells(editor, 'column', 'Series'))!
  const anchor = {
    fromRow: 3,
    fromColumn: 0,
    fromRowOffset: 0,
    fromColumnOffset: 0,
    toRow: 12,
    toColumn: 5,
    toRowOffset: 0,
    toColumnOffset: 0,
  }
  editor.edit(workbook => withFeature(workbook, sheetId, 'drawings', [{ id: 'new', sheetId, kind: 'chart', chart, anchor }]))
  // The cell changes after the chart was made, so a chart that kept its first values of 10 and 20
  // would be caught.
  editor.edit(workbook => editCells(workbook, sheetId, [{ row: 1, column: 0, content: { value: 900 } }]))
  // A label of the value axis, which only appears once the axis has to reach up to 900.
  expect(await textsOnPage(editor, 0)).toContain('800')
  const measure = { width: () => 10 } as unknown as TextMeasure
  const area = await printedArea(editor, editor.sheet, sheetLines(editor.book, editor.sheet, { digitPx: 7 }), measure)
  // The anchor ends at row 12 and column 5 with offsets of 0, so it only touches them: the last
  // ones covered are 11 and 4.
  expect(area).toMatchObject({ endRow: 11, endColumn: 4 })
})

test('a text that runs on over empty cells is printed to its end', async () => {
  const text = (address: string, style = 0): string => `<c r="${address}" s="${style}" t="str"><v>Claims</v></c>`
  const styles =
    '<fonts count="1"><font/></fonts><fills count="1"><fill/></fills><borders count="1"><border/></borders><cellXfs count="2"><xf><alignment horizontal="general"/></xf><xf applyAlignment="1"><alignment wrapText="1"/></xf></cellXfs>'
  // Gives the last printed column for a first row made of these cells.
  const reach = async (row: string): Promise<number> => {
    const editor = await openSheetsEditor(
      desk,
      desk.file('wide.xlsx', await buildXlsx({ sheets: { A: `<row r="1">${row}</row>` }, styles })),
    )
    // Every text is 150 pixels wide, while a column has 64. From A1 it runs past B, which ends at
    // 128, and stops within C, which ends at 192.
    const measure = { width: () => 150, heights: () => ({ ascent: 10, descent: 4 }) } as unknown as TextMeasure
    const lines = sheetLines(editor.book, editor.sheet, { digitPx: 7 })
    return (await printedArea(editor, editor.sheet, lines, measure)).endColumn
  }
  // The lone text reaches column 2. Wrapped, it stays in its own column. In the third row only the
  // last text counts, and as that one wraps, the area ends at column 1.
  expect([await reach(text('A1')), await reach(text('A1', 1)), await reach(text('A1') + text('B1', 1))]).toEqual([2, 0, 1])
})

test('a text in the middle covers no neighbour, though there is room for it on its other side', async () => {
  const row = '<c r="A1" t="str"><v>Share</v></c><c r="B1" s="1" t="str"><v>Number of hires</v></c>'
  const styles =
    '<fonts count="1"><font/></fonts><fills count="1"><fill/></fills><borders count="1"><border/></borders><cellXfs count="2"><xf/><xf applyAlignment="1"><alignment horizontal="center"/></xf></cellXfs>'
  const file = await buildXlsx({ sheets: { A: `<row r="1">${row}</row>` }, styles })
  const editor = await openSheetsEditor(desk, desk.file('centred.xlsx', file))
  const svg = await drawnPage(editor, 0, 100)
  // Takes the left edge of the clip path and the x at which the text inside it begins.
  const [, clip, left] = /<path d="M ?([\d.]+)[^>]*><\/clipPath><g[^>]*><text[^>]* x="([\d.]+)"[^>]*>Number of hires</
    .exec(svg)!
    .map(Number)
  // A centred text of 100 pixels sticks out of its column of 64 on both sides. It has to begin
  // left of its clip, which cuts it off where the filled A1 stands.
  expect(clip).toBeGreaterThan(left!)
})

test('the links of cells work in a PDF, unless they lead to files of this computer or into the workbook', async () => {
  const text = (address: string): string => `<c r="${address}" t="str"><v>Link</v></c>`
  const formula = '<c r="A4" t="str"><f>HYPERLINK("mailto:ana@"&amp;"silva.example","Ana")</f><v>Ana</v></c>'
  const rows = [text('A1'), text('A2') + text('B2'), text('A3'), formula].map((cells, at) => `<row r="${at + 1}">${cells}</row>`)
  const links =
    '<hyperlinks><hyperlink ref="A1" r:id="rId1"/><hyperlink ref="A2" r:id="rId2"/><hyperlink ref="A3" location="A1"/></hyperlinks>'
  // A1 is merged with B1, so its link has to cover both cells.
  const sheet = `<sheetData>${rows.join('')}</sheetData><mergeCells><mergeCell ref="A1:B1"/></mergeCells>${links}`
  const rels = relationshipsXml(['rId1', 'hyperlink', 'https://court.example/?a&b'], ['rId2', 'hyperlink', 'file:///home/ana/costs.xlsx'])
  const file = await buildXlsx({ sheets: { A: sheet }, parts: { 'xl/worksheets/_rels/sheet1.xml.rels': rels } })
  const svg = await drawnPage(await openSheetsEditor(desk, desk.file('links.xlsx', file)), 0, 10)
  const found = Array.from(svg.matchAll(/<a href="([^"]*)"><rect x="(\d+)" y="(\d+)"/g), ([, ...link]) => link.join(' '))
  // The merged link gives two rectangles, at x 0 and 64. The file link in row 2 and the internal
  // one in row 3 are missing, and the address built by the formula in row 4 stands at y 60, below
  // three rows of 20 pixels.
  expect(found).toEqual(['https://court.example/?a&amp;b 0 0', 'https://court.example/?a&amp;b 64 0', 'mailto:ana@silva.example 0 60'])
})

/**
 * The texts in the order in which they were painted, which the first test relies on.
 */
async function textsOnPage(editor: SheetsEditor, page: number): Promise<(string | undefined)[]> {
  return [...(await drawnPage(editor, page, 10)).matchAll(/<text[^>]*>([^<]*)</g)].map(([, text]) => text)
}

/** All texts are as wide as that. */
async function drawnPage(editor: SheetsEditor, page: number, textWidth: number): Promise<string> {
  // Only the two methods that the drawing needs are there, hence the cast.
  const measure = { width: () => textWidth, heights: () => ({ ascent: 10, descent: 4 }) } as unknown as TextMeasure
  const lines = sheetLines(editor.book, editor.sheet, { digitPx: 7 })
  const surface = new PrintSurface({
    editor,
    sheet: editor.sheet,
    lines,
    measure,
    area: await printedArea(editor, editor.sheet, lines, measure),
    words: { fileName: '', sheetName: '', date: '', time: '' },
    hasLinks: true,
  })
  return (await surface.draw(page)).svg
}
