// Pages whose objects change. PDFium would write all of a page's drawing anew from what it has read of it, and leave out what it does not
// know: rare colours, flat shapes, words that readers take for the letters. So it only tells what has become of the texts and pictures, and
// writes the new ones on sheets of their own; the page's drawing gets them from there.

import {
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_PATH,
  FPDF_PAGEOBJ_TEXT,
  objectBounds,
  objectMatrix,
  topObjects,
  type ObjectMatrix,
  type Pdfium,
} from '../../pdfium'
import type { Point, Rect } from '../../layout/measures'
import { shiftOf, type LineShift } from '../content-stream'

export interface PageChanges {
  pageIndex: number
  /** The texts and pictures that the page had, in the order of drawing. */
  marks: readonly ChangedMark[]
  added: readonly AddedObject[]
  /** Lines that go elsewhere: the bullets and rules that the page draws for them follow. */
  shifts: readonly LineShift[]
}

/** A text or a picture of a page. */
export interface SeenMark {
  isText: boolean
  /** Where it begins. */
  at: Point
}

export interface ChangedMark extends SeenMark {
  /** 'redrawn': it is among the added objects now, and says what it said. */
  fate: 'stays' | 'gone' | 'redrawn' | Point
  /** The number that the document's structure has for it; less than 0 for none. */
  number: number
}

export interface AddedObject {
  /** The mark beside which it is drawn; nothing for what lies over everything. */
  beside?: number
  isBefore: boolean
  /** The mark that has the same colours: PDFium knows the usual kinds alone. */
  colorsOf?: number
  box: Rect
  /** The number of the sheet that has it, and its place among the texts there; pictures are alone. */
  sheet: number
  text?: number
}

interface OldObject {
  isText: boolean
  isImage: boolean
  matrix: ObjectMatrix
  number: number
}

interface OpenPage {
  page: number
  old: Map<number, OldObject>
  shifts: LineShift[]
  /** Rules, areas and drawn bullets that still stand where they were; looked for with the first line that goes elsewhere. */
  shapes?: Map<number, Rect>
}

/** The neighbours of a new object, among those that the page had. */
interface Neighbours {
  order: readonly number[]
  old: ReadonlyMap<number, OldObject>
  markOf: ReadonlyMap<number, number>
  /** These stay where they are; texts and pictures that have gone are looked for from `from` on. */
  before: number
  from: number
  after: number
}

/** In the order of drawing, with PDFium's handles. */
export function seenMarks(pdfium: Pdfium, page: number): (SeenMark & { object: number })[] {
  return topObjects(pdfium, page).flatMap(object => {
    const type = pdfium.FPDFPageObj_GetType(object)
    if (type !== FPDF_PAGEOBJ_TEXT && type !== FPDF_PAGEOBJ_IMAGE) return []
    const { e, f } = objectMatrix(pdfium, object) ?? NOWHERE
    return { object, isText: type === FPDF_PAGEOBJ_TEXT, at: { x: e, y: f } }
  })
}

const [WIDTH, HEIGHT] = [600, 800]
const HARDLY = 0.0001
/** PDFium's numbers have seven digits. */
const HARDLY_PT = 0.001
const NOWHERE: ObjectMatrix = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 }

export class ChangedPages {
  readonly #pages = new Map<number, OpenPage>()
  /** Their letters, pictures or looks are others. */
  readonly #redrawn = new Set<number>()
  readonly #reworded = new Set<number>()
  readonly #above = new Set<number>()
  readonly #colors = new Map<number, number>()
  readonly #removed: number[] = []

  constructor(
    private readonly pdfium: Pdfium,
    private readonly doc: number,
  ) {}

