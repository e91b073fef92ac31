// Analyses PDF files in a thread that may be ended at any time. PDFium's memory goes with it.

import { answerWorkerCall, reportProgress } from '../../files'
import { startInstalledPdfium } from '../installed-pdfium'
import { drawPages, extractIrDocument, type ExtractDocumentOptions, type IrDocument } from '../layout'

/**
 * Functions cannot be cloned into a message to the thread, so pdfium and onProgress are set inside
 * it, and ocr is not offered.
 */
export type AnalysisOptions = Omit<ExtractDocumentOptions, 'pdfium' | 'ocr' | 'onProgress'>
export type AnalysisProgress = [pagesDone: number, pagesTotal: number]

const jobs = {
  async analyze(pdf: Uint8Array, options: AnalysisOptions): Promise<IrDocument> {
    const onProgress = (done: number, total: number) => reportProgress([done, total] satisfies AnalysisProgress)
    // The spread comes first, so nothing in the options can replace the engine or the progress
    // report.
    return extractIrDocument(pdf, { ...options, pdfium: await startInstalledPdfium(), onProgress })
  },
  async draw(pdf: Uint8Array, scale: number): Promise<Uint8Array[]> {
    return drawPages(await startInstalledPdfium(), pdf, scale)
  },
}

/**
 * The caller imports this as a type alone, which does not load the worker's code into its own
 * thread.
 */
export type PdfAnalysisJobs = typeof jobs

answerWorkerCall(jobs)
