// Converts PDF files in a thread that may be ended at any time. PDFium's memory goes with it.

import type { Lang } from '../../../common'
import { answerWorkerCall, reportProgress } from '../../files'
import { installedFonts, type FontPlaces, type SystemFonts } from '../../fonts/system'
import { startInstalledPdfium } from '../installed-pdfium'
import { extractIrDocument, type IrDocument, type PageResult } from '../layout'
import { engineOfTexts, findOcrEngine } from '../recognition'
import { rebuildDocx } from '../to-docx'
import { rebuildPptx } from '../to-pptx'
import { rebuildXlsx } from '../to-xlsx'

export interface ConversionRequest {
  format: keyof typeof FORMATS
  password?: string
  fonts: FontPlaces
  /** Where programs of our own for text recognition lie. */
  ocrFolder: string
  /** What is known of the words of scans, by page: for machines without such a program. */
  scanTexts?: readonly string[]
  /** Of the user, whose documents are likely to be written in it. */
  lang: Lang
}

export interface ConvertedPdf {
  bytes: Uint8Array
  /** Notes for a person. */
  warnings: string[]
  pageResults: PageResult[]
  /** Scanned pages stayed pictures because this machine has no program that reads them. */
  lacksOcr: boolean
}

type Rebuild = (document: IrDocument, options: { fonts: SystemFonts }) => Promise<{ bytes: Uint8Array; warnings: string[] }>

/** For those who look into pages that come out wrong. */
const onBudget = process.env.DOVETRAIL_PDF_BUDGET === undefined ? undefined : (line: string) => console.error(line)

/** How the pages are read for each format, and what is made of them. */
const FORMATS = {
  docx: { reading: {}, readsScans: true, rebuild: (document, options) => rebuildDocx(document, { ...options, onBudget }) },
  // On a slide everything keeps its place, repeated lines too.
  pptx: { reading: { areSlides: true }, readsScans: false, rebuild: rebuildPptx },
  xlsx: { reading: { cellData: true }, readsScans: false, rebuild: rebuildXlsx },
} satisfies Record<string, { reading: object; readsScans: boolean; rebuild: Rebuild }>

const jobs = {
  async convert(
    pdf: Uint8Array,
    { format, password, fonts: places, ocrFolder, scanTexts, lang }: ConversionRequest,
  ): Promise<ConvertedPdf> {
    const { reading, readsScans, rebuild } = FORMATS[format]
    const pdfium = await startInstalledPdfium()
    const ocr = readsScans ? (findOcrEngine(ocrFolder, lang) ?? (scanTexts && engineOfTexts(scanTexts))) : undefined
    const onProgress = (done: number, total: number) => reportProgress([done, total])
    const document = extractIrDocument(pdf, {
      ...reading,
      pdfium,
      onProgress,
      ...(ocr && { ocr }),
      ...(password !== undefined && { password }),
    })
    const fonts = installedFonts(places)
    const { pageResults } = document
    const lacksOcr = readsScans && !ocr && pageResults.some(({ status }) => status === 'scanned')
    return { ...(await rebuild(document, { fonts })), pageResults, lacksOcr }
  },
}

export type PdfConversionJobs = typeof jobs

answerWorkerCall(jobs)
