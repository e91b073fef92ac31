// One PDFium for all tests of a worker: a document is closed again by whoever opens it.

import { startInstalledPdfium } from '../../main/pdf/installed-pdfium'
import type { Pdfium } from '../../main/pdf/pdfium'

let starting: Promise<Pdfium> | undefined

export function testPdfium(): Promise<Pdfium> {
  return (starting ??= startInstalledPdfium())
}
