// Reads and draws the page's document with PDFium, one request after the other.

import wasmUrl from '@embedpdf/pdfium/pdfium.wasm?url'
import { errorText } from '../../../common'
import { PdfLoadError, startPdfium } from '../../../main/pdf/pdfium'
import type { Answers, PdfRequest, WorkerAnswer } from './messages'
import { OpenPdf } from './open-pdf'
import { pngOf } from './scans'

const starting = fetch(wasmUrl)
  .then(response => response.arrayBuffer())
  .then(wasm => startPdfium(new Uint8Array(wasm)))
let pdf: OpenPdf | undefined

self.onmessage = async ({ data: request }: MessageEvent<PdfRequest>) => {
  let answer: WorkerAnswer
  try {
    answer = { ok: true, value: await carryOut(request) }
  } catch (error) {
    answer = { ok: false, message: errorText(error), ...(error instanceof PdfLoadError && { code: error.code }) }
  }
  const moved = answer.ok && answer.value instanceof ImageBitmap ? [answer.value] : []
  self.postMessage(answer, { transfer: moved })
}

async function carryOut(request: PdfRequest): Promise<Answers[keyof Answers]> {
  if (request.do === 'open') {
    const pdfium = await starting
    pdf?.close()
    pdf = undefined
    pdf = new OpenPdf(pdfium, request.bytes, request.password)
    return pdf.describe()
  }
  if (!pdf) throw new Error('no document is open')
  switch (request.do) {
    case 'draw':
      return createImageBitmap(pdf.draw(request.page, request.scale, request.hidden))
    case 'readText':
      return pdf.readText(request.page)
    case 'readLinks':
      return pdf.readLinks(request.page)
    case 'readFields':
      return pdf.readFields(request.page)
    case 'readNotes':
      return pdf.readNotes(request.from, request.to)
    case 'findInk':
      return pdf.findInk(request.page, request.rect)
    case 'listScans':
      return pdf.listScans(request.from, request.to)
    case 'drawScan':
      return pngOf(pdf.drawScan(request.page))
    case 'keepScan':
      return pdf.keepScan(request.page, request.scan)
    case 'find':
      return pdf.find(request.query, request.from, request.to)
  }
}
