// One lane of the check of edits: every document is changed in one place, and compared with what it was.

import { spawnSync } from 'node:child_process'
import { createCanvas, loadImage } from '@napi-rs/canvas'
import { PDFDocument, PDFName, PDFTextField, type PDFField, type PDFPage } from '@pdfme/pdf-lib'
import { errorCode, errorText } from '../../common'
import { applySaveRequest } from '../../main/pdf/edit'
import type { PdfRect, PdfSaveRequest, PdfTextEdit } from '../../main/pdf/edit/channels'
import { readUtf16, withAlloc, withPdfDocument, type Pdfium } from '../../main/pdf/pdfium'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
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
  /** Where the page may look otherwise, by the number of the page. */
  places: readonly Place[]
  /** These may be others. */
  words: string
}

const DOTS_PER_INCH = 72
const PAGES = 2
const MARGIN_PT = 6
/** They cannot be opened without a password, or saved with one. */
const PROTECTED = /^(?:encrypted|broken)/
/** Letters that hardly a font of these documents has. */
const FOREIGN = 'Żółw'
const ADDED = 'Draft 2'

const [lane, lanes] = process.argv.slice(2).map(Number) as [number, number]
const wanted = process.env.PDF_EDITS ?? ''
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
  for (const edited of await editsOf(bytes)) {
    const { what, request } = edited
    try {
      before ??= steady(see(bytes), see(bytes))
    } catch {
      // The other program cannot draw it either.
      return finding
    }
    try {
      const saved = await applySaveRequest(bytes, { path: '', formValues: [], markups: [], ...request }, { nowMs: 0 }, tools)
      const refused = (saved.skippedTextEdits ?? saved.skippedTextInserts ?? []).length
      finding.refused += refused
      finding.applied += Math.max(1, request.textEdits?.length ?? 0) - refused
      finding.problems.push(...(await problemsOf(before, see(saved.bytes), edited)).map(problem => `${problem}, ${what}`))
    } catch (error) {
      if (errorCode(error) === 'protected-file') return finding
      finding.problems.push(`not saved, ${what}: ${errorText(error)}`)
    }
  }
  return finding
}

interface Seen {
  /** Nothing for a page that the other program draws otherwise each time. */
  pictures: (Buffer | undefined)[]
  words: string[]
  /** 0 for a sound file, 1 for one with warnings, 2 for a damaged one. */
  damage: number
}

function see(pdf: Uint8Array): Seen {
  const { stdout } = spawnSync('pdftotext', ['-l', String(PAGES), '-', '-'], { input: pdf, encoding: 'utf8' })
  const { status } = spawnSync('qpdf', ['--check', '-'], { input: pdf })
  const words = stdout.split(/\s+/).filter(Boolean)
  return { pictures: pdfPictures(pdf, DOTS_PER_INCH, { most: PAGES }), words, damage: [0, 3, 2].indexOf(status ?? 2) }
}

function steady(one: Seen, other: Seen): Seen {
  return { ...one, pictures: one.pictures.map((picture, page) => (picture?.equals(other.pictures[page]!) ? picture : undefined)) }
}