  /** 0 for a page that cannot be read. */
  open(pageIndex: number): number {
    const known = this.#pages.get(pageIndex)
    if (known) return known.page
    const { pdfium } = this
    const page = pdfium.FPDF_LoadPage(this.doc, pageIndex)
    if (page === 0) return 0
    const old = new Map(
      topObjects(pdfium, page).map(object => {
        const type = pdfium.FPDFPageObj_GetType(object)
        const [isText, isImage] = [type === FPDF_PAGEOBJ_TEXT, type === FPDF_PAGEOBJ_IMAGE]
        const matrix = isText || isImage ? objectMatrix(pdfium, object) : undefined
        return [object, { isText, isImage, matrix: matrix ?? NOWHERE, number: pdfium.FPDFPageObj_GetMarkedContentID(object) }]
      }),
    )
    this.#pages.set(pageIndex, { page, old, shifts: [] })
    return page
  }

  redraw(object: number): void {
    this.#redrawn.add(object)
  }

  /** What readers said in its place is no longer true. */
  reword(object: number): void {
    this.#reworded.add(object)
  }

  /** A new object in the colours of an old one. */
  colorLike(object: number, model: number): void {
    this.#colors.set(object, model)
  }

  /** Puts the object over everything that the page has. */
  putAbove(object: number): void {
    this.#above.add(object)
  }

  /** A line of the page goes elsewhere, or a part of it, with what belongs to it. What has gone with a part stays there. */
  shiftLine(pageIndex: number, line: Rect, [x, y]: readonly [number, number], isPart = false): void {
    const { pdfium } = this
    const open = this.#pages.get(pageIndex)!
    const shift: LineShift = { line, by: { x, y }, isPart }
    open.shifts.push(shift)
    open.shapes ??= shapesOf(pdfium, open.page)
    for (const [object, box] of open.shapes) {
      if (!shiftOf(box, [shift])) continue
      pdfium.FPDFPageObj_Transform(object, 1, 0, 0, 1, x, y)
      open.shapes.delete(object)
    }
  }

  /** Until the end: another object would get its handle, and be taken for it. */
  keepRemoved(object: number): void {
    this.#removed.push(object)
  }

