// What the user has marked since the last save, and how a save asks for it.

import type { PdfColor, PdfDrawing, PdfFormValue, PdfMarkup, PdfSaveRequest } from '../../../main/pdf/edit/channels'
import type { Box, Matrix, PageShape, PageText, TextRange } from '../engine/messages'
import { inverse, mapPoint } from '../engine/places'
import type { WantedPage } from '../reading/page-places'
import { boxesOf, cleanText } from '../reading/selected-text'

export type MarkKind = PdfMarkup['type']

export interface Mark {
  id: string
  kind: MarkKind
  page: number
  color: PdfColor
  /** As the page is shown. */
  boxes: readonly Box[]
  toView: Matrix
  /** The marked words. */
  excerpt: string
  /** Empty for a mark without a note. */
  note: string
  author: string
  createdMs: number
}

/** What the file does not have yet. */
export interface Changes {
  marks: readonly Mark[]
  /** By the field's name. */
  fields: Readonly<Record<string, PdfFormValue>>
  /** All that are left, in their order; missing while they are as in the file. */
  pages?: readonly WantedPage[]
}

export const NO_CHANGES: Changes = { marks: [], fields: {} }

export const COLORS: Readonly<Record<MarkKind, PdfColor>> = {
  highlight: [1, 0.87, 0.45],
  underline: [0.12, 0.36, 0.66],
  strikeout: [0.7, 0.15, 0.12],
}

/** Its icon is 20 points wide. */
const NOTE_PT = 20

export function markText(text: PageText, range: TextRange, kind: MarkKind, author: string): Mark {
  const { page } = range
  return {
    id: crypto.randomUUID(),
    kind,
    page,
    color: COLORS[kind],
    boxes: boxesOf(text, range),
    toView: text.toView,
    excerpt: cleanText(text, range),
    note: '',
    author,
    createdMs: Date.now(),
  }
}

export function saveRequestOf(path: string, { marks, fields, pages }: Changes, shapes: readonly PageShape[]): PdfSaveRequest {
  return {
    path,
    formValues: Object.values(fields),
    markups: marks.map(({ kind, page, color, boxes, toView }) => ({
      type: kind,
      pageIndex: page,
      color,
      quads: boxes.map(box => quadOf(inverse(toView), box)),
    })),
    ...(pages && pageChanges(pages, shapes.length)),
    drawings: marks.filter(({ note }) => note !== '').map(mark => noteOf(mark, shapes[mark.page]!.width)),
  }
}

export function hasChanges({ marks, fields, pages }: Changes): boolean {
  return pages !== undefined || marks.length > 0 || Object.keys(fields).length > 0
}

function pageChanges(pages: readonly WantedPage[], count: number): Pick<PdfSaveRequest, 'rotations' | 'deletedPages' | 'pageOrder'> {
  const order = pages.map(({ page }) => page)
  return {
    rotations: pages.filter(({ turns }) => turns !== 0).map(({ page, turns }) => ({ pageIndex: page, delta: turns * 90 })),
    deletedPages: Array.from({ length: count }, (_, page) => page).filter(page => !order.includes(page)),
    pageOrder: order.some((page, at) => page < (order[at - 1] ?? 0)) ? order : [],
  }
}

/** In the margin, where it covers no words, on the height of the first line. */
export function notePlace({ boxes }: Pick<Mark, 'boxes'>, pageWidth: number): [x: number, y: number] {
  return [pageWidth - NOTE_PT - 8, boxes[0]?.[1] ?? 0]
}

function noteOf(mark: Mark, pageWidth: number): PdfDrawing {
  const { id, page, color, note, author, createdMs, toView } = mark
  const at = mapPoint(inverse(toView), notePlace(mark, pageWidth))
  return { kind: 'note', pageIndex: page, color, at, contents: note, createdMs, localId: id, ...(author && { author }) }
}

function quadOf(toPage: Matrix, [left, top, right, bottom]: Box): number[] {
  return [
    [left, top],
    [right, top],
    [left, bottom],
    [right, bottom],
  ].flatMap(corner => mapPoint(toPage, corner as [number, number]))
}
