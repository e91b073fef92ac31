// The comments on a page, and what is marked and drawn there.

import { readEntry, withAlloc, withText, type PdfFile, type Pdfium } from '../../../main/pdf/pdfium'
import { ANNOT_NUMBERS, type PdfAnnotKind, type PdfRect } from '../../../main/pdf/edit/channels'
import type { Box, Matrix, SavedNote } from './messages'
import { mapBox, mapPoint, pointsOf } from './places'

/** By PDFium's numbers. Links, fields, windows of notes and the like are nobody's comment. */
const KINDS = new Map<number, PdfAnnotKind>(Object.entries(ANNOT_NUMBERS).map(([kind, number]) => [number, kind as PdfAnnotKind]))
/**
 * Kinds that lie on text. Only these are asked for their marked places and get an excerpt.
 */
const ON_WORDS: ReadonlySet<PdfAnnotKind> = new Set(['highlight', 'underline', 'squiggly', 'strikeout'])
const INK = 15
/**
 * Which of an annotation's two colors colorOf asks for, in PDFium's numbers.
 */
const [BORDER, INSIDE] = [0, 1]
/**
 * How far each edge may be off for findInk to take two rectangles as the same.
 */
const SAME_PLACE_PT = 2
/**
 * Four corners, each with an x and a y of four bytes.
 */
const QUAD_BYTES = 32
const POINT_BYTES = 8
/** The corners of a circle that is drawn as lines. */
const CORNERS = 32
/**
 * The bit among an annotation's flags that keeps it from being drawn.
 */
const HIDDEN = 2
/**
 * Matches any run of white space, so double spaces shrink to one as well.
 */
const LINE_ENDS = /\s+/g
/**
 * Only the year is required, and each later part may be missing. What follows the match is
 * ignored.
 */