  /** Takes what is new off the pages, and writes it on sheets behind them. */
  take(): PageChanges[] {
    return [...this.#pages].flatMap(([pageIndex, open]) => {
      const changes = this.#changesOf(pageIndex, open)
      return changes.added.length > 0 || changes.marks.some(({ fate }) => fate !== 'stays') ? changes : []
    })
  }

  close(): void {
    for (const { page } of this.#pages.values()) this.pdfium.FPDF_ClosePage(page)
    this.#pages.clear()
    for (const object of this.#removed.splice(0)) this.pdfium.FPDFPageObj_Destroy(object)
  }

  #changesOf(pageIndex: number, { page, old, shifts }: OpenPage): PageChanges {
    const { pdfium } = this
    const now = topObjects(pdfium, page)
    const left = new Set(now)
    const order = [...old.keys()]
    const placeIn = new Map(order.map((object, place) => [object, place]))
    const fates = new Map([...old].map(([object, was]) => [object, this.#fateOf(object, was, left)]))
    const marks = order.filter(object => old.get(object)!.isText || old.get(object)!.isImage)
    const markOf = new Map(marks.map((object, mark) => [object, mark]))
    const stays = (object: number): boolean => old.has(object) && fates.get(object) !== 'redrawn' && fates.get(object) !== 'gone'

    const fresh: { object: number; place: Pick<AddedObject, 'beside' | 'isBefore'> }[] = []
    let before = -1
    /** Texts are read in the order in which they are drawn, so none comes before the place of the one that it follows. */
    let from = 0
    for (const [at, object] of now.entries()) {
      if (stays(object)) {
        before = placeIn.get(object)!
        from = before + 1
        continue
      }
      const next = now.slice(at).find(stays)
      const after = next === undefined ? order.length : placeIn.get(next)!
      const place = this.#above.has(object) ? { isBefore: false } : this.#placeOf(object, { order, markOf, old, before, from, after })
      if (place.beside !== undefined) from = Math.max(from, placeIn.get(marks[place.beside]!)!)
      fresh.push({ object, place })
    }
    const added = this.#write(page, fresh).map((piece, at): AddedObject => {
      const { object } = fresh[at]!
      const mark = this.#redrawn.has(object) ? undefined : markOf.get(this.#colors.get(object) ?? object)
      return mark === undefined ? piece : { ...piece, colorsOf: mark }
    })
    return {
      pageIndex,
      added,
      shifts,
      marks: marks.map(object => {
        const { isText, matrix, number } = old.get(object)!
        return { isText, at: { x: matrix.e, y: matrix.f }, fate: fates.get(object)!, number }
      }),
    }
  }

  #fateOf(object: number, { isText, isImage, matrix }: OldObject, left: ReadonlySet<number>): ChangedMark['fate'] {
    if (!left.has(object) || this.#reworded.has(object)) return 'gone'
    if (this.#redrawn.has(object)) return 'redrawn'
    // Nothing else on a page is ever changed.
    if (!isText && !isImage) return 'stays'
    const { a, b, c, d, e, f } = objectMatrix(this.pdfium, object) ?? NOWHERE
    const isSame = (['a', 'b', 'c', 'd'] as const).every(name => Math.abs(matrix[name] - { a, b, c, d }[name]) < HARDLY)
    const by = { x: e - matrix.e, y: f - matrix.f }
    const hasMoved = Math.abs(by.x) > HARDLY_PT || Math.abs(by.y) > HARDLY_PT
    if (isSame && !hasMoved) return 'stays'
    return isSame && isText ? by : 'redrawn'
  }

  /** Where an old text or picture has gone, else beside the nearest one in the order of drawing. */
  #placeOf(object: number, { order, markOf, old, before, from, after }: Neighbours): Pick<AddedObject, 'beside' | 'isBefore'> {
    const { e, f } = objectMatrix(this.pdfium, object) ?? NOWHERE
    const distance = (one: number): number => Math.hypot(old.get(one)!.matrix.e - e, old.get(one)!.matrix.f - f)
    const [gone] = order
      .slice(from, after)
      .filter(one => markOf.has(one))
      .toSorted((one, other) => distance(one) - distance(other))
    if (gone !== undefined) return { beside: markOf.get(gone)!, isBefore: false }
    const previous = markOf.get(order[before]!)
    if (previous !== undefined) return { beside: previous, isBefore: false }
    const next = order.slice(after).find(one => markOf.has(one))
    return next === undefined ? { isBefore: false } : { beside: markOf.get(next)!, isBefore: true }
  }

  #write(page: number, fresh: readonly { object: number; place: Pick<AddedObject, 'beside' | 'isBefore'> }[]): AddedObject[] {
    const { pdfium, doc } = this
    const sheets: { handle: number; number: number }[] = []
    const newSheet = (): { handle: number; number: number } => {
      const handle = pdfium.FPDFPage_New(doc, pdfium.FPDF_GetPageCount(doc), WIDTH, HEIGHT)
      const sheet = { handle, number: pdfium.EPDFPage_GetObjectNumber(handle) }
      sheets.push(sheet)
      return sheet
    }
    let texts: { handle: number; number: number } | undefined
    let count = 0
    const added = fresh.map(({ object, place }): AddedObject => {
      const isText = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_TEXT
      const box = objectBounds(pdfium, object)
      if (!box) throw new Error('a new object has no place')
      const sheet = isText ? (texts ??= newSheet()) : newSheet()
      if (!pdfium.FPDFPage_RemoveObject(page, object)) throw new Error('FPDFPage_RemoveObject failed')
      pdfium.FPDFPage_InsertObject(sheet.handle, object)
      return { ...place, box, sheet: sheet.number, ...(isText && { text: count++ }) }
    })
    for (const { handle } of sheets) {
      const isWritten = pdfium.FPDFPage_GenerateContent(handle)
      pdfium.FPDF_ClosePage(handle)
      if (!isWritten) throw new Error('new texts and pictures could not be written')
    }
    return added
  }
}

function shapesOf(pdfium: Pdfium, page: number): Map<number, Rect> {
  return new Map(
    topObjects(pdfium, page).flatMap(object => {
      const box = pdfium.FPDFPageObj_GetType(object) === FPDF_PAGEOBJ_PATH ? objectBounds(pdfium, object) : undefined
      return box ? [[object, box] as const] : []
    }),
  )
}
