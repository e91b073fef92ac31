// One lane of the check of edits: every document is changed in one place, and compared with what it was.

import { spawnSync } from 'node:child_process'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { PDFDocument, PDFName, PDFTextField, type PDFField, type PDFPage } from '@pdfme/pdf-lib'
import { errorCode, errorText } from '../../common'
import { applySaveRequest } from '../../main/pdf/edit'
import type { PdfRect, PdfSaveRequest, PdfTextEdit } from '../../main/pdf/edit/channels'
import { readUtf16, withAlloc, withPdfDocument, type Pdfium } from '../../main/pdf/pdfium'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import { numbersFrom } from '../../test/fakes/random-numbers'
import { testPdfTools } from '../../test/fakes/pdfium'
import { pdfPictures } from '../readers/pdf-pictures'

export interface EditFinding {
  name: string
  problems: string[]
  applied: number
  refused: number
}

type Place = readonly [page: number, place: PdfRect]

interface Edited {
  what: string
  request: Partial<PdfSaveRequest>
  /** Where the page may look and read otherwise, by the number of the page. */
  places: readonly Place[]
  /** These are there afterwards, each so many times. */
  typed: readonly string[]
}

const PLACED = /<page width="[^"]+" height="([^"]+)"|<word xMin="([^"]+)" yMin="([^"]+)" xMax="([^"]+)" yMax="([^"]+)">([^<]*)/g
const NOT_DRAWN = 'pdftoppm cannot draw it'
const DOTS_PER_INCH = 72
const PAGES = 2
const MARGIN_PT = 6
/** Some pages are no larger than a letter. */
const LEAST_SIDE_PT = 100
/** They cannot be opened without a password, or saved with one. */
const PROTECTED = /^(?:encrypted|broken)/
/** Letters that hardly a font of these documents has. */
const FOREIGN = 'Żółw'
/** Of a line's height: so far do letters lean out of their place, or reach over those that were there. */
const BEYOND = 0.2
const HARDLY_TURNED = 0.01
const ADDED = 'Draft2027'
/** By document and edit: why it may look or read otherwise. */
const KNOWN: Readonly<Record<string, string>> = {
  'pdf.js__issue2391-1.pdf, a text added': 'the other program reads nothing of a page with unknown words',
  'pdf.js__issue2391-1.pdf, a foreign word': 'the other program reads nothing of a page with unknown words',
  'pdf.js__issue7439.pdf, a word changed': 'the line holds control characters, which cannot be written again',
  'pdf.js__issue7439.pdf, a foreign word': 'the line holds control characters, which cannot be written again',
  'pdf.js__issue11403_reduced.pdf, a foreign word': 'the line has three signs for blanks, so it is written anew as a whole',
  'pdf.js__issue17492.pdf, a field filled': 'other entries lack their font, which the form lists afterwards: now they are shown',
  'pdf.js__knockout_groups_test.pdf, a word changed': 'colours that shine through each other are rounded once less',
  'pdf.js__knockout_groups_test.pdf, a foreign word': 'colours that shine through each other are rounded once less',
  'qpdf__split-content-stream-errors.pdf, a text added': 'the other program reads nothing of a page with a damaged part',
}

const [lane, lanes] = process.argv.slice(2).map(Number) as [number, number]
const wanted = process.env.PDF_EDITS ?? ''
const seed = Number(process.env.PDF_EDITS_SEED ?? 1)
const documents = [
  ...corpusFiles('pdf', /\.pdf$/).map(name => ['pdf', name]),
  ...corpusFiles('public/pdf', /\.pdf$/).map(name => ['public/pdf', name]),
]
const tools = await testPdfTools()
for (const [at, [kind, name]] of documents.entries()) {
  if (at % lanes !== lane || PROTECTED.test(name!) || !name!.includes(wanted)) continue
  process.send!(await findingOf(name!, readCorpusFile(kind!, name!)))
}
process.disconnect()

async function findingOf(name: string, bytes: Uint8Array): Promise<EditFinding> {
  const finding: EditFinding = { name, problems: [], applied: 0, refused: 0 }
  let before: Seen | undefined
  const { edits, first } = await editsOf(bytes)
  for (const edited of edits) {
    const { what, request } = edited
    if (Object.hasOwn(KNOWN, `${name}, ${what}`)) continue
    try {
      before ??= steady(see(bytes, first), see(bytes, first))
    } catch (error) {
      if (!errorText(error).startsWith(NOT_DRAWN)) throw error
      return finding
    }
    try {
      const saved = await applySaveRequest(bytes, { path: '', formValues: [], markups: [], ...request }, { nowMs: 0 }, tools)
      const refused = (saved.skippedTextEdits ?? saved.skippedTextInserts ?? []).length
      finding.refused += refused
      finding.applied += Math.max(1, request.textEdits?.length ?? 0) - refused
      const typed = refused > 0 ? [] : edited.typed
      finding.problems.push(
        ...(await problemsOf(before, see(saved.bytes, first), { ...edited, typed })).map(problem => `${problem}, ${what}`),
      )
    } catch (error) {
      if (errorCode(error) === 'protected-file') return finding
      finding.problems.push(`not saved, ${what}: ${errorText(error)}`)
    }
  }
  return finding
}

interface Seen {
  /** The first of the pages that are looked at. */
  first: number
  /** Nothing for a page that the other program draws otherwise each time. */
  pictures: (Buffer | undefined)[]
  words: Word[]
  /** Of the pages. */
  heights: number[]
  /** 0 for a sound file, 1 for one with warnings, 2 for a damaged one. */
  damage: number
}

interface Word {
  text: string
  page: number
  /** From the upper left corner. */
  box: PdfRect
}

function see(pdf: Uint8Array, first: number): Seen {
  const pages = ['-f', first + 1, '-l', first + PAGES].map(String)
  const { stdout } = spawnSync('pdftotext', ['-bbox', ...pages, '-', '-'], { input: pdf, encoding: 'utf8', maxBuffer: Infinity })
  const { status } = spawnSync('qpdf', ['--check', '-'], { input: pdf })
  const words: Word[] = []
  const heights: number[] = []
  for (const [, height, left, top, right, bottom, text] of stdout.matchAll(PLACED)) {
    if (text === undefined) heights.push(Number(height))
    else
      words.push({ text: plain(text), page: first + heights.length - 1, box: [left, top, right, bottom].map(Number) as unknown as PdfRect })
  }
  const pictures = pdfPictures(pdf, DOTS_PER_INCH, { most: PAGES, first })
  return { first, heights, pictures, words, damage: [0, 3, 2].indexOf(status ?? 2) }
}

function steady(one: Seen, other: Seen): Seen {
  return { ...one, pictures: one.pictures.map((picture, page) => (picture?.equals(other.pictures[page]!) ? picture : undefined)) }
}

async function problemsOf(before: Seen, after: Seen, { places, typed }: Edited): Promise<string[]> {
  const problems: string[] = []
  if (after.damage > before.damage) problems.push('qpdf finds the structure damaged')
  const left = new Map<string, number>()
  for (const { text } of after.words) left.set(text, (left.get(text) ?? 0) + 1)
  const elsewhere = before.words.filter(word => !places.some(place => isAt(place, word, before)))
  const lost = elsewhere.filter(({ text }) => {
    const count = left.get(text) ?? 0
    left.set(text, count - 1)
    return count < 1
  })
  if (lost.length > 0)
    problems.push(
      `words are lost (${lost
        .slice(0, 5)
        .map(({ text }) => text)
        .join(' ')})`,
    )
  const all = after.words.map(({ text }) => text).join('')
  const missing = typed.filter(word => !all.includes(plain(word)))
  if (missing.length > 0) problems.push(`new words are not found (${missing.join(' ')})`)
  for (const [page, picture] of before.pictures.entries()) {
    if (!picture) continue
    const here = places.flatMap(([on, place]) => (on === before.first + page ? [place] : []))
    const [one, other] = await Promise.all([picture, after.pictures[page]!].map(drawn => pixelsWithout(drawn, here)))
    // The other program has not found the page in the first file.
    if (one!.length === 1) continue
    let count = 0
    for (let at = 0; at < one!.length; at++) if (one![at] !== other![at]) count++
    if (count > 0 || one!.length !== other!.length) problems.push(`other marks differ (${count} pixels of page ${before.first + page + 1})`)
  }
  return problems
}

function isAt([page, [left, bottom, right, top]]: Place, word: Word, { first, heights }: Seen): boolean {
  const [x0, y0, x1, y1] = word.box
  const height = heights[word.page - first]!
  return page === word.page && x0 < right && x1 > left && height - y1 < top && height - y0 > bottom
}

function plain(text: string): string {
  return text.normalize('NFKC').replaceAll(/[\s\p{C}]/gu, '')
}

async function pixelsWithout(picture: Uint8Array, places: readonly PdfRect[]): Promise<Uint32Array> {
  const image = await loadImage(picture)
  const context = createCanvas(image.width, image.height).getContext('2d')
  context.drawImage(image, 0, 0)
  context.fillStyle = 'white'
  for (const [left, bottom, right, top] of places) {
    context.fillRect(left - MARGIN_PT, image.height - top - MARGIN_PT, right - left + 2 * MARGIN_PT, top - bottom + 2 * MARGIN_PT)
  }
  return new Uint32Array(context.getImageData(0, 0, image.width, image.height).data.buffer)
}

/** On upright pages that are shown whole. */
async function editsOf(bytes: Uint8Array): Promise<{ edits: Edited[]; first: number }> {
  const edits: Edited[] = []
  const random = numbersFrom(seed)
  let first = 0
  let isRoomy = true
  try {
    withPdfDocument(tools.pdfium, bytes, doc => {
      const lines: Line[] = []
      const count = tools.pdfium.FPDF_GetPageCount(doc)
      first = random(Math.max(1, count - PAGES + 1))
      for (let pageIndex = first; pageIndex < Math.min(first + PAGES, count); pageIndex++) {
        const page = tools.pdfium.FPDF_LoadPage(doc, pageIndex)
        if (page === 0) continue
        if (isShownWhole(tools.pdfium, page)) {
          const all = linesOf(tools.pdfium, page)
          const isFree = all.every(({ rect: [left, bottom] }) => bottom > 40 || left > 150)
          const isLarge = Math.min(tools.pdfium.FPDF_GetPageWidthF(page), tools.pdfium.FPDF_GetPageHeightF(page)) > LEAST_SIDE_PT
          isRoomy &&= isLarge
          if (edits.length === 0 && isFree && isLarge) edits.push(addedText(pageIndex))
          // Turned text would grow downwards.
          const found = all.filter(({ text, rect: [left, bottom, right, top] }) => /\p{L}{3}/u.test(text) && right - left > top - bottom)
          for (const line of new Set([0, 1, 2].map(() => found[random(Math.max(1, found.length))])))
            if (line) lines.push({ ...line, pageIndex })
        }
        tools.pdfium.FPDF_ClosePage(page)
      }
      if (lines.length > 0) {
        const foreign = changedWord('a foreign word', lines, random, FOREIGN)
        // Beside a small page nobody finds it.
        edits.push(changedWord('a word changed', lines, random), isRoomy ? foreign : { ...foreign, typed: [] })
      }
    })
  } catch {
    return { edits: [], first }
  }
  const filled = await filledField(bytes, first).catch(() => undefined)
  return { edits: filled ? [...edits, filled] : edits, first }
}

function isShownWhole(pdfium: Pdfium, page: number): boolean {
  return withAlloc(pdfium, 32, place => {
    const box = (read: Pdfium['FPDFPage_GetMediaBox']): string | undefined =>
      read(page, place, place + 4, place + 8, place + 12) ? pdfium.memory.HEAPF32.subarray(place >> 2, (place >> 2) + 4).join() : undefined
    const whole = box(pdfium.FPDFPage_GetMediaBox)
    const shown = box(pdfium.FPDFPage_GetCropBox)
    return pdfium.FPDFPage_GetRotation(page) === 0 && whole?.startsWith('0,0,') === true && (shown === undefined || shown === whole)
  })
}

function addedText(pageIndex: number): Edited {
  const insert = { pageIndex, text: ADDED, origin: [20, 20] as [number, number], fontSize: 8, color: [0, 0, 0] as [number, number, number] }
  return { what: 'a text added', request: { textInserts: [insert] }, places: [[pageIndex, [20, 17, 70, 29]]], typed: [ADDED] }
}

interface Line {
  text: string
  rect: PdfRect
  /** From the lowest letter that its font may draw there to the highest. */
  reach: readonly [bottom: number, top: number]
  /** Where its letters begin, as far as they are read one by one. */
  lefts: readonly number[]
  pageIndex: number
}

/** One word of each line becomes `word`, or else another word of the line. */
function changedWord(what: string, lines: readonly Line[], random: (below: number) => number, word?: string): Edited {
  const textEdits = lines.map(({ text, rect, pageIndex }): PdfTextEdit => {
    const words = text.split(' ')
    const at = random(words.length)
    // Letters that the line has are in its font.
    words[at] = word ?? words.find((other, place) => place !== at && other.length > 2) ?? Array.from(words[at]!).toReversed().join('')
    return { pageIndex, oldText: text, newText: words.join(' '), rect, fontSize: rect[3] - rect[1] }
  })
  const places = textEdits.map(({ pageIndex, rect: [start, bottom, right, top], oldText, newText }, at): Place => {
    // What stands before the changed word stays where it is, to the last letter.
    const same = Array.from(oldText).findIndex((letter, place) => letter !== newText[place])
    const left = Math.max(start, lines[at]!.lefts[oldText.slice(0, Math.max(0, same)).search(/\S*$/)] ?? start)
    const [lowest, highest] = lines[at]!.reach
    const longer = Math.max(0, newText.length - oldText.length + 2) * (top - bottom)
    const further = BEYOND * (top - bottom)
    return [pageIndex, [left - further, Math.min(bottom, lowest), right + longer, Math.max(top, highest) + further]]
  })
  return { what, request: { textEdits }, places, typed: word === undefined ? [] : [word] }
}

async function filledField(bytes: Uint8Array, first: number): Promise<Edited | undefined> {
  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  const pages = doc.getPages()
  const isUpright = (page: PDFPage): boolean => page.getRotation().angle === 0 && page.getCropBox().x === 0 && page.getCropBox().y === 0
  if (!pages.every(isUpright)) return undefined
  // Those with scripts, and passwords, show other words than they hold.
  const isPlain = (found: PDFField): boolean =>
    found instanceof PDFTextField &&
    !found.isReadOnly() &&
    !found.isCombed() &&
    !found.isPassword() &&
    !found.acroField.dict.has(PDFName.of('AA')) &&
    (found.getMaxLength() ?? Infinity) > ADDED.length
  const isNear = (found: PDFField): boolean =>
    found.acroField.getWidgets().some(widget => pages.slice(first, first + PAGES).some(({ ref }) => ref === widget.P()))
  const field = doc
    .getForm()
    .getFields()
    .find(found => isPlain(found) && isNear(found))
  if (!field) return undefined
  // Some documents have one for each page, which the program takes for the same.
  const alike = doc
    .getForm()
    .getFields()
    .filter(other => other.getName() === field.getName())
  const places = alike
    .flatMap(other => other.acroField.getWidgets())
    .flatMap(widget => {
      const { x, y, width, height } = widget.getRectangle()
      return pages.map((_, page): Place => [page, [x, y, x + width, y + height]])
    })
  const request = { formValues: [{ kind: 'text' as const, name: field.getName(), value: ADDED }] }
  return { what: 'a field filled', request, places, typed: [ADDED] }
}

function linesOf(pdfium: Pdfium, page: number): Omit<Line, 'pageIndex'>[] {
  const textPage = pdfium.FPDFText_LoadPage(page)
  const lines = withAlloc(pdfium, 32, place =>
    Array.from({ length: pdfium.FPDFText_CountRects(textPage, 0, -1) }, (_, at) => {
      pdfium.FPDFText_GetRect(textPage, at, place, place + 8, place + 16, place + 24)
      const [left, top, right, bottom] = [...pdfium.memory.HEAPF64.subarray(place >> 3, (place >> 3) + 4)] as PdfRect
      const text = readUtf16(
        pdfium,
        (buffer, size) => 2 * (pdfium.FPDFText_GetBoundedText(textPage, left, top, right, bottom, buffer, size / 2) + 1),
      )
      const letter = pdfium.FPDFText_GetCharIndexAtPos(textPage, left, bottom, right - left, top - bottom)
      const isKnown = letter >= 0 && pdfium.FPDFText_GetLooseCharBox(textPage, letter, place)
      const [, highest, , lowest] = pdfium.memory.HEAPF32.subarray(place >> 2, (place >> 2) + 4)
      const reach: Line['reach'] = isKnown ? [lowest!, highest!] : [bottom, top]
      // Text that is upside down grows to the left.
      if (letter >= 0 && Math.abs(pdfium.FPDFText_GetCharAngle(textPage, letter)) > HARDLY_TURNED) return undefined
      const lefts: number[] = []
      for (let at = letter; at >= 0 && pdfium.FPDFText_GetUnicode(textPage, at) === text.codePointAt(lefts.length); at++) {
        pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)
        lefts.push(pdfium.memory.HEAPF64[place >> 3]!)
      }
      return { text: text.replaceAll('\0', '').trim(), rect: [left, bottom, right, top] as PdfRect, reach, lefts }
    }),
  )
  pdfium.FPDFText_ClosePage(textPage)
  return lines
    .flatMap(line => line ?? [])
    .filter((line, _, all) => !/[\r\n]/.test(line.text) && all.every(other => other === line || !areBeside(line.rect, other.rect)))
}

/** Pieces of one line, which the program's user changes as one text. A longer word in one of them would lie over the next. */
function areBeside([left, bottom, right, top]: PdfRect, [otherLeft, otherBottom, otherRight, otherTop]: PdfRect): boolean {
  const height = Math.max(top - bottom, otherTop - otherBottom)
  return Math.min(top, otherTop) > Math.max(bottom, otherBottom) && Math.max(left - otherRight, otherLeft - right) < 2 * height
}
