import { fileURLToPath } from 'node:url'
import { afterAll, expect, test } from 'vitest'
import { PAPER_STYLE, paperOf, sheetMarkup } from '../main/slides/painting'
import type { OwnDialogs } from '../runtime/dialogs'
import { createPrinting } from '../runtime/printing'
import { ENGLISH } from '../runtime/texts'
import { linesOfPdf, testPdfium } from './fakes/pdfium'

const fonts = fileURLToPath(new URL('../resources/fonts', import.meta.url))
const printing = createPrinting({
  name: 'Test Office',
  fonts,
  dialogs: {} as OwnDialogs,
  texts: () => ENGLISH,
  openPath: async () => undefined,
  looksAfterMs: [],
})
afterAll(() => printing.end())

test('notes that are longer than their sheet go on on the next one, and short ones take no other', async () => {
  const lines = Array.from({ length: 80 }, (_, at) => `Word${at + 1}.`)
  for (const isLandscape of [false, true]) {
    const options = { layout: 'notes', isLandscape } as const
    const paper = paperOf(16 / 9, options)
    const sheets = ['Short.', lines.join('\n'), 'Last.'].map(notes => sheetMarkup([{ svg: '<svg/>', notes }], 16 / 9, options))
    const html = `<!doctype html><style>@page { size: ${paper.width}in ${paper.height}in; margin: 0 }${PAPER_STYLE}</style>${sheets.join('')}`
    const pages = linesOfPdf(await testPdfium(), await printing.toPdf(html, { paper })).map(page => page.split(/\s+/))
    expect([pages[0], pages.at(-1)]).toEqual([['Short.'], ['Last.']])
    expect(pages.slice(1, -1).flat()).toEqual(lines)
  }
})
