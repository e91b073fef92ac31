// Highlights, underlines and strikeouts as annotations that every reader shows: each brings its own drawing.

import { PDFName, type PDFDict, type PDFDocument, type PDFPage, type PDFRef } from '@pdfme/pdf-lib'
import type { PdfMarkup, PdfRect } from './channels'
import { appendAnnotation, drawnNumber } from './page-annotations'

const SUBTYPES = { highlight: 'Highlight', underline: 'Underline', strikeout: 'StrikeOut' } as const
/** Of a line's height, from its foot. */
const LINE_AT = { underline: 0.08, strikeout: 0.46 } as const

export function addMarkup(doc: PDFDocument, page: PDFPage, markup: PdfMarkup): void {
  const { type, quads, color } = markup
  const rect = boundsOf(quads.flat())
  const annotation = doc.context.obj({
    Type: 'Annot',
    Subtype: SUBTYPES[type],
    F: 4,
    P: page.ref,
    Rect: rect,
    QuadPoints: quads.flat(),
    C: color,
    AP: { N: drawingOf(doc, markup, rect, page.getRotation().angle) },
  }) as PDFDict
  appendAnnotation(doc, page, annotation)
}

function drawingOf(doc: PDFDocument, { type, quads, color }: PdfMarkup, rect: PdfRect, angle: number): PDFRef {
  const lines = type === 'highlight' ? highlight(quads, color) : strokes(quads, color, LINE_AT[type], ((angle % 360) + 360) % 360)
  // The words below stay black.
  const states = { ExtGState: { GsM: { Type: 'ExtGState', BM: 'Multiply', ca: 1 } } }
  const form = doc.context.stream(lines.join('\n'), {
    Type: 'XObject',
    Subtype: 'Form',
    BBox: rect,
    ...(type === 'highlight' && { Resources: states }),
  })
  form.dict.delete(PDFName.of('Filter'))
  return doc.context.register(form)
}

function highlight(quads: readonly number[][], color: readonly number[]): string[] {
  const boxes = quads.map(quad => {
    const [x1, y1, x2, y2] = boundsOf(quad)
    return `${[x1, y1, x2 - x1, y2 - y1].map(drawnNumber).join(' ')} re f`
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
    const [from, to] = isUpright
      ? [
          [x1, along],
          [x2, along],
        ]
      : [
          [along, y1],
          [along, y2],
        ]
    const width = drawnNumber(Math.max(0.8, height * 0.06))
    return `${width} w\n${from!.map(drawnNumber).join(' ')} m ${to!.map(drawnNumber).join(' ')} l S`
  })
  return [`${color.join(' ')} RG`, ...lines]
}

function boundsOf(numbers: readonly number[]): PdfRect {
  const [xs, ys] = [numbers.filter((_, at) => at % 2 === 0), numbers.filter((_, at) => at % 2 === 1)]
  return [Math.min(...xs), Math.min(...ys), Math.max(...xs), Math.max(...ys)]
}
