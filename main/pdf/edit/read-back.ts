// Another reader than the one that wrote the file opens it, before it replaces the user's.
//
// Pages that nobody has changed are drawn by the very objects that were read, and `open-document.ts` has seen to it that these were read
// whole. So their words are compared on two of them only.

import { PDFDict, PDFHexString, PDFName, type PDFObject, type PDFPage } from '@pdfme/pdf-lib'
import { UnsoundFileError } from '../../../common'
import { readEntry, withAlloc, withPdfDocument, type Pdfium } from '../pdfium'
import { lostLetters } from './lost-letters'

/** What a comment says, what a field holds, and which box is ticked. */
const WORDS = ['Contents', 'V', 'AS']
/**
 * As each save writes texts. Readers differ over all others, such as those in older encodings, with a piece of a letter at the end, or with
 * the name of a language in them, which an escape character begins.
 */
const UTF_16 = /^feff(?:(?!001b)[\da-f]{4})*$/i
/** And over the letters of names. */
const PLAIN_NAME = /^[ -~]*$/

export interface WrittenPages {
  /** In their order. */
  pages: readonly PDFPage[]
  /** Where a page stood in the document before. */
  placeBefore: (page: PDFPage) => number
  /** Which of them, by their places before, have other marks, entries or drawings. */
  changed: ReadonlySet<number>
  /** Words that the user has taken from a page. */
  wordsTaken: (placeBefore: number) => string
}

/** Throws when the file would lose something. */
export function readBack(pdfium: Pdfium, before: Uint8Array, after: Uint8Array, written: WrittenPages): void {
  const { pages, placeBefore, changed, wordsTaken } = written
  withPdfDocument(pdfium, after, doc => {
    const count = pdfium.FPDF_GetPageCount(doc)
    if (count !== pages.length) throw new UnsoundFileError('incomplete', `${count} pages instead of ${pages.length}`)
    const samples = [count >> 1, count - 1]
    const looked = [...pages.entries()].filter(([at, page]) => changed.has(placeBefore(page)) || samples.includes(at))
    withPdfDocument(pdfium, before, old => {
      for (const [at, page] of looked) {
        const place = placeBefore(page)
        const lost = lostLetters(lettersOf(pdfium, old, place), lettersOf(pdfium, doc, at) + wordsTaken(place))
        if (lost) throw new UnsoundFileError('incomplete', `page ${at + 1} has lost ${JSON.stringify(lost.slice(0, 50))}`)
      }
    })
    for (const [at, page] of looked) if (changed.has(placeBefore(page))) compareAnnotations(pdfium, doc, at, page)
  })
}

/** Empty for a page that cannot be read. */
function lettersOf(pdfium: Pdfium, doc: number, index: number): string {
  const page = pdfium.FPDF_LoadPage(doc, index)
  if (page === 0) return ''
  const text = pdfium.FPDFText_LoadPage(page)
  try {
    return text === 0 ? '' : readLetters(pdfium, text)
  } finally {
    if (text !== 0) pdfium.FPDFText_ClosePage(text)
    pdfium.FPDF_ClosePage(page)
  }
}

function readLetters(pdfium: Pdfium, textPage: number): string {
  const count = Math.max(0, pdfium.FPDFText_CountChars(textPage))
  return withAlloc(pdfium, 2 * count + 2, buffer => {
    const length = pdfium.FPDFText_GetText(textPage, 0, count, buffer)
    return new TextDecoder('utf-16le').decode(pdfium.memory.HEAPU8.slice(buffer, buffer + 2 * length))
  })
}

function compareAnnotations(pdfium: Pdfium, doc: number, index: number, { doc: { context }, node }: PDFPage): void {
  const expected = node.Annots()?.asArray() ?? []
  const page = pdfium.FPDF_LoadPage(doc, index)
  try {
    const fail = (what: string): never => {
      throw new UnsoundFileError('incomplete', `page ${index + 1}: ${what}`)
    }
    if (pdfium.FPDFPage_GetAnnotCount(page) !== expected.length) fail('marks are missing')
    for (const [at, ref] of expected.entries()) {
      const dict = context.lookup(ref)
      if (!(dict instanceof PDFDict)) continue
      const annotation = pdfium.FPDFPage_GetAnnot(page, at)
      if (annotation === 0) fail('a mark is missing')
      try {
        for (const name of WORDS) {
          const wanted = plainText(dict.lookup(PDFName.of(name)))
          if (wanted !== undefined && readEntry(pdfium, annotation, name) !== wanted) fail(`${name} of a mark is another`)
        }
      } finally {
        pdfium.FPDFPage_CloseAnnot(annotation)
      }
    }
  } finally {
    pdfium.FPDF_ClosePage(page)
  }
}

/** As readers see it: half a letter of two units is U+FFFD, and a mark of the byte order is none of the letters. */
function plainText(value: PDFObject | undefined): string | undefined {
  if (value instanceof PDFName) return PLAIN_NAME.test(value.decodeText()) ? value.decodeText() : undefined
  if (!(value instanceof PDFHexString && UTF_16.test(value.asString()))) return undefined
  return new TextDecoder('utf-16be').decode(value.asBytes()).replace(/^\uFEFF/, '')
}
