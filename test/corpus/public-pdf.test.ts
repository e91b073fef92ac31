// A few of the public PDF files, for what each has brought out: whatever people change in them, the new file has the other words still.
// `npm run verify public` has other programs read them all.

import { expect, test } from 'vitest'
import { lostLetters } from '../../main/pdf/edit'
import type { Pdfium } from '../../main/pdf/pdfium'
import { OpenPdf } from '../../modules/pdf/engine/open-pdf'
import { changedPdfs } from '../fakes/pdf-changes'
import { testPdfium, testPdfTools } from '../fakes/pdfium'
import { corpusFiles, readCorpusFile } from './files'

const DOCUMENTS: Record<string, string> = {
  'pdf.js__PDFBOX-4352-0.pdf': 'a lock that locks nothing',
  'pdf.js__issue5334.pdf': 'a catalog without its kind',
  'qpdf__catalgg.pdf': 'a catalog of another kind',
  'pdf.js__issue21436.pdf': 'a catalog that names a page and no tree of them',
  'qpdf__deep-pages.pdf': 'a tree of pages that is very deep',
  'pdf.js__issue6069.pdf': 'nothing behind the word "startxref"',
  'pdf.js__poppler-85140-0.pdf': 'a file without that word',
  'qpdf__append-page-content-damaged.pdf': 'another word behind it',
  'qpdf__bad-token-startxref.pdf': 'a bracket behind it',
  'qpdf__bad17.pdf': 'a name without a value in the trailer',
  'qpdf__bad18.pdf': 'a bracket in the trailer',
  'qpdf__form-xobjects-some-resources1.pdf': 'drawings that use the fonts of their page',
}

const known = new Set(corpusFiles('public/pdf', /\.pdf$/))

test.for(Object.entries(DOCUMENTS).filter(([name]) => known.has(name)))('%s, %s', async ([name]) => {
  const pdfium = await testPdfium()
  const bytes = readCorpusFile('public/pdf', name)
  const before = textsOf(pdfium, bytes)
  const names: string[] = []
  for await (const { change, bytes: saved, refusal } of changedPdfs(bytes, testPdfTools)) {
    const { written = '', taken = '', deletedPage } = change
    expect(refusal, change.name).toBeUndefined()
    names.push(change.name)
    const wanted = before.filter((_, page) => page !== deletedPage)
    const found = textsOf(pdfium, saved!)
    expect(found, change.name).toHaveLength(wanted.length)
    const lost = wanted.map((text, page) => lostLetters(page === 0 ? text + written : text, found[page]! + taken))
    expect(lost.join(''), change.name).toBe('')
  }
  expect(names).toEqual(expect.arrayContaining(['a note', 'a turned page']))
})

function textsOf(pdfium: Pdfium, bytes: Uint8Array): string[] {
  const pdf = new OpenPdf(pdfium, bytes, undefined)
  try {
    return Array.from(pdf.describe().pages, (_, page) => pdf.readText(page).text)
  } finally {
    pdf.close()
  }
}
