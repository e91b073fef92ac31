// Highlights, underlines and strikeouts as annotations that every reader shows: each brings its own drawing.

import type { PDFDocument, PDFPage } from '@pdfme/pdf-lib'
import type { PdfMarkup } from '../channels'
import { appendAnnotation, boundsOf, drawingOf, drawnNumber, drawnNumbers, type Origin } from './page-annotations'

const SUBTYPES = { highlight: 'Highlight', underline: 'Underline', strikeout: 'StrikeOut' } as const
/** A share of a line's height, from its foot. */
const LINE_AT = { underline: 0.08, strikeout: 0.46 } as const
/** The words below stay black. */
const STATES = { ExtGState: { GsM: { Type: 'ExtGState', BM: 'Multiply', ca: 1 } } }

export function addMarkup(doc: PDFDocument, page: PDFPage, { type, quads, color, createdMs }: PdfMarkup, origin: Origin): void {
  // The box serves as the annotation's Rect and as the drawing's BBox, so the drawing can use the
  // page's own coordinates.
  const box = boundsOf(quads.flat())
  const drawing =
    type === 'highlight' ? drawingOf(doc, highlight(quads, color), box, STATES) : drawingOf(doc, strokes(quads, color, LINE_AT[type]), box)
  const entries = { Subtype: SUBTYPES[type], Rect: box, QuadPoints: quads.flat(), C: color, AP: { N: drawing } }
  appendAnnotation(doc, page, entries, { ...origin, writtenMs: createdMs ?? origin.writtenMs })
}

function highlight(quads: readonly number[][], color: readonly number[]): string[] {
  const pieces = quads.map(([x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0, x4 = 0, y4 = 0]) => {
    // Corners come as upper left, upper right, lower left, lower right. The last two are swapped
    // to walk around the edge, as the outline would cross itself otherwise.
    const [first, ...others] = [drawnNumbers(x1, y1), drawnNumbers(x2, y2), drawnNumbers(x4, y4), drawnNumbers(x3, y3)]
    return `${first} m ${others.map(corner => `${corner} l`).join(' ')} f`
  })
  return ['/GsM gs', `${color.join(' ')} rg`, ...pieces]
}

function strokes(quads: readonly number[][], color: readonly number[], at: number): string[] {
  const lines = quads.map(([x1 = 0, y1 = 0, x2 = 0, y2 = 0, x3 = 0, y3 = 0, x4 = 0, y4 = 0]) => {
    // A share of the way from foot to top: foot 10, top 30 and 0.08 give 11.6. Both coordinates
    // are treated so, which also suits lines that run up the page.
    const between = (foot: number, top: number): number => foot + (top - foot) * at
    const [begin, end] = [drawnNumbers(between(x3, x1), between(y3, y1)), drawnNumbers(between(x4, x2), between(y4, y2))]
    // The pen is 6 % of the line's height, so 1.2 for a height of 20, and no thinner than 0.8.
    return `${drawnNumber(Math.max(0.8, Math.hypot(x1 - x3, y1 - y3) * 0.06))} w\n${begin} m ${end} l S`
  })
  return [`${color.join(' ')} RG`, ...lines]
}
