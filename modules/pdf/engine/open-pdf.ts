// One document in PDFium's memory, for as long as it is shown.

import { WEB_AND_MAIL, safeExternalUrl } from '../../../common'
import {
  PdfFile,
  PdfLoadError,
  drawPage,
  readPlacedText,
  readPlainText,
  readUtf16,
  readUtf8,
  withAlloc,
  withText,
  type Pdfium,
  type PlacedText,
} from '../../../main/pdf/pdfium'
import type { PdfRect } from '../../../main/pdf/edit/channels'
import type { ScanText } from '../../../main/hosts/pdf/channels'
import type {
  Box,
  FormField,
  Matrix,
  OutlineEntry,
  PageLink,
  PageShape,
  PageText,
  SavedNote,
  SearchQuery,
  ShownPdf,
  Target,
  TextRange,
} from './messages'
import { findInText } from './find-in-text'
import { readFormFields } from './form-fields'
import { findInk, hideNotes, readSavedNotes } from './saved-notes'
import { isScanned, scanScale } from './scans'
import { readPageCells } from './page-cells'
import { readPageRules } from './page-rules'
import { mapBox } from './places'

/** Loaded pages keep their pictures and fonts at hand. */
const LOADED_PAGES = 12
/** Letters of the pages that were searched: more than 10,000 full ones. */
const MOST_KEPT_LETTERS = 50_000_000
/** PDFium's answers about places are whole numbers, so it is asked about a page that is this much larger. */
const FINER = 100
/**
 * Length of the two vectors that #toView sends through PDFium. Answers are exact to 1/100 of a
 * unit, and dividing by this length brings the rounding in a matrix entry down to about 0.00001.
 */
const FAR = 1_000
/** In the place of a page that has no size. */
const A4: PageShape = { width: 595, height: 842 }
/** PDFium's number. */
const DYNAMIC_FORM = 2
/**
 * The types of action as FPDFAction_GetType numbers them: a jump inside the document, and an
 * address to open.
 */
const GOES_TO = 1
const OPENS_ADDRESS = 3
/** An outline may lead back to itself. */
const MOST_OUTLINE_ENTRIES = 20_000
/**
 * Limits how deep #readOutline calls itself, while the number of entries limits how long it can go
 * on in all.
 */
const MOST_OUTLINE_LEVELS = 30

/**
 * Owns the PDFium handles of one document from the constructor until close(), after which no
 * method may be called. Pages are counted from 0 and load when a method needs them. A damaged page
 * has the handle 0, and the reading methods mostly answer with something empty for it instead of
 * throwing. Text that was changed or scanned lives beside the document in maps and stands in for
 * what PDFium would read.
 */
export class OpenPdf {
  readonly #file: PdfFile
  readonly #doc: number
  /** Handles by page, the last used at the end. */
  readonly #pages = new Map<number, number>()
  /**
   * Filled once for all pages, so its length also serves as the page count that ranges are cut to.
   */
  readonly #shapes: PageShape[]
  /** The texts of scanned pages that were read. */
  readonly #scans = new Map<number, PageText>()
  /** The texts of pages whose words the user has changed. */
  readonly #changed = new Map<number, PageText>()
  /**
   * Plain text that came from PDFium itself. It need not be cleared when a page is changed or
   * scanned, since #wordsOf looks at those texts first.
   */
  readonly #words = new Map<number, string>()
  /**
   * Counts the letters of each text read, kept or not, and never goes down. Once it has passed the
   * limit no further page is kept, and such pages are read anew for each search.
   */
  #wordsLength = 0
  /** PDFium's record of the form, and what it wants for it. */
  readonly #formInfo: number
  readonly #form: number

