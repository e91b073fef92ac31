// Converts PDF files in a thread that may be ended at any time. PDFium's memory goes with it.

import { CodedError, errorText } from '../../../common'
import { answerWorkerCall, reportProgress } from '../../files'
import { installedFonts, type FontPlaces, type SystemFonts } from '../../fonts/system'
import { startInstalledPdfium } from '../installed-pdfium'
import { extractIrDocument, type IrDocument, type PageResult } from '../layout'
import { isLegible, type OcrEngine } from '../ocr'
import { engineOfTexts, findOcrEngine } from '../recognition'
import { rebuildDocx } from '../to-docx'
import { rebuildPptx } from '../to-pptx'
import { rebuildXlsx } from '../to-xlsx'

export interface ConversionRequest {
  format: keyof typeof FORMATS
  password?: string
  fonts: FontPlaces
  /** What is known of the words of scans, by page: for those that this computer cannot make out. */
  scanTexts?: readonly string[]
}

export interface ConvertedPdf {
  bytes: Uint8Array
  /** Notes for a person. */
  warnings: string[]
  pageResults: PageResult[]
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

function scanReader(resources: string, texts: readonly string[] = []): OcrEngine {
  const read = findOcrEngine(resources)
  const known = engineOfTexts(texts)
  return async (picture, page, watch) => {
    const result = await read(picture, page, watch)
    return result && isLegible(result.lines) ? result : ((await known(picture, page)) ?? result)
  }
}

/** PDFium ends where its memory does, and lists of a million things are too long to be handed over. */
function isTooLarge(error: unknown): boolean {
  return error instanceof WebAssembly.RuntimeError || error instanceof RangeError
}

const jobs = {
  async convert(pdf: Uint8Array, request: ConversionRequest): Promise<ConvertedPdf> {
    try {
      return await converted(pdf, request)
    } catch (error) {
      throw isTooLarge(error) ? new CodedError('too-large', errorText(error), { cause: error }) : error
    }
  },
}

async function converted(pdf: Uint8Array, { format, password, fonts: places, scanTexts }: ConversionRequest): Promise<ConvertedPdf> {
  const { reading, readsScans, rebuild } = FORMATS[format]
  const pdfium = await startInstalledPdfium()
  const ocr = readsScans && scanReader(places.resources, scanTexts)
  const onProgress = (done: number, total: number) => reportProgress([done, total])
  const document = await extractIrDocument(pdf, {
    ...reading,
    pdfium,
    onProgress,
    ...(ocr && { ocr }),
    ...(password !== undefined && { password }),
  })
  // The new document is made as a whole.
  onProgress(0, 0)
  const fonts = installedFonts(places)
  return { ...(await rebuild(document, { fonts })), pageResults: document.pageResults }
}

export type PdfConversionJobs = typeof jobs

answerWorkerCall(jobs)
