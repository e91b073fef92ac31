// What the user puts on a page: ink, shapes, texts, pictures and notes. Each fills a box, so all are moved and sized alike.

import type { PdfColor, PdfPoint, PdfSaveRequest } from '../../../main/pdf/edit/channels'
import type { Box, Matrix } from '../engine/messages'
import { inverse, mapBox, mapPoint, pointsOf } from '../engine/places'
import { bytesOf } from '../content/content-changes'
import { answeredNote, type Reply } from './answers'

interface Pen {
  color: PdfColor
  widthPt: number
}

export interface TextLook {
  kind: 'text'
  text: string
  /** The same in lines that have room. */
  shown?: string
  /** As wide as the user made it; other texts go on up to the page's edge. */
  columnPt?: number
  sizePt: number
  color: PdfColor
}

/** Points inside are parts of the box, from 0 to 1. */
export type DrawingLook =
  /** Each path is x, y, x, y and so on. */
  | ({ kind: 'ink'; paths: readonly (readonly number[])[]; fieldName?: string; sign?: 'check' | 'cross' } & Pen)
  | ({ kind: 'rect' | 'ellipse' } & Pen)
  | ({ kind: 'line' | 'arrow'; ends: readonly [fromX: number, fromY: number, toX: number, toY: number] } & Pen)
  /** A data URL. */
  | { kind: 'signature'; picture: string; fieldName?: string }
  /** A part of the page from the save on. */
  | { kind: 'picture'; picture: string; opacity: number }
  | TextLook
  | { kind: 'note'; text: string; color: PdfColor; author: string; createdMs: number; replies?: readonly Reply[] }

export type Drawing = DrawingLook & {
  id: string
  page: number
  /** As the page was shown when this was put there. */
  box: Box
  toView: Matrix
  /** How far the page was turned then, against the file: so everything is written upright. */
  turns?: number
}

/** Shares of a line's size: from its top to the baseline, and from one baseline to the next. */
export const TEXT_ASCENT = 0.8
export const TEXT_LEADING = 1.2
/** From a drawing to its copy. */
const BESIDE_PT = 12
/** What still can be hit and seen. */
const LEAST_PT = 6

/** Tick and cross, for forms without fields. */
export const TICK: readonly (readonly number[])[] = [[0, 0.55, 0.38, 1, 1, 0]]
export const CROSS: readonly (readonly number[])[] = [
  [0, 0, 1, 1],
  [1, 0, 0, 1],
]

/** Strokes as they were drawn on the page. */
export function inkOf(strokes: readonly (readonly number[])[]): { box: Box; paths: number[][] } {
  const box = boxAround(strokes.flat())
  const [left, top, right, bottom] = box
  const part = (value: number, at: number): number =>
    at % 2 === 0 ? (value - left) / Math.max(1e-6, right - left) : (value - top) / Math.max(1e-6, bottom - top)
  return { box, paths: strokes.map(stroke => stroke.map(part)) }
}

export function boxAround(points: readonly number[]): Box {
  const [xs, ys] = [points.filter((_, at) => at % 2 === 0), points.filter((_, at) => at % 2 === 1)]
  const least = (values: readonly number[]): number => values.reduce((one, other) => Math.min(one, other), Infinity)
  const most = (values: readonly number[]): number => values.reduce((one, other) => Math.max(one, other), -Infinity)
  return [least(xs), least(ys), most(xs), most(ys)]
}

/** `x` and `y` are parts of the box. */
export function pointIn([left, top, right, bottom]: Box, x: number, y: number): [number, number] {
  return [left + x * (right - left), top + y * (bottom - top)]
}

export function movedBox([left, top, right, bottom]: Box, across: number, down: number): Box {
  return [left + across, top + down, right + across, bottom + down]
}

/** Where a copy lies: on the page, which may be smaller than that of the first one, and beside what lies there, so that both are seen. */
export function pastedBox(copied: Box, [width, height]: readonly [number, number], taken: readonly Box[]): Box {
  const box = movedBox(copied, Math.min(0, width - copied[2]), Math.min(0, height - copied[3]))
  const [across, down] = [box[0] + box[2] < width ? BESIDE_PT : -BESIDE_PT, box[1] + box[3] < height ? BESIDE_PT : -BESIDE_PT]
  let steps = 0
  const isTaken = (): boolean => taken.some(([left, top]) => left === box[0] + steps * across && top === box[1] + steps * down)
  while (isTaken()) steps++
  return movedBox(box, steps * across, steps * down)
}

