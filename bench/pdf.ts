// Reading a PDF of 1,000 pages in the real program: until its first page is there, until a page far away is there, and what a frame takes
// while somebody scrolls; beside PDFium alone, as it starts, opens the document and draws one page of the same size.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Frame } from 'playwright-core'
import { startInstalledPdfium } from '../main/pdf/installed-pdfium'
import { withPdfDocument, type Pdfium } from '../main/pdf/pdfium'
import { lines, pdfBytes } from '../test/fakes/pdf'
import { createFolder, removeFolder, startProgram } from '../test/fakes/program'
import { measure, median, row } from '../tools/measure'

const PAGES = 1_000
const JUMPS = 15
const FRAMES = 120
const WORDS = 'the seller shall deliver to the buyer all documents that relate to said property within thirty days after notice'
/** Of a page of 600 by 800 points at 100 %. */
const SIZE_PX = [800, 1067] as const

export async function bench(): Promise<void> {
  const folder = createFolder()
  const file = join(folder, 'Long.pdf')
  const pdf = pdfBytes(Array.from({ length: PAGES }, (_, page) => lines(50, 740, Array<string>(48).fill(`${page + 1} ${WORDS}`), 9, 14)))
  writeFileSync(file, pdf)
  const opening = await measure(async () => drawPage(await startInstalledPdfium(), pdf, 0))
  const pdfium = await startInstalledPdfium()
  const page = await measure(async () => drawPage(pdfium, pdf, PAGES / 2))

  const program = await startProgram({ userData: join(folder, 'user'), arguments: [file] })
  const frame = await program.page('pdf')
  await frame.locator('.pdf-sheet canvas[data-drawn]').first().waitFor()
  const first = await frame.evaluate(() => performance.now())
  const jumps: number[] = []
  for (let jump = 0; jump < JUMPS; jump++) jumps.push(await jumpTo(frame, ((jump * 7) % JUMPS) / JUMPS))
  const frames = await frame.evaluate(scroll, FRAMES)
  await program.stop()
  await removeFolder(folder)
  row('PDFium starts, opens and draws a page', opening)
  row('the first page, from the start of its tab', first, opening)
  row('PDFium opens and draws a page', page)
  row('a page far away', median(jumps), page, 5)
  row('a frame while scrolling', median(frames))
  row('the longest one', Math.max(...frames))
}

function drawPage(pdfium: Pdfium, pdf: Uint8Array, index: number): void {
  withPdfDocument(pdfium, pdf, doc => {
    const page = pdfium.FPDF_LoadPage(doc, index)
    const bitmap = pdfium.FPDFBitmap_Create(...SIZE_PX, 0)
    pdfium.FPDF_RenderPageBitmap(bitmap, page, 0, 0, ...SIZE_PX, 0, 0)
    pdfium.FPDFBitmap_Destroy(bitmap)
    pdfium.FPDF_ClosePage(page)
  })
}

/** `part` is that of the document. */
async function jumpTo(frame: Frame, part: number): Promise<number> {
  return frame.evaluate(async place => {
    const column = document.querySelector('.pdf-column')!
    const started = performance.now()
    column.scrollTop = column.scrollHeight * place
    const middle = column.getBoundingClientRect().height / 2
    while (
      ![...column.querySelectorAll('.pdf-sheet')].some(sheet => {
        const { top, bottom } = sheet.getBoundingClientRect()
        return top <= middle && bottom >= middle && sheet.querySelector('canvas[data-drawn]')
      })
    ) {
      await new Promise(requestAnimationFrame)
    }
    return performance.now() - started
  }, part)
}

/** Runs in the page: a third of the window in each frame. */
async function scroll(count: number): Promise<number[]> {
  const column = document.querySelector('.pdf-column')!
  const times: number[] = []
  let last = await new Promise(requestAnimationFrame)
  for (let at = 0; at < count; at++) {
    column.scrollTop += column.clientHeight / 3
    const now = await new Promise(requestAnimationFrame)
    times.push(now - last)
    last = now
  }
  return times
}
