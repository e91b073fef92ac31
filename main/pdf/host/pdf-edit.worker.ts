// Changes PDF files in a thread of its own: large ones take seconds.

import { answerWorkerCall } from '../../files'
import {
  applySaveRequest,
  cropPages,
  extractPages,
  insertBlankPage,
  insertPdf,
  mergePdfs,
  placeOnSheets,
  replacePages,
  setPageSize,
  splitIntoTiles,
  splitPdf,
  type AppliedRequest,
  type NamedPdf,
  type PagesInserted,
  type SaveOrigin,
} from '../edit'
import type { PdfSaveRequest } from '../edit/channels'
import { startInstalledPdfium } from '../installed-pdfium'
import { installedEditFonts, startPdfTools, type FontPlaces } from '../installed-pdf-tools'
import type { NewPdf, PageChange } from './channels'

const jobs = {
  apply: (pdf: Uint8Array, request: PdfSaveRequest, origin: SaveOrigin, fonts: FontPlaces): Promise<AppliedRequest> =>
    applySaveRequest(pdf, request, origin, () => startPdfTools(installedEditFonts(fonts))),
  split: splitPdf,
  extract: extractPages,

  /** `picked` is the file that the user chose, for changes that need one. */
  async change(pdf: Uint8Array, change: PageChange, picked: Uint8Array): Promise<PagesInserted> {
    const changed = (bytes: Uint8Array, inserted = 0): PagesInserted => ({ bytes, inserted })
    switch (change.do) {
      case 'insert-file':
        return insertPdf(pdf, picked, change.after)
      case 'insert-blank':
        return changed(await insertBlankPage(pdf, change.after), 1)
      case 'replace':
        return replacePages(pdf, picked, change.pages)
      case 'resize':
        return changed(await setPageSize(pdf, change.width, change.height))
      case 'crop':
        return changed(await cropPages(pdf, change.pages, change.part))
    }
  },

  async make(pdf: NamedPdf, wanted: NewPdf, picked: readonly NamedPdf[]): Promise<Uint8Array> {
    switch (wanted.do) {
      case 'extract':
        return extractPages(pdf.bytes, wanted.pages)
      case 'merge':
        return (await mergePdfs(pdf, picked)).bytes
      case 'sheets':
        return placeOnSheets(await startInstalledPdfium(), pdf.bytes, wanted)
      case 'tiles':
        return splitIntoTiles(pdf.bytes, wanted.perPage)
    }
  },
}

export type PdfEditJobs = typeof jobs

answerWorkerCall(jobs)
