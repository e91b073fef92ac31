// Stamps, filled-in forms and whole pages of other programs are drawings of their own, which a page calls by their names. A text in one of
// them is changed like any other once the page draws it itself.

import { PDFArray, PDFBool, PDFDict, PDFName, PDFNumber, PDFRawStream, PDFStream, type PDFObject, type PDFPage } from '@pdfme/pdf-lib'
import { ownEntry } from '../../../common'
import { composeMatrix, intersectArea, mapRect, type Matrix, type Rect } from '../layout/measures'
import { FPDF_PAGEOBJ_FORM, drawPage, topObjects, withPdfDocument, type Pdfium } from '../pdfium'
import type { PdfTextEdit } from './channels'
import { drawingOfStream, readTokens, type TokenKind } from './content-stream'
import { openDocument } from './open-document'
import { rectOf, visitPages, type OpenDocument } from './page-content'
import { drawingOf, ownResources } from './page-drawing'
import { checkTextEdits } from './page-texts'
import { writeDocument } from './write-document'

const RESOURCES = PDFName.of('Resources')
const CONTENTS = PDFName.of('Contents')
const MATRIX = PDFName.of('Matrix')
const BOX = PDFName.of('BBox')
const LAYER = PDFName.of('OC')
const GROUP = PDFName.of('Group')
const KNOCKOUT = PDFName.of('K')
/** The drawing's words have places in the document's structure by their numbers there. */
const STRUCTURE = PDFName.of('StructParents')
const MCID = PDFName.of('MCID')
/** Drawings call each other, and damaged ones themselves. */
const MOST_LEVELS = 8
/** From which list an operator takes what it names. */
const LIST_OF: Readonly<Record<string, string>> = {
  Tf: 'Font',
  Do: 'XObject',
  gs: 'ExtGState',
  cs: 'ColorSpace',
  CS: 'ColorSpace',
  scn: 'Pattern',
  SCN: 'Pattern',
  sh: 'Shading',
  BDC: 'Properties',
  DP: 'Properties',
  /** Names in a picture that stands in the drawing itself. */
  ID: 'ColorSpace',
}
const COLORS = /^\/(?:CS|ColorSpace)$/
const NUMBER = /^\/MCID$/
const PAIRS: Readonly<Record<string, readonly [kind: 'state' | 'text' | 'tag', by: 1 | -1]>> = {
  q: ['state', 1],
  Q: ['state', -1],
  BT: ['text', 1],
  ET: ['text', -1],
  BDC: ['tag', 1],
  BMC: ['tag', 1],
  EMC: ['tag', -1],
}
/** How many operands they need; some readers draw nothing of a page behind an operator that lacks them, or that they do not know. */
const OPERANDS = new Map(
  [
    'b B b* B* BT BX EX EMC ET f F f* h n q Q s S W W* T* BI ID',
    "BMC cs CS Do g G gs i j J M MP ri SC SCN sc scn sh Tc Tj TJ TL Tr Ts Tw Tz w '",
    'BDC d DP l m Td TD Tf',
    'rg RG "',
    'k K re v y',
    '',
    'c cm Tm',
  ].flatMap((operators, count) => operators.split(' ').map(operator => [operator, count] as const)),
)
/** The longer side of a picture of the page, in pixels. */
const MOST_SIDE = 1200
/** A drawing that is put together by itself is rounded once more. */
const HARDLY_SEEN = 8

/** The document with these texts on their pages; without those whose page would look otherwise. */
export async function withCalledTexts(pdfium: Pdfium, bytes: Uint8Array, called: readonly PdfTextEdit[]): Promise<Uint8Array> {
  if (called.length === 0) return bytes
  const doc = await openDocument(pdfium, bytes)
  const pages = doc.getPages()
  for (const { pageIndex, rect } of called) {
    const page = pages[pageIndex]
    for (let level = 0; page && level < MOST_LEVELS && drawCalled(page, rectOf(rect)); level++);
  }
  const opened = await writeDocument(doc)
  const others = new Set(called.map(({ pageIndex }) => pageIndex).filter(page => !looksAlike(pdfium, [bytes, opened], page)))
  if (others.size === 0) return opened
  const left = called.filter(({ pageIndex }) => !others.has(pageIndex))
  return withCalledTexts(pdfium, bytes, left)
}

/** Those that are not found among what a page draws itself, when it calls drawings. */
export function calledTexts(document: OpenDocument, edits: readonly PdfTextEdit[]): PdfTextEdit[] {
  const { pdfium } = document
  const near: PdfTextEdit[] = []
  visitPages(document, edits, {
    unreadable: () => {},
    visit({ page }, onPage) {
      if (topObjects(pdfium, page).some(object => pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_FORM)) near.push(...onPage)
    },
  })
  const checks = near.length > 0 ? checkTextEdits(document, near) : []
  return near.filter((_, at) => checks[at]!.code === 'text-not-found')
}

