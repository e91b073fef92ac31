// Puts the pages of several PDFs into one, in their order, and measures those of one.

import { ParseSpeeds, PDFDocument } from '@pdfme/pdf-lib'
import { answerWorkerCall } from '../../files'

const jobs = {
  async merge(pdfs: readonly Uint8Array[], title: string): Promise<Uint8Array> {
    const merged = await PDFDocument.create()
    merged.setTitle(title)
    for (const [index, bytes] of pdfs.entries()) {
      const pdf = await PDFDocument.load(bytes, { updateMetadata: false })
      // The file is the program's work, and not that of a library.
      if (index === 0) merged.setCreator(pdf.getCreator() ?? '')
      for (const page of await merged.copyPages(pdf, pdf.getPageIndices())) merged.addPage(page)
    }
    return merged.save()
  },

  /** The size of each page, as it is printed. */
  async measure(bytes: Uint8Array): Promise<{ widthPt: number; heightPt: number }[]> {
    const pdf = await PDFDocument.load(bytes, { updateMetadata: false, ignoreEncryption: true, parseSpeed: ParseSpeeds.Fastest })
    return pdf.getPages().map(page => {
      const { width: widthPt, height: heightPt } = page.getCropBox()
      return { widthPt, heightPt }
    })
  },
}

export type MergeJobs = typeof jobs

answerWorkerCall(jobs)
