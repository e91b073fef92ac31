import { PDFDocument, PageSizes } from '@pdfme/pdf-lib'

/** One empty page of A4. */
export async function createBlankPdf(): Promise<Uint8Array> {
  const doc = await PDFDocument.create()
  doc.addPage(PageSizes.A4)
  return doc.save({ useObjectStreams: false })
}
