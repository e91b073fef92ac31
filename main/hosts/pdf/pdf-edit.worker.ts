// Changes PDF files in a thread of its own: large ones take seconds.

import { answerWorkerCall, reportProgress } from '../../files'
import {
  applySaveRequest,
  cropPages,
  extractPages,
  insertBlankPage,
  insertPdf,
  mergePdfs,
  placeOnSheets,
  printablePdf,
  replacePages,
  setPageSize,
  splitIntoTiles,
  splitPdf,
  type AppliedRequest,
  type NamedPdf,
  type PagesInserted,
  type SaveOrigin,
} from '../../pdf/edit'
import type { PdfSaveRequest } from '../../pdf/edit/channels'
import { startInstalledPdfium } from '../../pdf/installed-pdfium'
import { installedEditFonts, startPdfTools, type FontPlaces } from '../../pdf/installed-pdf-tools'
import type { NewPdf, PageChange, PageInsertion } from './channels'

/**
 * `reportProgress` gets one value, so both numbers travel as a pair.
 */
const tellProgress = (done: number, total: number): void => reportProgress([done, total])

/**
 * The names are what callers pass as the first argument to `editWorker`, as in
 * `editWorker(task)('split', …)`. Arguments arrive from the main thread already checked there;
 * each job starts PDFium itself before it works on the bytes.
 */
const jobs = {
  // The one job that also needs fonts, so it starts the full tools instead of PDFium alone.
  async apply(pdf: Uint8Array, request: PdfSaveRequest, origin: SaveOrigin, fonts: FontPlaces): Promise<AppliedRequest> {
    return applySaveRequest(pdf, request, origin, await startPdfTools(installedEditFonts(fonts)))
  },
  printable: async (pdf: Uint8Array, password: string | undefined): Promise<Uint8Array> =>
    printablePdf(await startInstalledPdfium(), pdf, password),
  // Gives one file for each part, in order: `splitIntoFiles` pairs them with titles and paths by
  // index.
  split: async (pdf: Uint8Array, parts: Parameters<typeof splitPdf>[2]): Promise<Uint8Array[]> =>
    splitPdf(await startInstalledPdfium(), pdf, parts, tellProgress),
  extract: async (pdf: Uint8Array, pages: readonly number[]): Promise<Uint8Array> => extractPages(await startInstalledPdfium(), pdf, pages),

  /** `picked` is the file that the user chose, where one is needed. */
  async insert(pdf: Uint8Array, insertion: PageInsertion, picked: Uint8Array): Promise<PagesInserted> {
    const pdfium = await startInstalledPdfium()
    if (insertion.do === 'insert-file') return insertPdf(pdfium, pdf, picked, insertion.before)
    // A blank page is always one, while `insertPdf` reports its own count along with the bytes.
    return { bytes: await insertBlankPage(pdfium, pdf, insertion.like), inserted: 1 }
  },

  // There is no default case: `pageChange` has let through only these three kinds. `picked`
  // matters to a replacement alone and is empty otherwise.
  async change(pdf: Uint8Array, change: PageChange, picked: Uint8Array): Promise<Uint8Array> {
    const pdfium = await startInstalledPdfium()
    switch (change.do) {
      case 'replace':
        return (await replacePages(pdfium, pdf, picked, change.pages)).bytes
      case 'resize':
        return setPageSize(pdfium, pdf, change.width, change.height)
      case 'crop':
        return cropPages(pdfium, pdf, change.pages, change.part)
    }
  },

  // Merging takes the document with its name and the picked files with theirs; the other kinds
  // work on the bytes alone and ignore `picked`.
  async make(pdf: NamedPdf, wanted: NewPdf, picked: readonly NamedPdf[]): Promise<Uint8Array> {
    const pdfium = await startInstalledPdfium()
    switch (wanted.do) {
      case 'extract':
        return extractPages(pdfium, pdf.bytes, wanted.pages)
      case 'merge':
        return (await mergePdfs(pdfium, pdf, picked, tellProgress)).bytes
      case 'sheets':
        return placeOnSheets(pdfium, pdf.bytes, wanted, tellProgress)
      case 'tiles':
        return splitIntoTiles(pdfium, pdf.bytes, wanted.perPage, tellProgress)
    }
  },
}

/**
 * Lets the calling side check job names and arguments against this table without running the
 * worker's code there.
 */
export type PdfEditJobs = typeof jobs

answerWorkerCall(jobs)