const DATE = /^D:(\d{4})(\d\d)?(\d\d)?(\d\d)?(\d\d)?(\d\d)?(?:([+-])(\d\d)'?(\d\d)?|Z)?/

/**
 * The number and the handle have to mean the same page: PDFium reads by the handle, while the
 * number goes into keys and answers.
 */
export interface NotedPage {
  page: number
  /** PDFium's. */
  handle: number
  toView: Matrix
}

/**
 * Goes through the page's annotations in their order and closes each one before the next. The
 * handle has to be a loaded page, as callers sort out 0 beforehand.
 */
export function readSavedNotes(pdfium: Pdfium, { page, handle, toView }: NotedPage, file: PdfFile): SavedNote[] {
  const notes: SavedNote[] = []
  const count = pdfium.FPDFPage_GetAnnotCount(handle)
  // Loaded at the first note that lies on words, shared by the later ones and closed after the
  // loop. Pages without such notes never pay for it.
  let textPage = 0
  let places: ReadonlyMap<number, number> | undefined
  for (let at = 0; at < count; at++) {
    const annotation = pdfium.FPDFPage_GetAnnot(handle, at)
    if (annotation === 0) continue
    const kind = KINDS.get(pdfium.FPDFAnnot_GetSubtype(annotation))
    const contents = readEntry(pdfium, annotation, 'Contents').trim()
    // A note without words has nothing to show and is skipped, while a mark or drawing counts even
    // without a comment.
    if (kind && (contents !== '' || kind !== 'note')) {
      const isMarkedText = ON_WORDS.has(kind)
      if (isMarkedText) textPage ||= pdfium.FPDFText_LoadPage(handle)
      const rect = rectOf(pdfium, annotation)
      const box = mapBox(toView, rect)
      const marked = isMarkedText ? markedPlaces(pdfium, annotation) : []
      const lines = linesOf(pdfium, annotation, kind, rect)
      const color = colorOf(pdfium, annotation)
      // The time of the last change, or that of creation where the first is empty. A change date
      // that cannot be read gives no time at all.
      const writtenMs = timeOf(readEntry(pdfium, annotation, 'M') || readEntry(pdfium, annotation, 'CreationDate'))
      const parent = parentOf(pdfium, annotation, file)
      // The table is built at the first reply and then reused. A parent that is not on this page
      // is not found, and the note then stands on its own.
      const replyTo = parent ? (places ??= placesByNumber(pdfium, handle)).get(parent) : undefined
      notes.push({
        key: keyOf(page, at),
        page,
        kind,
        box,
        pieces: marked.length > 0 ? marked.map(place => mapBox(toView, place)) : [box],
        ...(lines && { lines: lines.map(line => pointsOf(line).flatMap(point => mapPoint(toView, point))) }),
        toView,
        rect,
        objNum: pdfium.EPDFAnnot_GetObjectNumber(annotation),
        author: readEntry(pdfium, annotation, 'T'),
        contents,
        excerpt: textPage === 0 ? '' : wordsAt(pdfium, textPage, marked),
        ...(color && { color }),
        ...(writtenMs !== undefined && { writtenMs }),
        ...(replyTo !== undefined && { replyTo: keyOf(page, replyTo) }),
      })
    }
    pdfium.FPDFPage_CloseAnnot(annotation)
  }
  if (textPage !== 0) pdfium.FPDFText_ClosePage(textPage)
  return notes
}

/** The last one that lies there. */
export function findInk(pdfium: Pdfium, { page, handle, toView }: NotedPage, wanted: PdfRect): SavedNote | undefined {
  // Backwards, because later annotations are drawn over earlier ones.
  for (let at = pdfium.FPDFPage_GetAnnotCount(handle) - 1; at >= 0; at--) {
    const annotation = pdfium.FPDFPage_GetAnnot(handle, at)
    if (annotation === 0) continue
    const rect = pdfium.FPDFAnnot_GetSubtype(annotation) === INK ? rectOf(pdfium, annotation) : undefined
    const objNum = pdfium.EPDFAnnot_GetObjectNumber(annotation)
    pdfium.FPDFPage_CloseAnnot(annotation)
    // Also passes over everything that is not ink, as its rect is undefined. All four edges must
    // fit: 100 and 101.5 count as the same, 100 and 103 do not.
    if (!rect?.every((edge, side) => Math.abs(edge - wanted[side]!) <= SAME_PLACE_PT)) continue
    const box = mapBox(toView, rect)
    return { key: keyOf(page, at), page, kind: 'ink', box, pieces: [box], toView, rect, objNum, author: '', contents: '', excerpt: '' }
  }
  return undefined
}

/** Answers what shows them again. */
export function hideNotes(pdfium: Pdfium, page: number, handle: number, keys: readonly string[]): () => void {
  // Keys of other pages are skipped. The annotations found stay open until the returned function
  // runs, so that one has to be called exactly once.
  const hidden = keys.flatMap(key => {
    const [notePage, at] = key.split(':').map(Number) as [number, number]
    const annotation = notePage === page && handle !== 0 ? pdfium.FPDFPage_GetAnnot(handle, at) : 0
    return annotation === 0 ? [] : { annotation, flags: pdfium.FPDFAnnot_GetFlags(annotation) }
  })
  // Starts only after all flags have been read. A key that is given twice therefore still
  // remembers the original flags both times, and a note that was hidden before stays hidden
  // afterwards.
  for (const { annotation, flags } of hidden) pdfium.FPDFAnnot_SetFlags(annotation, flags | HIDDEN)
  return () => {
    for (const { annotation, flags } of hidden) {
      pdfium.FPDFAnnot_SetFlags(annotation, flags)
      pdfium.FPDFPage_CloseAnnot(annotation)
    }
  }
}

/**
 * The place in the page's list, not a lasting identity: "3:1" is the second annotation of the
 * fourth page, and removing the first one would make it "3:0". hideNotes takes the key apart
 * again.
 */
export function keyOf(page: number, at: number): string {
  return `${page}:${at}`
}

export function rectOf(pdfium: Pdfium, annotation: number): PdfRect {
  return withAlloc(pdfium, 16, place => {
    pdfium.FPDFAnnot_GetRect(annotation, place)
    // PDFium writes top before bottom, and the answer swaps them into left, bottom, right, top.
    const [left, top, right, bottom] = pdfium.memory.HEAPF32.slice(place / 4, place / 4 + 4) as unknown as PdfRect
    return [left, bottom, right, top]
  })
}

function colorOf(pdfium: Pdfium, annotation: number, part = BORDER): [number, number, number] | undefined {
  return withAlloc(pdfium, 16, place => {
    // The function of the same name without the E answers only for notes without a drawing of their own.
    if (!pdfium.EPDFAnnot_GetColor(annotation, part, place, place + 4, place + 8)) return undefined
    // From 0 to 255 into 0 to 1, so 255, 51, 0 becomes 1, 0.2, 0.
    const [red = 0, green = 0, blue = 0] = pdfium.memory.HEAPU32.slice(place / 4, place / 4 + 3)
    return [red / 255, green / 255, blue / 255]
  })
}

/** The number of its object. */
function parentOf(pdfium: Pdfium, annotation: number, file: PdfFile): number | undefined {
  if (!withText(pdfium, 'IRT', key => pdfium.FPDFAnnot_HasKey(annotation, key))) return undefined
  const parent = withText(pdfium, 'IRT', key => pdfium.FPDFAnnot_GetLinkedAnnot(annotation, key))
  // When PDFium finds no annotation behind the entry, the number of the object is looked up in the
  // file itself.
  if (parent === 0) return file.referenceIn(pdfium.EPDFAnnot_GetObjectNumber(annotation), 'IRT')
  const number = pdfium.EPDFAnnot_GetObjectNumber(parent)
  // The parent was opened as a handle of its own and has to be closed here, apart from the note
  // that the caller closes.
  pdfium.FPDFPage_CloseAnnot(parent)
  return number
}

/** Where the page lists its annotations, by the numbers of their objects: asked for one of them, PDFium would look through all. */
function placesByNumber(pdfium: Pdfium, page: number): ReadonlyMap<number, number> {
  const places = new Map<number, number>()
  // Backwards, so that of two annotations with the same number the earlier place is written last
  // and stays.
  for (let at = pdfium.FPDFPage_GetAnnotCount(page) - 1; at >= 0; at--) {
    const annotation = pdfium.FPDFPage_GetAnnot(page, at)
    if (annotation === 0) continue
    places.set(pdfium.EPDFAnnot_GetObjectNumber(annotation), at)
    pdfium.FPDFPage_CloseAnnot(annotation)
  }
  return places
}

/** In the page's own space: left, top, right and bottom. */
function markedPlaces(pdfium: Pdfium, annotation: number): Box[] {
  return Array.from({ length: pdfium.FPDFAnnot_CountAttachmentPoints(annotation) }, (_, at) =>
    withAlloc(pdfium, QUAD_BYTES, place => {
      // A quad that cannot be read becomes an empty list, which flat() removes.
      if (!pdfium.FPDFAnnot_GetAttachmentPoints(annotation, at, place)) return []
      const corners = pointsOf(pdfium.memory.HEAPF32.slice(place / 4, place / 4 + 8))
      // The smallest and largest values are taken, so the order in which a program wrote the
      // corners does not matter.
      const [xs, ys] = [corners.map(([x]) => x), corners.map(([, y]) => y)]
      return [[Math.min(...xs), Math.max(...ys), Math.max(...xs), Math.min(...ys)] as const]
    }),
  ).flat()
}

function wordsAt(pdfium: Pdfium, textPage: number, places: readonly Box[]): string {
  const pieces = places.map(edges => {
    // The first call has no buffer and only answers the length, in units of two bytes.
    const length = pdfium.FPDFText_GetBoundedText(textPage, ...edges, 0, 0)
    // Two spare bytes keep the buffer from being empty: 5 letters take 12 bytes, none take 2.
    return withAlloc(pdfium, 2 * length + 2, buffer => {
      const read = pdfium.FPDFText_GetBoundedText(textPage, ...edges, buffer, length)
      return new TextDecoder('utf-16le').decode(pdfium.memory.HEAPU8.slice(buffer, buffer + 2 * read)).replaceAll('\0', '')
    })
  })
  return pieces.join(' ').replace(LINE_ENDS, ' ').trim()
}

/** In the page's own space. Nothing for what fills its place. */
function linesOf(
  pdfium: Pdfium,
  annotation: number,
  kind: SavedNote['kind'],
  [left, bottom, right, top]: PdfRect,
): ArrayLike<number>[] | undefined {
  // Copies the points, two floats each, so they no longer depend on the borrowed memory.
  const readPoints = (place: number, count: number): Float32Array => pdfium.memory.HEAPF32.slice(place / 4, place / 4 + 2 * count)
  // Some programs highlight with them.
  if ((kind === 'rect' || kind === 'ellipse' || kind === 'polygon') && colorOf(pdfium, annotation, INSIDE)) return undefined
  switch (kind) {
    case 'ink':
      return Array.from({ length: pdfium.FPDFAnnot_GetInkListCount(annotation) }, (_, path) => {
        // Asked without a buffer first, to learn how many points the path has.
        const count = pdfium.FPDFAnnot_GetInkListPath(annotation, path, 0, 0)
        return withAlloc(pdfium, POINT_BYTES * count, place => {
          pdfium.FPDFAnnot_GetInkListPath(annotation, path, place, count)
          return readPoints(place, count)
        })
      })
    case 'line':
      return withAlloc(pdfium, 2 * POINT_BYTES, place =>
        pdfium.FPDFAnnot_GetLine(annotation, place, place + POINT_BYTES) ? [readPoints(place, 2)] : undefined,
      )
    case 'polygon':
    case 'polyline': {
      const count = pdfium.FPDFAnnot_GetVertices(annotation, 0, 0)
      const corners = withAlloc(pdfium, POINT_BYTES * count, place => {
        pdfium.FPDFAnnot_GetVertices(annotation, place, count)
        return [...readPoints(place, count)]
      })
      // A polygon repeats its first point to close the outline, while a polyline stays open.
      return count === 0 ? undefined : [kind === 'polygon' ? [...corners, ...corners.slice(0, 2)] : corners]
    }
    case 'rect':
      // Five points, the first one again at the end, to draw all four sides.
      return [[left, bottom, right, bottom, right, top, left, top, left, bottom]]
    case 'ellipse': {
      const point = (angle: number): number[] => [
        (left + right + (right - left) * Math.cos(angle)) / 2,
        (bottom + top + (top - bottom) * Math.sin(angle)) / 2,
      ]
      // One point more than there are corners, so that the last falls on the first. Between left 0
      // and right 100, the angle 0 gives an x of 100 and half a turn gives 0.
      return [Array.from({ length: CORNERS + 1 }, (_, corner) => point((2 * Math.PI * corner) / CORNERS)).flat()]
    }
    default:
      return undefined
  }
}

function timeOf(date: string): number | undefined {
  // Missing parts fall back to the first month, the first day and midnight.
  const [, year, month = 1, day = 1, hours = 0, minutes = 0, seconds = 0, sign, east = 0, eastMinutes = 0] = DATE.exec(date) ?? []
  if (year === undefined) return undefined
  const parts = [Number(year), Number(month) - 1, Number(day), Number(hours), Number(minutes), Number(seconds)] as const
  // How far the written time is ahead of UTC, to be subtracted: 12:00 with +02'00' is 7,200,000 ms
  // ahead and becomes 10:00. Without an offset the time is taken as UTC.
  const aheadMs = (sign === '-' ? -1 : 1) * (Number(east) * 60 + Number(eastMinutes)) * 60_000
  return Date.UTC(...parts) - aheadMs
}
