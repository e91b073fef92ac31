// PDF files turned into Word documents, which an office program of others prints again: both side by side, and what can be copied out of
// them.

import { installedFonts } from '../../main/fonts/system'
import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import { extractIrDocument } from '../../main/pdf/layout'
import { rebuildDocx } from '../../main/pdf/to-docx'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { compareDrawn, type DrawnTwice } from '../drawn/compare-drawn'
import { CONTRACT_LOOKS, contractMarkup } from '../readers/contracts'
import type { Office } from '../readers/office'
import { pdfText, sharedOrder } from '../readers/reading-order'
import { FONT_PLACES } from '../../test/fakes/font-places'

/** Of the text of all documents, in stretches of three words. */
const LEAST_TEXT = 0.9
const WORST = 10
/** Broken, with a password, or hundreds of pages. */
const LEFT_OUT = /^broken|encrypted|book-117|table-huge/

export async function verify(office: Office): Promise<string[]> {
  const pdfium = await startInstalledPdfium()
  const fonts = installedFonts(FONT_PLACES)
  const problems: string[] = []
  const texts: { name: string; found: number; all: number }[] = []
  async function* documents(): AsyncGenerator<DrawnTwice> {
    for await (const { name, pdf } of sources(office)) {
      try {
        const { bytes } = await rebuildDocx(await extractIrDocument(pdf, { pdfium }), { fonts })
        const ours = (await office.print(bytes, 'docx')).pdf
        texts.push({ name, ...sharedOrder(pdfText(pdf), pdfText(ours)) })
        yield { name, ours, theirs: pdf }
      } catch (error) {
        problems.push(`${name}: ${String(error)}`)
      }
    }
  }
  await compareDrawn('pdf-to-docx', documents())
  const sum = (field: 'found' | 'all') => texts.reduce((total, text) => total + text[field], 0)
  const share = sum('found') / Math.max(1, sum('all'))
  const missing = ({ found, all }: (typeof texts)[number]) => all - found
  const worst = texts.toSorted((a, b) => missing(b) - missing(a)).slice(0, WORST)
  console.log(
    `  Of the text ${percent(share)}; missing most: ${worst.map(text => `${text.name} (${missing(text)} of ${text.all})`).join(', ')}`,
  )
  if (share < LEAST_TEXT) problems.push(`only ${percent(share)} of the text`)
  return problems
}

/** Contracts and documents as the office program prints them, then PDF files of all kinds. */
async function* sources(office: Office): AsyncGenerator<{ name: string; pdf: Uint8Array }> {
  const encoder = new TextEncoder()
  for (const [index, look] of CONTRACT_LOOKS.entries()) {
    yield { name: `contract ${index + 1}`, pdf: (await office.print(encoder.encode(contractMarkup(look)), 'fodt')).pdf }
  }
  for (const name of corpusFiles('docx', /\.docx$/).filter(each => !LEFT_OUT.test(each))) {
    yield { name, pdf: (await office.print(readCorpusFile('docx', name), 'docx')).pdf }
  }
  for (const name of corpusFiles('pdf', /\.pdf$/).filter(each => !LEFT_OUT.test(each))) yield { name, pdf: readCorpusFile('pdf', name) }
}

function percent(share: number): string {
  return `${(share * 100).toFixed(1)} %`
}