async function problemsOf(before: Seen, after: Seen, { places, words }: Edited): Promise<string[]> {
  const problems: string[] = []
  if (after.damage > before.damage) problems.push('qpdf finds the structure damaged')
  const left = new Map<string, number>()
  for (const word of after.words) left.set(word, (left.get(word) ?? 0) + 1)
  // Readers part the words of a line in different ways, and some write two letters as one.
  const changed = plain(words)
  const lost = before.words.filter(word => {
    const count = left.get(word) ?? 0
    left.set(word, count - 1)
    return count < 1 && !changed.includes(plain(word))
  })
  if (lost.length > 0) problems.push(`words are lost (${lost.slice(0, 5).join(' ')})`)
  for (const [page, picture] of before.pictures.entries()) {
    if (!picture) continue
    const here = places.flatMap(([on, place]) => (on === page ? [place] : []))
    const [one, other] = await Promise.all([picture, after.pictures[page]!].map(drawn => pixelsWithout(drawn, here)))
    // The other program has not found the page in the first file.
    if (one!.length === 1) continue
    let count = 0
    for (let at = 0; at < one!.length; at++) if (one![at] !== other![at]) count++
    if (count > 0 || one!.length !== other!.length) problems.push(`other marks differ (${count} pixels of page ${page + 1})`)
  }
  return problems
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
async function editsOf(bytes: Uint8Array): Promise<Edited[]> {
  const edits: Edited[] = []
  try {
    withPdfDocument(tools.pdfium, bytes, doc => {
      const lines: Line[] = []
      for (let pageIndex = 0; pageIndex < Math.min(PAGES, tools.pdfium.FPDF_GetPageCount(doc)); pageIndex++) {
        const page = tools.pdfium.FPDF_LoadPage(doc, pageIndex)
        if (page === 0) continue
        if (isShownWhole(tools.pdfium, page)) {
          const all = linesOf(tools.pdfium, page)
          const isFree = all.every(({ rect: [left, bottom] }) => bottom > 40 || left > 150)
          if (edits.length === 0 && isFree) edits.push(addedText(pageIndex))
          // Turned text would grow downwards.
          const found = all.filter(({ text, rect: [left, bottom, right, top] }) => /\p{L}{3}/u.test(text) && right - left > top - bottom)
          for (const line of new Set([found[0], found[found.length >> 1], found.at(-1)])) if (line) lines.push({ ...line, pageIndex })
        }
        tools.pdfium.FPDF_ClosePage(page)
      }
      if (lines.length > 0) edits.push(changedWord('a word changed', lines), changedWord('a foreign word', lines, FOREIGN))
    })
  } catch {
    return []
  }
  const filled = await filledField(bytes).catch(() => undefined)
  return filled ? [...edits, filled] : edits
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
  return { what: 'a text added', request: { textInserts: [insert] }, places: [[pageIndex, [20, 17, 60, 29]]], words: '' }
}

interface Line {
  text: string
  rect: PdfRect
  pageIndex: number
}

/** One word of each line becomes `word`, or else another word of the line. */
function changedWord(what: string, lines: readonly Line[], word?: string): Edited {
  const textEdits = lines.map(({ text, rect, pageIndex }): PdfTextEdit => {
    const words = text.split(' ')
    const at = words.length >> 1
    words[at] = word ?? words.find((other, place) => place !== at && other.length > 2) ?? words[at]!
    return { pageIndex, oldText: text, newText: words.join(' '), rect, fontSize: rect[3] - rect[1] }
  })
  const places = textEdits.map(({ pageIndex, rect: [left, bottom, right, top], oldText, newText }): Place => {
    const longer = Math.max(0, newText.length - oldText.length + 2) * (top - bottom)
    return [pageIndex, [left, bottom, right + longer, top]]
  })
  return { what, request: { textEdits }, places, words: lines.map(({ text }) => text).join(' ') }
}

async function filledField(bytes: Uint8Array): Promise<Edited | undefined> {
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
  const field = doc.getForm().getFields().find(isPlain)
  if (!field) return undefined
  const places = field.acroField.getWidgets().flatMap(widget => {
    const { x, y, width, height } = widget.getRectangle()
    return pages.map((_, page): Place => [page, [x, y, x + width, y + height]])
  })
  const request = { formValues: [{ kind: 'text' as const, name: field.getName(), value: ADDED }] }
  return { what: 'a field filled', request, places, words: (field as PDFTextField).getText() ?? '' }
}

function linesOf(pdfium: Pdfium, page: number): { text: string; rect: PdfRect }[] {
  const textPage = pdfium.FPDFText_LoadPage(page)
  const lines = withAlloc(pdfium, 32, place =>
    Array.from({ length: pdfium.FPDFText_CountRects(textPage, 0, -1) }, (_, at) => {
      pdfium.FPDFText_GetRect(textPage, at, place, place + 8, place + 16, place + 24)
      const [left, top, right, bottom] = [...pdfium.memory.HEAPF64.subarray(place >> 3, (place >> 3) + 4)] as PdfRect
      const text = readUtf16(
        pdfium,
        (buffer, size) => 2 * (pdfium.FPDFText_GetBoundedText(textPage, left, top, right, bottom, buffer, size / 2) + 1),
      )
      return { text: text.replaceAll('\0', '').trim(), rect: [left, bottom, right, top] as PdfRect }
    }),
  )
  pdfium.FPDFText_ClosePage(textPage)
  return lines.filter(line => !/[\r\n]/.test(line.text) && lines.every(other => other === line || !areBeside(line.rect, other.rect)))
}

/** Pieces of one line, which the program's user changes as one text. A longer word in one of them would lie over the next. */
function areBeside([left, bottom, right, top]: PdfRect, [otherLeft, otherBottom, otherRight, otherTop]: PdfRect): boolean {
  const height = Math.max(top - bottom, otherTop - otherBottom)
  return Math.min(top, otherTop) > Math.max(bottom, otherBottom) && Math.max(left - otherRight, otherLeft - right) < 2 * height
}