/** Whether the page drew something there by its name, and draws it itself now. */
function drawCalled({ doc: { context }, node }: PDFPage, place: Rect): boolean {
  const read = drawingOf(node)
  if (!read) return false
  const resources = ownResources(node)
  const text = Buffer.from(read.content).toString('latin1')
  const parts: string[] = []
  let at = 0
  for (const { name, from, to, state } of read.drawing.calls) {
    const drawing = entriesOf(resources, 'XObject')?.lookup(PDFName.of(name))
    const written = drawing instanceof PDFStream ? writtenOut(drawing, state.matrix, place, resources) : undefined
    if (written === undefined) continue
    parts.push(text.slice(at, from), written)
    at = to
  }
  if (parts.length === 0) return false
  const content = Buffer.from([...parts, text.slice(at)].join(''), 'latin1')
  node.set(RESOURCES, resources)
  node.set(CONTENTS, context.register(context.flateStream(content)))
  return true
}

/** As a part of the page; nothing for what lies elsewhere, and what means something else there. */
function writtenOut(drawing: PDFStream, outer: Matrix, place: Rect, resources: PDFDict): string | undefined {
  const { dict } = drawing
  const box = numbersOf(dict.lookup(BOX))
  const content = drawingOfStream(drawing)
  if (box.length !== 4 || !content || dict.has(STRUCTURE) || hasKnockout(dict) || !isSound(content)) return undefined
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = numbersOf(dict.lookup(MATRIX))
  const matrix = composeMatrix(outer, { a, b, c, d, e, f })
  const [left, bottom, right, top] = box as [number, number, number, number]
  const all = mapRect(matrix, {
    x0: Math.min(left, right),
    y0: Math.min(bottom, top),
    x1: Math.max(left, right),
    y1: Math.max(bottom, top),
  })
  if (intersectArea(all, place) === 0) return undefined

  const own = dict.lookup(RESOURCES)
  const drawn =
    own instanceof PDFDict ? withNames(content, new SharedNames(own, resources, matrix)) : Buffer.from(content).toString('latin1')
  const layer = dict.get(LAYER)
  const [begin, end] = layer ? [`/OC /${addEntry(resources, 'Properties', layer)} BDC`, 'EMC'] : ['', '']
  const clip = `${left} ${bottom} ${right - left} ${top - bottom} re W n`
  return ` ${begin} q ${[a, b, c, d, e, f].join(' ')} cm ${clip}\n${drawn}\nQ ${end} `
}

/** Whether parts of it hide what is behind them instead of shining through, which PDFium does not show. */
function hasKnockout(dict: PDFDict, seen = new Set<PDFDict>()): boolean {
  if (seen.has(dict)) return false
  seen.add(dict)
  const [group, own] = [dict.lookup(GROUP), dict.lookup(RESOURCES)]
  if (group instanceof PDFDict && group.lookup(KNOCKOUT) === PDFBool.True) return true
  const inner = own instanceof PDFDict ? entriesOf(own, 'XObject') : undefined
  return (inner?.keys() ?? []).some(name => {
    const drawing = inner!.lookup(name)
    return drawing instanceof PDFStream && hasKnockout(drawing.dict, seen)
  })
}

/** Every reader understands it, and what it begins it also ends. */
function isSound(content: Uint8Array): boolean {
  const text = Buffer.from(content).toString('latin1')
  const open = { state: 0, text: 0, tag: 0 }
  let isKnown = true
  let count = 0
  readTokens(content, (kind, from, to) => {
    count++
    if (kind !== 'operator' && kind !== 'image') return
    const operator = kind === 'image' ? 'ID' : text.slice(from, to)
    const pair = ownEntry(PAIRS, operator)
    if (pair) isKnown &&= (open[pair[0]] += pair[1]) >= 0
    isKnown &&= count > (OPERANDS.get(operator) ?? Infinity)
    count = 0
  })
  return isKnown && Object.values(open).every(left => left === 0)
}

/** What a drawing has under its own names, and the page under others. */
class SharedNames {
  readonly #known = new Map<string, string>()

  constructor(
    private readonly from: PDFDict,
    private readonly to: PDFDict,
    private readonly matrix: Matrix,
  ) {}

