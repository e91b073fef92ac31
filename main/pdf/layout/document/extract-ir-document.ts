// The bytes of a PDF become the intermediate document.

import pLimit from 'p-limit'
import { errorText } from '../../../../common'
import type { OcrEngine } from '../../ocr'
import { PdfFile, PdfLoadError, type Pdfium } from '../../pdfium'
import { joinLists } from '../lists'
import { sum } from '../measures'
import { classifyPages } from '../page-kinds'
import { analyzePage } from '../pipeline'
import {
  LigaturesMissing,
  OpenPages,
  drawAnnotations,
  drawCurves,
  extractPage,
  readBookmarks,
  readDocMetadata,
  readEdgeText,
  readLigatures,
  renderPageByIndex,
  renderPagePixels,
  renderWithoutWords,
  type Ligatures,
} from '../reading'
import type { ExtractedPage, IrDocument, IrPage, PageResult } from '../records'
import {
  EDGE_TEXT_DEPTH_PT,
  bandLinesOf,
  entriesOf,
  findRunningLines,
  removeFromScan,
  removeRunningLines,
  type BandLine,
  type RunningLine,
} from '../running-lines'
import { recogniseScan, type RecognisedScan } from '../scans'
import { degradedReasonOf } from './content-guards'
import { hasLostContent, warningsOf } from './page-warnings'
import { isMostlyFields, placedForm } from './dense-forms'
import { joinNotes } from './join-notes'
import { nameHeadings } from './name-headings'
import { addLostDrawings, isMostlyDrawn } from './lost-drawings'
import { settleHyphens } from './settle-hyphens'
import { settleJustified } from './justified-texts'
import { setLinePitches } from './line-pitches'
import { stitchCrossPageParagraphs } from './stitch-pages'

/** Pixels per point for text recognition, at least. */
const OCR_RENDER_SCALE = 3
/** The pixels of A2: plans are read a little coarser, and fit into memory. */
const OCR_MOST_PIXELS = 18_000_000
/** A share of the work on a page: the first look at what stands at its edges. */
const EDGES_SHARE = 0.2
/** While others read the letters of a scan, the next ones are drawn. */
const PAGES_AT_ONCE = 4

export interface ExtractDocumentOptions {
  pdfium: Pdfium
  /** Without it scanned pages stay pictures. */
  ocr?: OcrEngine
  /** Pixels per point of pages that are given as pictures. */
  renderScale?: number
  /** For a workbook: pages are read for the cells of tables. */
  cellData?: boolean
  /** Everything keeps its place, also running headers and footers. */
  areSlides?: boolean
  password?: string
  /** A page that is not yet done counts in part. */
  onProgress?: (pagesDone: number, pagesTotal: number) => void
}

/** Fails with a `PdfLoadError` when the document cannot be opened or has no pages. Holds the characters of a few pages at a time. */
export async function extractIrDocument(pdf: Uint8Array, options: ExtractDocumentOptions): Promise<IrDocument> {
  try {
    return await extractWith(undefined, pdf, options)
  } catch (error) {
    if (!(error instanceof LigaturesMissing)) throw error
    return extractWith(await readLigatures(pdf), pdf, options)
  }
}

async function extractWith(ligatures: Ligatures | undefined, pdf: Uint8Array, options: ExtractDocumentOptions): Promise<IrDocument> {
  const { pdfium, password } = options
  const file = new PdfFile(pdfium, pdf)
  try {
    const doc = file.open(password)
    drawAnnotations(pdfium, doc)
    const open = new OpenPages(pdfium, doc, ligatures)
    try {
      return await extractDocument(doc, open, options)
    } finally {
      open.close()
      pdfium.FPDF_CloseDocument(doc)
    }
  } finally {
    file.close()
  }
}

async function extractDocument(doc: number, open: OpenPages, options: ExtractDocumentOptions): Promise<IrDocument> {
  const { pdfium, cellData, onProgress } = options
  const count = pdfium.FPDF_GetPageCount(doc)
  if (count <= 0) throw new PdfLoadError('corrupt', 0)
  const hasRunning = !options.areSlides && count >= 2
  const first = hasRunning ? EDGES_SHARE : 0
  const running = hasRunning ? runningLinesOf(open, count, done => onProgress?.(first * done, count), cellData) : []
  let done = 0
  /** The share of each scan that has been read. */
  const shares = new Map<number, number>()
  const tell = (): void => onProgress?.(first * count + (1 - first) * (done + sum([...shares.values()])), count)
  const pages = await inTurns(count, async index => {
    const onShare = (share: number): void => {
      shares.set(index, share)
      tell()
    }
    const page = await readPage(doc, open, index, running, { ...options, onShare })
    shares.delete(index)
    done++
    tell()
    return page
  })
  const irPages = pages.map(({ page }) => page)
  // Elsewhere the text tells: a bundle with a few scans has the heads of several documents.
  if (!options.areSlides && irPages.every(page => page.ocrRecovered || page.scanned)) {
    running.push(...findRunningLines(pages.map(({ edgeLines }) => edgeLines)))
    for (const page of irPages) removeFromScan(page, running)
  }
  joinNotes(irPages, { staysOnPage: options.areSlides })
  classifyPages(irPages, readDocMetadata(pdfium, doc))
  setLinePitches(irPages)
  settleJustified(irPages)
  if (options.areSlides) for (const page of irPages) joinLists([page])
  else if (!cellData) {
    nameHeadings(irPages, readBookmarks(pdfium, doc))
    joinLists(irPages.filter(page => !page.canvas))
    stitchCrossPageParagraphs(irPages)
  }
  settleHyphens(irPages)
  const removed = running.reduce((sum, { seen }) => sum + seen, 0)
  const note = `headers/footers: ${removed} repeated line(s) detected across pages and deduplicated`
  return {
    irPages,
    warnings: [...(removed > 0 ? [note] : []), ...pages.flatMap(({ warnings }) => warnings)],
    pageResults: pages.map(({ result }) => result),
    furnitureHf: entriesOf(running),
    fontKinds: Object.fromEntries(open.fontKinds),
  }
}

