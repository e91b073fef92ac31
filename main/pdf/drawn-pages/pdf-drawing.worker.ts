// PDFium's memory goes with this thread.

import { answerWorkerCall, reportProgress } from '../../files'
import { startInstalledPdfium } from '../installed-pdfium'
import { drawPages } from '../layout'

const jobs = {
  async draw(pdf: Uint8Array, scale: number): Promise<Uint8Array[]> {
    // The two numbers travel as one array, since a report is a single value, and the caller
    // spreads them into its tell function.
    return drawPages(await startInstalledPdfium(), pdf, scale, { onPage: (done, total) => reportProgress([done, total]) })
  },
}

export type PdfDrawingJobs = typeof jobs

answerWorkerCall(jobs)