/** The corners of a box, as `sizedBox` names them. */
export const CORNERS = [
  [false, false],
  [true, false],
  [true, true],
  [false, true],
] as const

/** `corner` goes to the point, the one across stays. `ratio` is that of width to height, where it is to stay. */
export function sizedBox(
  box: Box,
  corner: readonly [right: boolean, bottom: boolean],
  [x, y]: readonly [number, number],
  ratio?: number,
): Box {
  const [isRight, isBottom] = corner
  const [fixedX, fixedY] = [isRight ? box[0] : box[2], isBottom ? box[1] : box[3]]
  let width = Math.max(LEAST_PT, isRight ? x - fixedX : fixedX - x)
  let height = Math.max(LEAST_PT, isBottom ? y - fixedY : fixedY - y)
  if (ratio !== undefined) [width, height] = width / height > ratio ? [width, width / ratio] : [height * ratio, height]
  const [left, top] = [isRight ? fixedX : fixedX - width, isBottom ? fixedY : fixedY - height]
  return [left, top, left + width, top + height]
}

/** In the order in which they lie on each other. */
export function drawingRequests(drawings: readonly Drawing[]): Pick<PdfSaveRequest, 'drawings' | 'stamps' | 'textInserts'> {
  const request = { drawings: [], stamps: [], textInserts: [] } as Required<ReturnType<typeof drawingRequests>>
  for (const drawing of drawings) {
    // Somebody is about to write there.
    if ('text' in drawing && drawing.text.trim() === '') continue
    const { page: pageIndex, box, toView } = drawing
    const toPage = inverse(toView)
    const place = (x: number, y: number): PdfPoint => mapPoint(toPage, pointIn(box, x, y))
    const rect = mapBox(toPage, box) as [number, number, number, number]
    switch (drawing.kind) {
      case 'ink': {
        const { color, widthPt, fieldName } = drawing
        const paths = drawing.paths.map(path => pointsOf(path).flatMap(([x, y]) => place(x, y)))
        request.drawings.push({ kind: 'ink', pageIndex, color, width: widthPt, paths, ...(fieldName && { formFieldName: fieldName }) })
        break
      }
      case 'rect':
      case 'ellipse':
        request.drawings.push({ kind: drawing.kind, pageIndex, color: drawing.color, width: drawing.widthPt, rect })
        break
      case 'line':
      case 'arrow': {
        const [fromX, fromY, toX, toY] = drawing.ends
        const ends = { from: place(fromX, fromY), to: place(toX, toY) }
        request.drawings.push({ kind: drawing.kind, pageIndex, color: drawing.color, width: drawing.widthPt, ...ends })
        break
      }
      case 'signature': {
        const { picture, fieldName } = drawing
        request.drawings.push({
          kind: 'image',
          pageIndex,
          image: bytesOf(picture),
          rect,
          rotate: turnOf(toView),
          ...(fieldName && { formFieldName: fieldName }),
        })
        break
      }
      case 'picture':
        request.stamps.push({ pageIndex, image: bytesOf(drawing.picture), rect, rotate: turnOf(toView), opacity: drawing.opacity })
        break
      case 'text': {
        const { text, shown = text, sizePt, color } = drawing
        request.textInserts.push({
          pageIndex,
          text: shown,
          origin: mapPoint(toPage, [box[0], box[1] + sizePt * TEXT_ASCENT]),
          fontSize: sizePt,
          // As the page shows it, or a font of the same widths.
          font: 'arial',
          color: color.map(part => Math.round(part * 255)) as [number, number, number],
          lineLeading: sizePt * TEXT_LEADING,
          rotate: turnOf(toView),
        })
        break
      }
      case 'note':
        request.drawings.push(...answeredNote({ pageIndex, color: drawing.color, at: place(0, 0) }, drawing))
    }
  }
  return request
}

/** How far the page is turned when it is shown: 0, 90, 180 or 270. */
function turnOf([a, b]: Matrix): number {
  return (Math.round((Math.atan2(b, a) * 180) / Math.PI / 90) * 90 + 360) % 360
}
