// Reads and draws the page's document with PDFium, one request after the other.

import { errorText } from '../../../common'
import { PdfLoadError, lendFonts, startPdfium } from '../../../main/pdf/pdfium'
import type { Answers, PdfRequest, ShownPdf, WorkerAnswer } from './messages'
import { OpenPdf } from './open-pdf'
import { readOpened } from './read-opened'
import { pngOf } from './scans'

/** Beyond the file itself. Pictures on pages are unpacked there, and a large page takes 100 MB. */
const MOST_BYTES = 512 * 1024 * 1024

let begin: (pdfium: WebAssembly.Module) => void
const compiled = new Promise<WebAssembly.Module>(resolve => (begin = resolve))
/** Some text of the document cannot be shown: no font has its letters. */
let lacksLetters = false
const started = compiled.then(async program => lendFonts(await startPdfium(program), { own: readFont, installed }))
let pdf: OpenPdf | undefined
let fileBytes = 0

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
  let isSound = true
  try {
    result = { ok: true, value: await carryOut(request), lacksLetters }
  } catch (error) {
    // A stack that has overflowed, and whatever WebAssembly itself stops at.
    isSound = !(error instanceof WebAssembly.RuntimeError || error instanceof RangeError)
    result = { ok: false, message: errorText(error), ...(error instanceof PdfLoadError && { code: error.code }) }
  }
  const moved = result.ok && result.value instanceof ImageBitmap ? [result.value] : []
  result.isSpent = !isSound || (await started).memory.HEAPU8.length > fileBytes + MOST_BYTES
  self.postMessage(result, { transfer: moved })
}

async function carryOut(request: PdfRequest): Promise<Answers[keyof Answers]> {
  if (request.do === 'open') return open(request.bytes, request.password)
  if (!pdf) throw new Error('no document is open')
  if (request.do === 'draw') return createImageBitmap(pdf.draw(request.page, request.scale, request.hidden))
  if (request.do === 'drawScan') return pngOf(pdf.drawScan(request.page))
  return readOpened(pdf, request)
}

/** In place of the one that was open. */
async function open(bytes: Uint8Array, password: string | undefined): Promise<ShownPdf> {
  const pdfium = await started
  pdf?.close()
  pdf = undefined
  pdf = new OpenPdf(pdfium, bytes, password)
  fileBytes = bytes.length
  return pdf.describe()
}
