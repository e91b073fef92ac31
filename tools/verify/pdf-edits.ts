// Edits inside of PDF pages change what they say and nothing else: words are replaced in many documents, and programs of others read and
// draw them before and after.

import { spawnSync } from 'node:child_process'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { applySaveRequest } from '../../main/pdf/edit'
import type { PdfRect, PdfTextEdit } from '../../main/pdf/edit/channels'
import { readUtf16, withAlloc, withPdfDocument, type Pdfium } from '../../main/pdf/pdfium'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { testPdfTools } from '../../test/fakes/pdfium'
import { differingPixels } from '../drawn/differing-pixels'
import { pdfPictures } from '../readers/pdf-pictures'

const DOTS_PER_INCH = 72
const PAGES = 2
/** Of a page, beside the edited lines: letters lie a hair's breadth away when a page is written anew. */
const MOST_DIFFERENT = 0.001
/** Around an edited line, and to the right of it without end. */
const MARGIN_PT = 5
/** They cannot be opened without a password, or saved with one. */
const PROTECTED = /^(?:encrypted|broken)/
/** Letters that hardly a font of these documents has. */
const FOREIGN = 'Żółw'

interface EditedLine {
  edit: PdfTextEdit
  /** Of the page as it is shown. */
  pageHeight: number
}

export async function verify(): Promise<string[]> {
  const tools = await testPdfTools()
  const problems: string[] = []
  let [applied, skipped] = [0, 0]
  for (const name of corpusFiles('pdf', /\.pdf$/).filter(file => !PROTECTED.test(file))) {
    const bytes = readCorpusFile('pdf', name)
    for (const word of [undefined, FOREIGN]) {
      const lines = editedLines(tools.pdfium, bytes, word)
      if (lines.length === 0) continue
      const textEdits = lines.map(({ edit }) => edit)
      try {
        const saved = await applySaveRequest(bytes, { path: '', formValues: [], markups: [], textEdits }, { nowMs: 0 }, tools)
        const refused = saved.skippedTextEdits?.length ?? 0
        applied += lines.length - refused
        skipped += refused
        problems.push(...(await problemsOf(bytes, saved.bytes, lines)).map(problem => `${name}: ${problem}`))
      } catch (error) {
        problems.push(`${name}: ${String(error)}`)
      }
    }
  }
  console.log(`  ${applied} lines were changed, ${skipped} refused`)
  return problems
}

async function problemsOf(before: Uint8Array, after: Uint8Array, lines: readonly EditedLine[]): Promise<string[]> {
  const problems: string[] = []
  if (structureOf(after) > structureOf(before)) problems.push('qpdf finds its structure damaged')
  const [old, saved] = [before, after].map(pdf => pdfPictures(pdf, DOTS_PER_INCH, { most: PAGES }))
  for (const page of new Set(lines.map(({ edit }) => edit.pageIndex))) {
    const onPage = lines.filter(({ edit }) => edit.pageIndex === page)
    const [one, other] = await Promise.all([old, saved].map(pictures => withoutLines(pictures![page]!, onPage)))
    const { share } = await differingPixels(one!, other!)
    if (share > MOST_DIFFERENT) problems.push(`${(100 * share).toFixed(2)} % of page ${page + 1} differ beside the changed lines`)
  }
  return problems
}

/** 0 for a sound file, 3 for one with warnings, 2 for a damaged one. */
function structureOf(pdf: Uint8Array): number {
  const { status } = spawnSync('qpdf', ['--check', '-'], { input: pdf })
  return [0, 3, 2].indexOf(status ?? 2)
}

async function withoutLines(picture: Uint8Array, lines: readonly EditedLine[]): Promise<Uint8Array> {
  const image = await loadImage(picture)
  const context = createCanvas(image.width, image.height).getContext('2d')
  context.drawImage(image, 0, 0)
  context.fillStyle = 'white'
  for (const { edit, pageHeight } of lines) {
    const [left, bottom, , top] = edit.rect
    context.fillRect(left - MARGIN_PT, pageHeight - top - MARGIN_PT, image.width, top - bottom + 2 * MARGIN_PT)
  }
  return context.canvas.toBuffer('image/png')
}

/** The first, the middle and the last line of upright pages, in which one word becomes `word`, or else another word of the line. */
function editedLines(pdfium: Pdfium, bytes: Uint8Array, word?: string): EditedLine[] {
  return withPdfDocument(pdfium, bytes, doc =>
    Array.from({ length: Math.min(PAGES, pdfium.FPDF_GetPageCount(doc)) }, (_, pageIndex) => {
      const page = pdfium.FPDF_LoadPage(doc, pageIndex)
      const pageHeight = pdfium.FPDF_GetPageHeightF(page)
      const found = pdfium.FPDFPage_GetRotation(page) === 0 ? linesOf(pdfium, page).filter(({ text }) => /\p{L}{3}/u.test(text)) : []
      pdfium.FPDF_ClosePage(page)
      const chosen = new Set([found[0], found[found.length >> 1], found.at(-1)])
      return [...chosen].flatMap(line => {
        if (!line) return []
        const words = line.text.split(' ')
        const at = words.length >> 1
        words[at] = word ?? words.find((other, place) => place !== at && other.length > 2) ?? words[at]!
        const fontSize = line.rect[3] - line.rect[1]
        return { edit: { pageIndex, oldText: line.text, newText: words.join(' '), rect: line.rect, fontSize }, pageHeight }
      })
    }).flat(),
  )
}

function linesOf(pdfium: Pdfium, page: number): { text: string; rect: PdfRect }[] {
  const textPage = pdfium.FPDFText_LoadPage(page)
  const lines = withAlloc(pdfium, 32, place =>
    Array.from({ length: pdfium.FPDFText_CountRects(textPage, 0, -1) }, (_, at) => {
      pdfium.FPDFText_GetRect(textPage, at, place, place + 8, place + 16, place + 24)
      const [left, top, right, bottom] = [...pdfium.memory.HEAPF64.subarray(place >> 3, (place >> 3) + 4)] as PdfRect
      const text = readUtf16(
        pdfium,
        (buffer, size) => 2 * pdfium.FPDFText_GetBoundedText(textPage, left, top, right, bottom, buffer, size / 2),
      )
      return { text: text.trim(), rect: [left, bottom, right, top] as PdfRect }
    }),
  )
  pdfium.FPDFText_ClosePage(textPage)
  return lines.filter(({ text }) => !/[\r\n]/.test(text))
}
