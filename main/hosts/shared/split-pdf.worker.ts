// Takes a PDF apart for a printer, with all that its pages are drawn with.

import { answerWorkerCall } from '../../files'
import { splitPdf } from '../../pdf/edit'
import { startInstalledPdfium } from '../../pdf/installed-pdfium'

const jobs = {
  split: async (pdf: Uint8Array, parts: readonly (readonly number[])[]): Promise<Uint8Array[]> =>
    splitPdf(await startInstalledPdfium(), pdf, parts),
}

export type SplitJobs = typeof jobs

answerWorkerCall(jobs)