  /** The page's name; nothing for what the drawing has not in this list, such as the usual colour spaces. */
  nameFor(list: string, name: string): string | undefined {
    const key = `${list} ${name}`
    const known = this.#known.get(key)
    const entry = known === undefined ? entriesOf(this.from, list)?.get(PDFName.of(name)) : undefined
    if (!entry) return known
    const added = addEntry(this.to, list, this.#onPage(list, entry))
    this.#known.set(key, added)
    return added
  }

  #onPage(list: string, entry: PDFObject): PDFObject {
    const { context } = this.to
    const value = context.lookup(entry)
    const dict = value instanceof PDFStream ? value.dict : value
    if (!(dict instanceof PDFDict) || !(list === 'Pattern' || dict.has(MCID))) return entry
    const own = dict.clone()
    own.delete(MCID)
    if (list !== 'Pattern') return context.register(own)
    // A pattern lies on the page by the numbers of the drawing around it.
    const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = numbersOf(dict.lookup(MATRIX))
    const { matrix } = this
    own.set(MATRIX, context.obj(Object.values(composeMatrix(matrix, { a, b, c, d, e, f }))))
    return context.register(value instanceof PDFRawStream ? PDFRawStream.of(own, value.contents) : own)
  }
}

interface Operand {
  kind: TokenKind
  from: number
  to: number
}

function withNames(content: Uint8Array, names: SharedNames): string {
  const text = Buffer.from(content).toString('latin1')
  const parts: string[] = []
  let at = 0
  let operands: Operand[] = []
  const textOf = ({ from, to }: Operand): string => text.slice(from, to)
  const replace = (from: number, to: number, by: string): void => {
    parts.push(text.slice(at, from), by)
    at = to
  }
  readTokens(content, (kind, from, to) => {
    if (kind !== 'operator' && kind !== 'image') return void operands.push({ kind, from, to })
    const operator = kind === 'image' ? 'ID' : text.slice(from, to)
    const list = ownEntry(LIST_OF, operator)
    const named = operator === 'ID' ? valueOf(operands, textOf, COLORS) : list === 'Properties' ? operands[1] : operands.findLast(isName)
    const number = list === 'Properties' ? valueOf(operands, textOf, NUMBER) : undefined
    operands = []
    const name = list && named && isName(named) ? names.nameFor(list, textOf(named).slice(1)) : undefined
    if (name !== undefined) replace(named!.from, named!.to, `/${name}`)
    // The page counts its own parts.
    else if (number) replace(text.lastIndexOf('/', number.from), number.to, '')
  })
  return [...parts, text.slice(at)].join('')
}

function valueOf(operands: readonly Operand[], textOf: (operand: Operand) => string, key: RegExp): Operand | undefined {
  const at = operands.findIndex(operand => key.test(textOf(operand)))
  return at < 0 ? undefined : operands[at + 1]
}

function isName({ kind }: Operand): boolean {
  return kind === 'name'
}

function entriesOf(resources: PDFDict, list: string): PDFDict | undefined {
  const entries = resources.lookup(PDFName.of(list))
  return entries instanceof PDFDict ? entries : undefined
}

/** Answers its name. */
function addEntry(resources: PDFDict, list: string, value: PDFObject): string {
  const entries = entriesOf(resources, list) ?? resources.context.obj({})
  resources.set(PDFName.of(list), entries)
  let number = entries.keys().length
  while (entries.has(PDFName.of(`Own${number}`))) number++
  entries.set(PDFName.of(`Own${number}`), value)
  return `Own${number}`
}

function numbersOf(value: PDFObject | undefined): number[] {
  if (!(value instanceof PDFArray)) return []
  return Array.from({ length: value.size() }, (_, at) => value.lookup(at)).flatMap(item =>
    item instanceof PDFNumber ? item.asNumber() : [],
  )
}

/** A mask, or letters that shine through each other, may count for the drawing as a whole. */
function looksAlike(pdfium: Pdfium, files: readonly [Uint8Array, Uint8Array], index: number): boolean {
  const [one, other] = files.map(bytes =>
    withPdfDocument(pdfium, bytes, doc => {
      const page = pdfium.FPDF_LoadPage(doc, index)
      const [width, height] = [pdfium.FPDF_GetPageWidthF(page), pdfium.FPDF_GetPageHeightF(page)]
      const size = Math.min(1, MOST_SIDE / Math.max(width, height))
      const image = drawPage(pdfium, page, { width: Math.ceil(width * size), height: Math.ceil(height * size) })
      pdfium.FPDF_ClosePage(page)
      return image?.rgba
    }),
  )
  return one !== undefined && other !== undefined && one.every((value, at) => Math.abs(value - other[at]!) < HARDLY_SEEN)
}