  /**
   * Either finishes with everything open or gives back what it took and throws, because a caller
   * that gets no instance has nothing to call close() on.
   */
  constructor(
    private readonly pdfium: Pdfium,
    bytes: Uint8Array,
    password: string | undefined,
  ) {
    this.#file = new PdfFile(pdfium, bytes)
    try {
      this.#doc = this.#file.open(password)
    } catch (error) {
      this.#file.close()
      throw error
    }
    // A document without pages is reported as corrupt, so the rest of the class can count on at
    // least one page.
    if (pdfium.FPDF_GetPageCount(this.#doc) === 0) {
      pdfium.FPDF_CloseDocument(this.#doc)
      this.#file.close()
      throw new PdfLoadError('corrupt', 0)
    }
    this.#formInfo = pdfium.PDFiumExt_OpenFormFillInfo()
    this.#form = pdfium.PDFiumExt_InitFormFillEnvironment(this.#doc, this.#formInfo)
    this.#shapes = Array.from({ length: pdfium.FPDF_GetPageCount(this.#doc) }, (_, page) => this.#shapeOf(page))
  }

  /**
   * Takes things down in the opposite order of their opening: pages before the form environment,
   * that before the record it was made with, then the document, and last the file that the
   * document was opened from.
   */
  close(): void {
    for (const page of this.#pages.values()) this.pdfium.FPDF_ClosePage(page)
    this.pdfium.PDFiumExt_ExitFormFillEnvironment(this.#form)
    this.pdfium.PDFiumExt_CloseFormFillInfo(this.#formInfo)
    this.pdfium.FPDF_CloseDocument(this.#doc)
    this.#file.close()
  }

  /**
   * PDFium gives -1 as the security revision of a document without encryption, so 0 and more mean
   * protected. A form type of 0 means that there is no form.
   */
  describe(): ShownPdf {
    const { pdfium } = this
    return {
      pages: this.#shapes,
      outline: this.#readOutline(),
      properties: this.#readProperties(),
      language: readUtf16(pdfium, (buffer, size) => pdfium.FPDFCatalog_GetLanguage(this.#doc, buffer, size)),
      isProtected: pdfium.FPDF_GetSecurityHandlerRevision(this.#doc) >= 0,
      isSigned: this.#isSigned(),
      isForm: pdfium.FPDF_GetFormType(this.#doc) > 0,
      isDynamicForm: pdfium.FPDF_GetFormType(this.#doc) === DYNAMIC_FORM,
    }
  }

  draw(index: number, scale: number, hidden: readonly string[]): ImageData {
    const { pdfium } = this
    const { width, height } = this.#shapes[index]!
    // Whole pixels, and at least one each way, since an ImageData cannot be empty. An A4 page of
    // 595 by 842 at scale 1.5 becomes 893 by 1263.
    const size = { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) }
    const page = this.#page(index)
    // Hiding sets flags on the loaded page itself, which stays in #pages after this call. Without
    // the finally below, a failed drawing would leave the notes hidden in later pictures.
    const showAgain = hideNotes(pdfium, index, page, hidden)
    try {
      const image = drawPage(pdfium, page, { ...size, hasAnnotations: true, hasFields: true })
      if (!image) throw new Error(`there is no room to draw page ${index + 1}`)
      // Takes the whole buffer behind the pixels without copying it, so they have to fill that
      // buffer exactly: ImageData throws when length and size do not agree.
      return new ImageData(new Uint8ClampedArray(image.rgba.buffer as ArrayBuffer), image.width, image.height)
    } finally {
      showAgain()
    }
  }

  /** With the words that the user has changed, unless the `original` ones are wanted. */
  readText(index: number, isOriginal = false): PageText {
    // Changed words win over scanned ones, and both over the document's. Asking for the original
    // passes by both maps, so the text of a scan is left out as well.
    const known = isOriginal ? undefined : (this.#changed.get(index) ?? this.#scans.get(index))
    if (known) return known
    const drawn = this.#withTextPage(index, { text: '', boxes: [] }, textPage => readPlacedText(this.pdfium, textPage))
    return this.#shown(index, drawn)
  }

  /** The page's text from now on; without one, it is that of the document again. */
  keepChanged(index: number, text: PlacedText | undefined): PageText {
    // Deleted first, so that without a new text readText falls through to the scan, if there is
    // one, and then to the document.
    this.#changed.delete(index)
    if (text) this.#changed.set(index, this.#shown(index, text))
    return this.readText(index)
  }

  #shown(index: number, { text, boxes, drawn }: PlacedText): PageText {
    const toView = this.#toView(index)
    const shown = new Float32Array(boxes.length)
    // Four numbers make one box, and box n belongs at 4n in both arrays.
    for (let at = 0; at < boxes.length; at += 4) {
      const box = boxes.slice(at, at + 4) as unknown as Box
      // A box of four zeros stands for no place and has to stay that way. Mapped on an upright A4
      // page it would become 0, 842, 0, 842 and look like a real place at the lower left corner.
      if (box.some(edge => edge !== 0)) shown.set(mapBox(toView, box), at)
    }
    return { text, boxes: shown, toView, ...(drawn && { drawn }) }
  }

  /** The same words without their places, for those who go through all pages again and again. */
  #wordsOf(index: number): string {
    // Same order as in readText, so a search meets the words that are shown. An empty text counts
    // as known and is not read again.
    const known = this.#changed.get(index)?.text ?? this.#scans.get(index)?.text ?? this.#words.get(index)
    if (known !== undefined) return known
    const words = this.#withTextPage(index, '', textPage => readPlainText(this.pdfium, textPage))
    this.#wordsLength += words.length
    if (this.#wordsLength <= MOST_KEPT_LETTERS) this.#words.set(index, words)
    return words
  }

  /**
   * Lends a text page to the callback and closes it even when that throws, so the result must not
   * hold on to the handle. The fallback is the answer when the page or its text cannot be loaded.
   */
  #withTextPage<Result>(index: number, without: Result, read: (textPage: number) => Result): Result {
    const page = this.#page(index)
    const textPage = page && this.pdfium.FPDFText_LoadPage(page)
    if (!textPage) return without
    try {
      return read(textPage)
    } finally {
      this.pdfium.FPDFText_ClosePage(textPage)
    }
  }

  findInk(page: number, rect: PdfRect): SavedNote | undefined {
    return findInk(this.pdfium, { page, handle: this.#page(page), toView: this.#toView(page) }, rect)
  }

  listScans(from: number, to: number): number[] {
    // The end is exclusive and cut to the page count: from 8 to 20 in a document of 10 pages gives
    // 8 and 9. A start beyond the end gives an empty list.
    const pages = Array.from({ length: Math.max(0, Math.min(to, this.#shapes.length) - from) }, (_, at) => from + at)
    return pages.filter(page => {
      // The 0 makes the filter drop pages whose scan is already kept, without loading them.
      const handle = this.#scans.has(page) ? 0 : this.#page(page)
      return handle !== 0 && isScanned(this.pdfium, handle, this.#wordsOf(page), this.#shapes[page]!)
    })
  }

  drawScan(index: number): ImageData {
    return this.draw(index, scanScale(this.#shapes[index]!), [])
  }

  /** What few letters the page has are on its picture as well. */
  keepScan(index: number, { text, boxes, tilt }: ScanText): PageText {
    const { width, height } = this.#shapes[index]!
    // The boxes come as fractions of the page, so even positions are multiplied by the width and
    // odd ones by the height. The askew matrix shifts y by tilt * (x - width / 2): with a width of
    // 600 and a tilt of 0.01, the left edge moves by -3, the middle stays and the right edge moves
    // by 3.
    const read: PageText = {
      text,
      boxes: Float32Array.from(boxes, (part, at) => part * (at % 2 === 0 ? width : height)),
      toView: this.#toView(index),
      isScan: true,
      ...(tilt !== undefined && { askew: [1, tilt, 0, 1, 0, (-tilt * width) / 2] }),
    }
    // A scan that found nothing keeps the text the page had, but is stored all the same, so that
    // listScans does not name the page again.
    const kept = text === '' ? this.readText(index) : read
    this.#scans.set(index, kept)
    return kept
  }

  readLinks(index: number): PageLink[] {
    const { pdfium } = this
    const page = this.#page(index)
    const links: PageLink[] = []
    if (page === 0) return links
    const toView = this.#toView(index)
    // Room for the position in the list at byte 0, the link's handle at 4 and four floats of its
    // rectangle from 8 on.
    withAlloc(pdfium, 24, place => {
      const [next, link, rect] = [place, place + 4, place + 8]
      // The enumeration starts at 0, and PDFium moves this number on with each call, so the loop
      // must leave it alone.
      pdfium.memory.HEAP32[next / 4] = 0
      while (pdfium.FPDFLink_Enumerate(page, next, link)) {
        const handle = pdfium.memory.HEAP32[link / 4]!
        if (!pdfium.FPDFLink_GetAnnotRect(handle, rect)) continue
        // PDFium puts top before bottom here. The numbers are taken out at once, as the view shows
        // memory that the next link overwrites.
        const [left, top, right, bottom] = pdfium.memory.HEAPF32.subarray(rect / 4, rect / 4 + 4) as unknown as Box
        const box = mapBox(toView, [left, bottom, right, top])
        const action = pdfium.FPDFLink_GetAction(handle)
        // A place in the document goes before an address, and a link that yields neither is left
        // out.
        const target = this.#targetOf(pdfium.FPDFLink_GetDest(this.#doc, handle), action)
        if (target) links.push({ box, target })
        else if (action !== 0 && pdfium.FPDFAction_GetType(action) === OPENS_ADDRESS) {
          const written = readUtf8(pdfium, (buffer, size) => pdfium.FPDFAction_GetURIPath(this.#doc, action, buffer, size))
          const url = safeExternalUrl(written.replace(/^www\./i, 'http://$&'), WEB_AND_MAIL)
          if (url) links.push({ box, url })
        }
      }
    })
    return links
  }

  readFields(index: number): FormField[] {
    const page = this.#page(index)
    return page === 0 ? [] : readFormFields(this.pdfium, this.#form, { page: index, handle: page, toView: this.#toView(index) })
  }

  readRules(index: number): Box[] {
    const page = this.#page(index)
    return page === 0 ? [] : readPageRules(this.pdfium, page, this.#toView(index))
  }

  readCells(index: number): Box[] {
    const page = this.#page(index)
    return page === 0 ? [] : readPageCells(this.pdfium, this.#doc, page, this.#toView(index))
  }

  readNotes(from: number, to: number): SavedNote[] {
    const notes: SavedNote[] = []
    for (let page = from; page < Math.min(to, this.#shapes.length); page++) {
      const handle = this.#page(page)
      // The file goes along because the parent of a reply sometimes has to be looked up there.
      if (handle !== 0) notes.push(...readSavedNotes(this.pdfium, { page, handle, toView: this.#toView(page) }, this.#file))
    }
    return notes
  }

  find(query: SearchQuery, from: number, to: number): TextRange[] {
    const ranges: TextRange[] = []
    for (let page = from; page < Math.min(to, this.#shapes.length); page++) {
      for (const [start, end] of findInText(this.#wordsOf(page), query)) ranges.push({ page, start, end })
    }
    return ranges
  }

  /** 0 for a page that is damaged. */
  #page(index: number): number {
    const handle = this.#pages.get(index) ?? this.pdfium.FPDF_LoadPage(this.#doc, index)
    // A Map keeps the order of insertion, so taking the entry out and putting it back makes this
    // page the last used one.
    this.#pages.delete(index)
    if (handle === 0) return 0
    this.#pages.set(index, handle)
    // Closes from the least recently used end until the limit holds, so a 13th page costs the
    // first. A handle is therefore good only until enough other pages have been asked for, and
    // should not be stored elsewhere.
    for (const [oldest, old] of this.#pages) {
      if (this.#pages.size <= LOADED_PAGES) break
      this.pdfium.FPDF_ClosePage(old)
      this.#pages.delete(oldest)
    }
    return handle
  }

  #shapeOf(index: number): PageShape {
    const { pdfium } = this
    // Two floats, width and height. The size is read without loading the page, which keeps opening
    // a long document cheap.
    return withAlloc(pdfium, 8, place => {
      const isThere = pdfium.FPDF_GetPageSizeByIndexF(this.#doc, index, place) !== 0
      const [width = 0, height = 0] = pdfium.memory.HEAPF32.subarray(place / 4, place / 4 + 2)
      return isThere && width > 0 && height > 0 ? { width, height } : A4
    })
  }

  #toView(index: number): Matrix {
    const { pdfium } = this
    const { width, height } = this.#shapes[index]!
    const page = this.#page(index)
    // Without a page to ask, this is the plain flip of an upright page: a y of 100 on A4 is shown
    // at 742.
    if (page === 0) return [1, 0, 0, -1, 0, height]
    return withAlloc(pdfium, 8, place => {
      const view = (x: number, y: number): [number, number] => {
        pdfium.FPDF_PageToDevice(page, 0, 0, Math.round(width * FINER), Math.round(height * FINER), 0, x, y, place, place + 4)
        return [pdfium.memory.HEAP32[place / 4]! / FINER, pdfium.memory.HEAP32[place / 4 + 1]! / FINER]
      }
      // Three points settle the matrix: the origin gives the shift, the other two what one unit
      // along x and y becomes. An upright A4 page answers (0, 842), (1000, 842) and (0, -158),
      // which makes [1, 0, 0, -1, 0, 842]. Turned pages come out right as well, since PDFium
      // applies their rotation.
      const [[x, y], [right, rightY], [upX, up]] = [view(0, 0), view(FAR, 0), view(0, FAR)]
      return [(right - x) / FAR, (rightY - y) / FAR, (upX - x) / FAR, (up - y) / FAR, x, y]
    })
  }

  /** Fields that wait for a signature count as well for PDFium. */
  #isSigned(): boolean {
    const { pdfium } = this
    // PDFium answers -1 when it cannot count, which becomes an empty list here.
    const fields = Array.from({ length: Math.max(0, pdfium.FPDF_GetSignatureCount(this.#doc)) }, (_, at) => at)
    // Without a buffer the call only tells the size of the signature, which is 0 for a field that
    // nobody has signed.
    return fields.some(at => pdfium.FPDFSignatureObj_GetContents(pdfium.FPDF_GetSignatureObject(this.#doc, at), 0, 0) > 0)
  }

  #readProperties(): ShownPdf['properties'] {
    const { pdfium } = this
    const read = (name: string): string =>
      withText(pdfium, name, key => readUtf16(pdfium, (buffer, size) => pdfium.FPDF_GetMetaText(this.#doc, key, buffer, size)))
    return { title: read('Title'), author: read('Author'), subject: read('Subject'), keywords: read('Keywords') }
  }

  #readOutline(): OutlineEntry[] {
    const { pdfium } = this
    // Shared by all levels of the recursion, so it limits the outline as a whole.
    let count = 0
    const read = (parent: number, level: number): OutlineEntry[] => {
      const entries: OutlineEntry[] = []
      let entry = pdfium.FPDFBookmark_GetFirstChild(this.#doc, parent)
      // The depth check stops an entry that contains itself, the count a row of siblings that runs
      // in a circle. What was read until then is kept.
      while (entry !== 0 && level < MOST_OUTLINE_LEVELS && ++count < MOST_OUTLINE_ENTRIES) {
        const handle = entry
        const title = readUtf16(pdfium, (buffer, size) => pdfium.FPDFBookmark_GetTitle(handle, buffer, size))
        const target = this.#targetOf(pdfium.FPDFBookmark_GetDest(this.#doc, handle), pdfium.FPDFBookmark_GetAction(handle))
        // The file marks an entry that is closed at first with a negative count.
        const isFolded = pdfium.FPDFBookmark_GetCount(handle) < 0
        entries.push({ title, ...(target && { target }), ...(isFolded && { isFolded }), children: read(handle, level + 1) })
        entry = pdfium.FPDFBookmark_GetNextSibling(this.#doc, handle)
      }
      return entries
    }
    return read(0, 0)
  }

  #targetOf(destination: number, action: number): Target | undefined {
    const { pdfium } = this
    const isJump = action !== 0 && pdfium.FPDFAction_GetType(action) === GOES_TO
    // The entry's own destination goes first, and its action is asked only when there is none.
    const place = destination || (isJump ? pdfium.FPDFAction_GetDest(this.#doc, action) : 0)
    const page = place === 0 ? -1 : pdfium.FPDFDest_GetDestPageIndex(this.#doc, place)
    // Catches the -1 for no place as well as a page number that the document does not have.
    if (!this.#shapes[page]) return undefined
    // Six numbers of four bytes: the flags are numbers 0 to 2 and the values 3 to 5, so y has its
    // flag at 1 and its value at 4.
    return withAlloc(pdfium, 24, found => {
      // Whether there are x, y and zoom, and then their values. For a view that fits the page it writes nothing.
      const hasPlace = pdfium.FPDFDest_GetLocationInPage(place, found, found + 4, found + 8, found + 12, found + 16, found + 20)
      if (!hasPlace) return { page }
      const hasY = pdfium.memory.HEAP32[found / 4 + 1] !== 0
      const [x, y] = [pdfium.memory.HEAPF32[found / 4 + 3]!, pdfium.memory.HEAPF32[found / 4 + 4]!]
      return hasY ? { page, point: [x, y] } : { page }
    })
  }
}
