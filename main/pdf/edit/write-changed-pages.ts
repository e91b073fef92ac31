// Changed texts and pictures, put into the drawings of their pages. PDFium has written them on sheets of a copy of the document. From there
// comes only what is new: PDFium rounds all numbers of a file, and every page would look a hair different.

import {
  PDFArray,
  PDFDict,
  PDFName,
  PDFRef,
  PDFStream,
  type PDFDocument,
  type PDFObject,
  type PDFPage,
  type PDFPageLeaf,
} from '@pdfme/pdf-lib'
import { composeMatrix } from '../layout/measures'
import { readNumbers } from './annotations'
import type { PdfRect } from './channels'
import { SpliceError, readMarks, readTokens, shiftOf, spliceDrawing, type AddedPiece, type LineShift, type NewText } from './content-stream'
import { ObjectCopier } from './pages'
import { WORDS, rectOf, type AddedObject, type PageChanges } from './page-content'
import { LISTS, PROPERTIES, drawingOf, isAsSeen, ownResources } from './page-drawing'

const RESOURCES = PDFName.of('Resources')
const CONTENTS = PDFName.of('Contents')
const [SUBTYPE, LINK, RECT, QUADS] = ['Subtype', 'Link', 'Rect', 'QuadPoints'].map(name => PDFName.of(name)) as [
  PDFName,
  PDFName,
  PDFName,
  PDFName,
]
const NOTHING_DRAWN = {
  content: new Uint8Array(),
  drawing: { marks: [], shapes: [], calls: [], gaps: [], open: 0, isInText: false, surplus: [] },
}
const TELLING = ['Type', 'Subtype', 'BaseFont', 'Width', 'Height'].map(name => PDFName.of(name))
/** Pictures of the page, and what the program that made it keeps for itself: both show what was there before. */
const OLD_VIEWS = ['Thumb', 'PieceInfo'].map(name => PDFName.of(name))

export interface UnwrittenPage {
  pageIndex: number
  reason: string
}

/** A page whose drawing cannot be read to its end stays as it was. */
export function writeChangedPages(doc: PDFDocument, changes: readonly PageChanges[], sheets: PDFDocument | undefined): UnwrittenPage[] {
  const pages = doc.getPages()
  const resources = sheets && new NewResources(sheets, doc)
  const unwritten: UnwrittenPage[] = []
  for (const change of changes) {
    try {
      writePage(pages[change.pageIndex]!, change, resources)
    } catch (error) {
      if (!(error instanceof SpliceError)) throw error
      unwritten.push({ pageIndex: change.pageIndex, reason: error.message })
    }
  }
  resources?.finish()
  return unwritten
}

function writePage({ doc, node }: PDFPage, { marks, added, shifts }: PageChanges, given: NewResources | undefined): void {
  const resources = ownResources(node)
  const read = drawingOf(node)
  const isRead = read !== undefined && isAsSeen(read.drawing, marks)
  const isAbove = marks.every(({ fate }) => fate === 'stays') && added.every(({ beside }) => beside === undefined)
  if (!isRead && !isAbove) throw new SpliceError('the page is drawn otherwise than it reads')
  const { content, drawing } = isRead ? read : NOTHING_DRAWN
  const sheets = given && new Sheets(given, resources)
  const pieces = added.map((object): AddedPiece => {
    const { beside, isBefore, box, colorsOf } = object
    const drawn = sheets!.drawn(object)
    const colors = colorsOf === undefined ? undefined : drawing.marks[colorsOf]!.state
    const colored =
      typeof drawn === 'string' || !colors ? drawn : { ...drawn, state: { ...drawn.state, fill: colors.fill, stroke: colors.stroke } }
    return { ...(beside !== undefined && { beside }), isBefore, box, drawn: colored }
  })
  const changes = { fates: isRead ? marks : [], added: pieces, shifts }
  const spliced = doc.context.flateStream(spliceDrawing(content, drawing, changes, tag => withoutWords(tag, resources)))
  const old = node.get(CONTENTS)
  const drawn = node.lookup(CONTENTS)
  node.set(RESOURCES, resources)
  // What lies over a page that cannot be read needs nothing of it but its end.
  const parts =
    isRead || !old ? [] : [doc.context.register(doc.context.stream('q ')), ...(drawn instanceof PDFArray ? drawn.asArray() : [old])]
  const end = parts.length > 0 ? [doc.context.register(doc.context.stream(' Q '))] : []
  node.set(CONTENTS, doc.context.obj([...parts, ...end, doc.context.register(spliced)]))
  for (const name of OLD_VIEWS) node.delete(name)
  if (shifts.length > 0) shiftLinks(node, shifts)
}

/** The places of links lie over the page, and their words have gone elsewhere. */
function shiftLinks(node: PDFPageLeaf, shifts: readonly LineShift[]): void {
  for (const entry of node.Annots()?.asArray() ?? []) {
    const link = node.context.lookup(entry)
    if (!(link instanceof PDFDict) || link.lookup(SUBTYPE) !== LINK) continue
    const rect = readNumbers(link.lookup(RECT))
    const by = rect.length === 4 ? shiftOf(rectOf(rect as PdfRect), shifts) : undefined
    if (!by) continue
    for (const name of [RECT, QUADS]) {
      const places = readNumbers(link.lookup(name))
      if (places.length > 0) link.set(name, node.context.obj(places.map((place, at) => place + (at % 2 === 0 ? by.x : by.y))))
    }
  }
}

