// Files in PDFium's memory, and the documents that are opened of them.

import { CodedError } from '../../../common'
import { allocate, withAlloc, withText } from './memory'
import type { Pdfium } from './module'

export type PdfLoadErrorCode = 'corrupt' | 'password-required' | 'unsupported'

export class PdfLoadError extends CodedError<PdfLoadErrorCode> {
  /** PDFium's number for the failure, 0 when it was not PDFium's. */
  readonly pdfiumError: number

  constructor(code: PdfLoadErrorCode, pdfiumError: number) {
    super(code, `PDFium could not load the document (${code}, FPDF error ${pdfiumError})`)
    this.pdfiumError = pdfiumError
  }
}

const LOAD_ERRORS: Readonly<Record<number, PdfLoadErrorCode>> = { 1: 'corrupt', 2: 'corrupt', 3: 'corrupt', 4: 'password-required' }

/** Lies in PDFium's memory, which reads from there, until it is closed. */
/** Bytes of an object without a drawing. */
const MOST_OBJECT_BYTES = 2 ** 16

export class PdfFile {
  readonly #pdfium: Pdfium
  readonly #length: number
  readonly #bytes: number

  constructor(pdfium: Pdfium, bytes: Uint8Array) {
    this.#pdfium = pdfium
    this.#length = bytes.length
    this.#bytes = allocate(pdfium, bytes.length)
    pdfium.memory.HEAPU8.set(bytes, this.#bytes)
  }

  /** Whoever opens a document closes it. An empty password is a password too. */
  open(password?: string): number {
    const load = (text: number): number => this.#pdfium.FPDF_LoadMemDocument(this.#bytes, this.#length, text)
    const doc = password === undefined ? load(0) : withText(this.#pdfium, password, load)
    if (doc === 0) throw loadError(this.#pdfium.FPDF_GetLastError())
    return doc
  }

  /** Opens the document, hands it to `use`, and closes it. */
  use<Result>(use: (doc: number) => Result, password?: string): Result {
    const doc = this.open(password)
    try {
      return use(doc)
    } finally {
      this.#pdfium.FPDF_CloseDocument(doc)
    }
  }

  /** A copy of what it was made of. */
  read(): Uint8Array {
    return this.#pdfium.memory.HEAPU8.slice(this.#bytes, this.#bytes + this.#length)
  }

  /** Which object another one names: PDFium tells of some only if they say of what type they are. Nothing where the file has packed it. */
  referenceIn(object: number, entry: string): number | undefined {
    const bytes = this.#pdfium.memory.HEAPU8.subarray(this.#bytes, this.#bytes + this.#length)
    const start = new TextEncoder().encode(`\n${object} 0 obj`)
    // The last one counts: what was changed stands behind what it was.
    for (let at = bytes.lastIndexOf(start[0]!); at >= 0; at = at === 0 ? -1 : bytes.lastIndexOf(start[0]!, at - 1)) {
      if (!start.every((byte, index) => bytes[at + index] === byte)) continue
      const [text] = new TextDecoder('latin1').decode(bytes.subarray(at, at + MOST_OBJECT_BYTES)).split('endobj') as [string]
      const found = new RegExp(String.raw`/${entry}\s+(\d+)\s+\d+\s+R\b`).exec(text)
      return found ? Number(found[1]) : undefined
    }
    return undefined
  }

  close(): void {
    this.#pdfium.free(this.#bytes)
  }
}

export function withPdfDocument<Result>(pdfium: Pdfium, bytes: Uint8Array, use: (doc: number) => Result, password?: string): Result {
  const file = new PdfFile(pdfium, bytes)
  try {
    return file.use(use, password)
  } finally {
    file.close()
  }
}

/** The whole document anew, with what has changed in it. */
export function savePdfDocument(pdfium: Pdfium, doc: number): Uint8Array {
  const writer = pdfium.PDFiumExt_OpenFileWriter()
  try {
    if (!pdfium.PDFiumExt_SaveAsCopy(doc, writer)) throw new Error('PDFium SaveAsCopy failed')
    const size = pdfium.PDFiumExt_GetFileWriterSize(writer)
    return withAlloc(pdfium, size, buffer => {
      pdfium.PDFiumExt_GetFileWriterData(writer, buffer, size)
      return pdfium.memory.HEAPU8.slice(buffer, buffer + size)
    })
  } finally {
    pdfium.PDFiumExt_CloseFileWriter(writer)
  }
}

function loadError(pdfiumError: number): PdfLoadError {
  return new PdfLoadError(LOAD_ERRORS[pdfiumError] ?? 'unsupported', pdfiumError)
}
