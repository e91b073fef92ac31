// Reads and draws the page's document with PDFium, one request after the other.

import { errorText } from '../../../common'
import { PdfLoadError, lendFonts, startPdfium } from '../../../main/pdf/pdfium'
import { DocumentOwner } from './document-owner'
import type { Answers, PdfRequest, WorkerAnswer } from './messages'
import type { OpenPdf } from './open-pdf'
import { pngOf } from './scans'

let begin: (pdfium: WebAssembly.Module) => void
const compiled = new Promise<WebAssembly.Module>(resolve => (begin = resolve))
/** Some text of the document cannot be shown: no font has its letters. */
let lacksLetters = false
const owner = new DocumentOwner(async () => lendFonts(await startPdfium(await compiled), { own: readFont, installed }))

/** The page sends PDFium itself first. */
self.onmessage = ({ data }: MessageEvent<PdfRequest | WebAssembly.Module>) => {
  if (data instanceof WebAssembly.Module) begin(data)
  else void answer(data)
}

function installed(name: string, letters: string): Uint8Array | undefined {
  const font = readFont(`installed/${encodeURIComponent(name)}?letters=${encodeURIComponent(letters)}`)
  if (!font && letters !== '') lacksLetters = true
  return font
}

/** PDFium wants the font at once, in the middle of a page. */
function readFont(name: string): Uint8Array | undefined {
  const request = new XMLHttpRequest()
  request.open('GET', `/fonts/${name}`, false)
  request.responseType = 'arraybuffer'
  request.send()
  return request.status === 200 ? new Uint8Array(request.response as ArrayBuffer) : undefined
}

async function answer(request: PdfRequest): Promise<void> {
  let result: WorkerAnswer
  try {
    result = { ok: true, value: await carryOut(request), lacksLetters }
  } catch (error) {
    result = { ok: false, message: errorText(error), ...(error instanceof PdfLoadError && { code: error.code }) }
  }
  const moved = result.ok && result.value instanceof ImageBitmap ? [result.value] : []
  self.postMessage(result, { transfer: moved })
}

async function carryOut(request: PdfRequest): Promise<Answers[keyof Answers]> {
  if (request.do === 'open') return owner.open(request.bytes, request.password)
  if (request.do === 'draw') return createImageBitmap(await owner.use(pdf => pdf.draw(request.page, request.scale, request.hidden)))
  if (request.do === 'drawScan') return pngOf(await owner.use(pdf => pdf.drawScan(request.page)))
  return owner.use(pdf => read(pdf, request))
}

function read(pdf: OpenPdf, request: Exclude<PdfRequest, { do: 'open' | 'draw' | 'drawScan' }>): Answers[(typeof request)['do']] {
  switch (request.do) {
    case 'readText':
      return pdf.readText(request.page, request.isOriginal)
    case 'keepChanged':
      return pdf.keepChanged(request.page, request.text)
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
    case 'keepScan':
      return pdf.keepScan(request.page, request.scan)
    case 'find':
      return pdf.find(request.query, request.from, request.to)
  }
}