/** Nobody looks into the document any more when this has ended, also when it fails. */
async function inTurns(count: number, read: (index: number) => Promise<ReadPage>): Promise<ReadPage[]> {
  const limit = pLimit({ concurrency: PAGES_AT_ONCE, rejectOnClear: true })
  const reading = Array.from({ length: count }, (_, index) => limit(read, index))
  try {
    return await Promise.all(reading)
  } catch (error) {
    limit.clearQueue()
    await Promise.allSettled(reading)
    throw error
  }
}

/** Running lines show only when all pages are known, and to keep every page until then would fill the memory. So the text is read twice. */
function runningLinesOf(open: OpenPages, count: number, tell: (pagesDone: number) => void, keepsUnemitted = false): RunningLine[] {
  const pages = Array.from({ length: count }, (_, index) => {
    const text = open.use(index, page => readEdgeText(page, EDGE_TEXT_DEPTH_PT), { comesAgain: true })
    tell(index + 1)
    return text.degraded || text.chars.length === 0 ? undefined : bandLinesOf(text, index)
  })
  return findRunningLines(pages, { keepsUnemitted })
}

interface PageOptions extends ExtractDocumentOptions {
  /** How much of a scan is read, from 0 to 1. */
  onShare: (share: number) => void
}

interface ReadPage {
  page: IrPage
  /** The lines at the edges of a scan that was recognised. */
  edgeLines: BandLine[] | undefined
  warnings: string[]
  result: PageResult
}

async function readPage(
  doc: number,
  open: OpenPages,
  index: number,
  running: readonly RunningLine[],
  options: PageOptions,
): Promise<ReadPage> {
  const { pdfium, renderScale, cellData } = options
  const extracted = open.use(index, page => extractPage(page, { renderScale, cellData, isSlide: options.areSlides }))
  const putBack = removeRunningLines(extracted, running)
  const recognised = extracted.scanned ? await recognise(doc, extracted, options) : {}
  const analysed = recognised.page ?? analyzePage(extracted)
  const isRead = !analysed.scanned && !analysed.degraded
  const isPlaced = analysed.isDenseForm || (isRead && (isMostlyFields(extracted) || isMostlyDrawn(extracted, analysed)))
  // A picture of the whole page would hide the header.
  if (isPlaced && !cellData) putBack()
  const placed = isPlaced && placedForm(extracted, cellData ? undefined : renderWithoutWords(pdfium, doc, index, extracted.vectorRegions))
  const page = placed || analysed
  // What is placed over a picture of the page lacks nothing.
  const isWhole = !isRead || (placed && !cellData)
  if (!isWhole && !cellData && !options.areSlides)
    addLostDrawings(extracted, page, isWanted => open.use(index, one => drawCurves(one, extracted.paths, isWanted)))
  const reason = isWhole ? undefined : degradedReasonOf(extracted, page)
  if (reason) {
    const render = renderPageByIndex(pdfium, doc, index, renderScale)
    Object.assign(page, { degraded: true, degradedReason: reason, blocks: [], ...(render && { render }) })
    delete page.sections
    delete page.shapes
  }
  const confidence = recognised.confidence ?? page.confidence
  return {
    page,
    edgeLines: recognised.edgeLines,
    warnings: [...(recognised.failure ? [recognised.failure] : []), ...warningsOf(extracted, page, confidence)].map(
      text => `page ${index + 1}: ${text}`,
    ),
    result: {
      page: index + 1,
      status: statusOf(page),
      ...(page.degradedReason && { reason: page.degradedReason }),
      ...(hasLostContent(extracted, page) && { hasLostContent: true }),
      ...(confidence !== undefined && { confidence }),
    },
  }
}

function statusOf({ ocrRecovered, scanned, degraded }: IrPage): PageResult['status'] {
  if (ocrRecovered) return 'ocr'
  if (scanned) return 'scanned'
  return degraded ? 'degraded' : 'ok'
}

interface Recognised extends Partial<RecognisedScan> {
  failure?: string
}

async function recognise(
  doc: number,
  extracted: ExtractedPage,
  { pdfium, ocr, renderScale = 0, onShare }: PageOptions,
): Promise<Recognised> {
  if (!ocr) return {}
  // The picture of the page takes a while, too.
  onShare(0)
  const { index, widthPt, heightPt } = extracted
  const scale = Math.min(Math.max(renderScale, OCR_RENDER_SCALE), Math.sqrt(OCR_MOST_PIXELS / (widthPt * heightPt)))
  const picture = renderPagePixels(pdfium, doc, index, scale)
  const read: OcrEngine = (png, page) => ocr(png, page, { onProgress: onShare })
  try {
    return (picture && (await recogniseScan(extracted, picture, read))) ?? {}
  } catch (error) {
    // The page stays a picture.
    return { failure: `text recognition failed: ${errorText(error)}` }
  }
}
