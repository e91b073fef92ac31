// Highlights, underlines and strikeouts as annotations that every reader shows: each brings its own drawing.

import type { PDFDocument, PDFPage } from '@pdfme/pdf-lib'
import type { PdfMarkup } from '../channels'
import { angleOf, appendAnnotation, boundsOf, drawingOf, drawnNumber, drawnNumbers, type Origin } from './page-annotations'

const SUBTYPES = { highlight: 'Highlight', underline: 'Underline', strikeout: 'StrikeOut' } as const
/** A share of a line's height, from its foot. */
const LINE_AT = { underline: 0.08, strikeout: 0.46 } as const
/** The words below stay black. */
const STATES = { ExtGState: { GsM: { Type: 'ExtGState', BM: 'Multiply', ca: 1 } } }

export function addMarkup(doc: PDFDocument, page: PDFPage, { type, quads, color, createdMs }: PdfMarkup, origin: Origin): void {
  const box = boundsOf(quads.flat())
  const drawing =
    type === 'highlight'
      ? drawingOf(doc, highlight(quads, color), box, STATES)
      : drawingOf(doc, strokes(quads, color, LINE_AT[type], angleOf(page)), box)
  const entries = { Subtype: SUBTYPES[type], Rect: box, QuadPoints: quads.flat(), C: color, AP: { N: drawing } }
  appendAnnotation(doc, page, entries, { ...origin, writtenMs: createdMs ?? origin.writtenMs })
}

function highlight(quads: readonly number[][], color: readonly number[]): string[] {
  const boxes = quads.map(quad => {
    const [x1, y1, x2, y2] = boundsOf(quad)
    return `${drawnNumbers(x1, y1, x2 - x1, y2 - y1)} re f`
  })
  return ['/GsM gs', `${color.join(' ')} rg`, ...boxes]
}

/** `angle` is the page's: the foot of a line is where the reader sees it. */
function strokes(quads: readonly number[][], color: readonly number[], at: number, angle: number): string[] {
  const lines = quads.map(quad => {
    const [x1, y1, x2, y2] = boundsOf(quad)
    const isUpright = angle % 180 === 0
    const height = isUpright ? y2 - y1 : x2 - x1
    const along = { 0: y1 + height * at, 90: x2 - height * at, 180: y2 - height * at, 270: x1 + height * at }[angle] ?? y1
    const line = isUpright
      ? `${drawnNumbers(x1, along)} m ${drawnNumbers(x2, along)} l S`
      : `${drawnNumbers(along, y1)} m ${drawnNumbers(along, y2)} l S`
    return `${drawnNumber(Math.max(0.8, height * 0.06))} w\n${line}`
  })
  return [`${color.join(' ')} RG`, ...lines]
}