/** Fonts and pictures of the copy that the document lacks. */
class NewResources {
  readonly #copier: ObjectCopier

  constructor(
    private readonly from: PDFDocument,
    private readonly to: PDFDocument,
  ) {
    this.#copier = new ObjectCopier(from.context, to.context, new Set())
  }

  sheet(number: number): PDFPageLeaf {
    return this.from.context.lookup(PDFRef.of(number), PDFDict) as PDFPageLeaf
  }

  take(value: PDFObject): PDFObject {
    // The copy has the numbers of the document.
    const known = value instanceof PDFRef ? this.to.context.lookup(value) : undefined
    return known && isAlike(known, this.from.context.lookup(value)) ? value : this.#copier.copy(value)
  }

  finish(): void {
    this.#copier.finish()
  }
}

/** Enough to tell a font or picture from something else that has got its number. */
function isAlike(one: PDFObject, other: PDFObject | undefined): boolean {
  const [old, now] = [one, other].map(object => (object instanceof PDFStream ? object.dict : object))
  if (!(old instanceof PDFDict && now instanceof PDFDict)) return false
  return TELLING.every(name => String(old.lookup(name)) === String(now.lookup(name)))
}

/** What PDFium has written, with names that mean the same on the page. */
class Sheets {
  readonly #drawings = new Map<number, { texts: NewText[]; written: string }>()
  #count = 0

  constructor(
    private readonly given: NewResources,
    private readonly resources: PDFDict,
  ) {}

  drawn({ sheet, text }: AddedObject): NewText | string {
    const known = this.#drawings.get(sheet) ?? this.#read(sheet)
    this.#drawings.set(sheet, known)
    return text === undefined ? known.written : known.texts[text]!
  }

  #read(sheet: number): { texts: NewText[]; written: string } {
    const node = this.given.sheet(sheet)
    const names = this.#takeResources(node.Resources())
    const { content } = drawingOf(node)!
    const written = withNames(content, names)
    const texts = readMarks(Buffer.from(written, 'latin1'), () => false).marks.flatMap(mark => {
      if (mark.kind !== 'text') return []
      const { state, shown } = mark
      return { matrix: composeMatrix(state.matrix, state.line), state, shown }
    })
    return { texts, written }
  }

  #takeResources(from: PDFDict | undefined): Map<string, string> {
    const names = new Map<string, string>()
    for (const list of LISTS) {
      const entries = from?.lookup(list)
      if (!(entries instanceof PDFDict) || entries.keys().length === 0) continue
      const known = this.resources.lookup(list)
      const own = known instanceof PDFDict ? known : this.resources.context.obj({})
      this.resources.set(list, own)
      for (const [name, value] of entries.entries()) {
        let fresh = ''
        do fresh = `New${++this.#count}`
        while (own.has(PDFName.of(fresh)))
        own.set(PDFName.of(fresh), this.given.take(value))
        names.set(name.decodeText(), fresh)
      }
    }
    return names
  }
}

function withNames(content: Uint8Array, names: ReadonlyMap<string, string>): string {
  const text = Buffer.from(content).toString('latin1')
  const parts: string[] = []
  let at = 0
  readTokens(content, (kind, from, to) => {
    const name = kind === 'name' ? names.get(text.slice(from + 1, to)) : undefined
    if (name === undefined) return
    parts.push(text.slice(at, from), `/${name}`)
    at = to
  })
  return [...parts, text.slice(at)].join('')
}

/** Readers take the words of a tag for those that are drawn in it, and they were those of the old text. */
function withoutWords(tag: string, resources: PDFDict): string {
  const tokens: { kind: string; from: number; to: number }[] = []
  readTokens(Buffer.from(tag, 'latin1'), (kind, from, to) => void tokens.push({ kind, from, to }))
  const [, named] = tokens
  const properties = resources.lookup(PROPERTIES)
  if (named?.kind === 'name' && properties instanceof PDFDict) {
    // As the drawing writes it: a blank in a name is "#20" there.
    const name = tag.slice(named.from + 1, named.to)
    const entries = properties.lookup(PDFName.of(name))
    if (!(entries instanceof PDFDict) || !WORDS.some(word => entries.has(PDFName.of(word)))) return tag
    const own = entries.clone()
    for (const word of WORDS) own.delete(PDFName.of(word))
    const fresh = `${name}Changed`
    properties.set(PDFName.of(fresh), own)
    return `${tag.slice(0, named.from)}/${fresh}${tag.slice(named.to)}`
  }
  let left = tag
  for (const [at, { kind, from, to }] of [...tokens.entries()].toReversed()) {
    const value = tokens[at + 1]
    if (kind !== 'name' || value?.kind !== 'string' || !WORDS.includes(tag.slice(from + 1, to))) continue
    left = left.slice(0, from) + left.slice(value.to)
  }
  return left
}
