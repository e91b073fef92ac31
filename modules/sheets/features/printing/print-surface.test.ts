import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openSheetsDesk, type SheetsDesk } from '../../../../test/fakes/sheets-desk'
import { openSheetsEditor } from '../../../../test/fakes/sheets-editor'
import { buildXlsx } from '../../../../test/fakes/xlsx'
import type { TextMeasure } from '../../grid/text-measure'
import { sheetLines } from '../../grid/sheet-lines'
import { withFeature } from '../../model/edits/features'
import { PrintSurface } from './print-surface'

let desk: SheetsDesk
beforeAll(async () => {
  vi.stubGlobal('document', { createElement: () => ({ getContext: () => ({ measureText: () => ({ width: 10 }) }) }) })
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
  const measure = { width: () => 10, heights: () => ({ ascent: 10, descent: 4 }) } as unknown as TextMeasure
  const lines = sheetLines(editor.book, editor.sheet, { digitPx: 7 })
  const surface = new PrintSurface({
    editor,
    sheet: editor.sheet,
    lines,
    measure,
    words: { fileName: '', sheetName: '', date: '', time: '' },
  })
  const { svg } = await surface.draw(1)
  const texts = [...svg.matchAll(/<text[^>]*>([^<]*)</g)].map(([, text]) => text)
  expect(texts.filter(text => text === 'A')).toHaveLength(1)
  expect(texts.slice(0, 3)).toEqual(['Text 1', 'A', '1'])
})
