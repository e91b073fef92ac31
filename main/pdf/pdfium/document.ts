// A document is open for as long as one function works with it.

import { CodedError } from '../../../common'
import { withAlloc, withBytes, withText } from './memory'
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

/** Opens the document in `bytes`, hands it to `use`, and closes it. An empty password is a password too. */
export function withPdfDocument<Result>(pdfium: Pdfium, bytes: Uint8Array, use: (doc: number) => Result, password?: string): Result {
  const open = (file: number, passwordText: number): Result => {
    const doc = pdfium.FPDF_LoadMemDocument(file, bytes.length, passwordText)
    if (doc === 0) throw loadError(pdfium.FPDF_GetLastError())
    try {
      return use(doc)
    } finally {
      pdfium.FPDF_CloseDocument(doc)
    }
  }
  // PDFium reads from these bytes until the document is closed.
  return withBytes(pdfium, bytes, file => (password === undefined ? open(file, 0) : withText(pdfium, password, text => open(file, text))))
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
