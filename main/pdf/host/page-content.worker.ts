// Looks into PDF files for the page, in a thread that ends with the answer.

import { answerWorkerCall } from '../../files'
import { checkTextEdits, drawChangedPage, drawPageImage, drawPagePreview, listPageImages, type OpenDocument } from '../edit'
import type { ChangedPageRequest, PageImageRequest, PagePreviewRequest, PdfEditFace, PdfTextEdit } from '../edit/channels'
import { installedEditFonts, startPdfTools } from '../installed-pdf-tools'
import { startInstalledPdfium } from '../installed-pdfium'
import { withPdfDocument } from '../pdfium'

const jobs = {
  checkTextEdits: (pdf: Uint8Array, edits: readonly PdfTextEdit[]) => inDocument(pdf, document => checkTextEdits(document, edits)),
  listPageImages: (pdf: Uint8Array) => inDocument(pdf, listPageImages),
  drawPageImage: (pdf: Uint8Array, request: PageImageRequest) => inDocument(pdf, document => drawPageImage(document, request)),
  drawChangedPage: async (pdf: Uint8Array, request: ChangedPageRequest, fontCache: string) =>
    drawChangedPage(await startPdfTools(fontCache), pdf, request),
  drawPagePreview: (pdf: Uint8Array, request: PagePreviewRequest) => inDocument(pdf, document => drawPagePreview(document, request)),
  listEditFonts: (fontCache: string) => installedEditFonts(fontCache).listEditFonts(),
  canDrawText: (fontCache: string, text: string, face?: PdfEditFace) => installedEditFonts(fontCache).canDrawText(text, face),
}

async function inDocument<Result>(pdf: Uint8Array, use: (document: OpenDocument) => Result): Promise<Result> {
  const pdfium = await startInstalledPdfium()
  return withPdfDocument(pdfium, pdf, doc => use({ pdfium, doc }))
}

export type PageContentJobs = typeof jobs

answerWorkerCall(jobs)
