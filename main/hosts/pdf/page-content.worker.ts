// Looks into a document for its page, in a thread that keeps the file, PDFium and the fonts at hand.

import { workerData } from 'node:worker_threads'
import { answerWorkerCalls } from '../../files'
import {
  checkTextEdits,
  drawChangedPage,
  drawPageImage,
  insertTexts,
  listFieldLimits,
  listPageImages,
  withEditableTexts,
  type OpenDocument,
  type PdfTools,
} from '../../pdf/edit'
import type { ChangedPageRequest, PageImageRequest, PdfTextEdit, PdfTextInsert } from '../../pdf/edit/channels'
import { installedEditFonts, startPdfTools, type FontPlaces } from '../../pdf/installed-pdf-tools'
import { PdfFile, withPdfDocument } from '../../pdf/pdfium'

export interface PageContentStart {
  /** Nothing while the page has not read it. */
  pdf?: Uint8Array
  fonts: FontPlaces
}

const start = workerData as PageContentStart
const fonts = installedEditFonts(start.fonts)
let opening: ReturnType<typeof open> | undefined

const jobs = {
  checkTextEdits: (edits: readonly PdfTextEdit[]) => inDocument(document => checkTextEdits(document, edits), edits),
  listPageImages: () => inDocument(listPageImages),
  drawPageImage: (request: PageImageRequest) => inDocument(document => drawPageImage(document, request)),
  drawChangedPage: (request: ChangedPageRequest) =>
    inDocument((document, pageFonts) => drawChangedPage(document, pageFonts, request), request.textEdits),
  checkTextInserts: (inserts: readonly PdfTextInsert[]) =>
    inDocument((document, pageFonts) => insertTexts(document, pageFonts, inserts).skipped),
  async listFieldLimits() {
    const { pdfium, file } = await opened()
    return listFieldLimits(pdfium, file.read())
  },
  listEditFonts() {
    // Whoever asks for them is about to edit.
    opened().catch(() => undefined)
    return fonts.listEditFonts()
  },
  /** Answers move their bytes away, and the fonts are asked again. */
  fontInPlaceOf(psName: string, letters: string) {
    const font = fonts.fontInPlaceOf(psName, letters)
    return font && new Uint8Array(font)
  },
}

/** The document is opened anew for each question, which takes a moment: most of them change what they look at. */
async function inDocument<Result>(
  use: (document: OpenDocument, fonts: PdfTools['fonts']) => Result,
  edits: readonly PdfTextEdit[] = [],
): Promise<Result> {
  const { pdfium, file, fonts: pageFonts } = await opened()
  const editable = await withEditableTexts(pdfium, file, edits)
  const ask = (doc: number): Result => use({ pdfium, doc }, pageFonts)
  return editable ? withPdfDocument(pdfium, editable, ask) : file.use(ask)
}

function opened(): ReturnType<typeof open> {
  return (opening ??= open())
}

async function open(): Promise<PdfTools & { file: PdfFile }> {
  if (!start.pdf) throw new Error('pdf: no document is open')
  const tools = await startPdfTools(fonts)
  const file = new PdfFile(tools.pdfium, start.pdf)
  start.pdf = undefined
  return { ...tools, file }
}

export type PageContentJobs = typeof jobs

answerWorkerCalls(jobs)
