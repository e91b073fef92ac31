// A protected PDF for the printer: no print system asks for a password, and what it cannot open it drops without a word.

import { CodedError } from '../../../common'
import { savePdfDocument, withPdfDocument, type Pdfium } from '../pdfium'

/** In what a document allows its readers; its owner's password allows everything. */
const MAY_PRINT = 4

class PrintRefusedError extends CodedError<'printing-forbidden'> {}

/** With the document's password, where it asks for one. Other files are answered as they are. */
export function printablePdf(pdfium: Pdfium, pdf: Uint8Array, password?: string): Uint8Array {
  const unlock = (doc: number): Uint8Array => {
    if (!pdfium.EPDF_IsEncrypted(doc)) return pdf
    if ((pdfium.FPDF_GetDocPermissions(doc) & MAY_PRINT) === 0) {
      throw new PrintRefusedError('printing-forbidden', 'the document does not allow its readers to print it')
    }
    if (!pdfium.EPDF_RemoveEncryption(doc)) throw new Error('PDFium cannot take the protection away')
    return savePdfDocument(pdfium, doc)
  }
  return withPdfDocument(pdfium, pdf, unlock, password)
}
