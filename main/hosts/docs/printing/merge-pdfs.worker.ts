// Puts the pages of several PDFs into one, in their order.

import { PDFDocument } from '@pdfme/pdf-lib'
import { answerWorkerCall } from '../../../files'

const jobs = {
  async merge(pdfs: readonly Uint8Array[]): Promise<Uint8Array> {
    const merged = await PDFDocument.create()
    for (const bytes of pdfs) {
      const pdf = await PDFDocument.load(bytes)
      for (const page of await merged.copyPages(pdf, pdf.getPageIndices())) merged.addPage(page)
    }
    return merged.save()
  },
}

export type MergeJobs = typeof jobs

answerWorkerCall(jobs)
