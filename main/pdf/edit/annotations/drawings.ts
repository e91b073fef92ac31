// Ink, boxes, ellipses, lines and arrows as annotations.

import type { PDFDocument, PDFPage } from '@pdfme/pdf-lib'
import { arrowHead, type PdfBox, type PdfLine, type PdfRect, type PdfStroke } from '../channels'
import { appendAnnotation, boundsOf, drawingOf, drawnNumber, drawnNumbers, type Origin } from './page-annotations'

/** How far the corner points of a quarter's curve lie from its ends, for a radius of 1. */
const ROUND = 0.5522847

interface Shape {
  subtype: string
  /** In PDF's own drawing language. */
  lines: string[]
  /** That the drawing touches, as x, y, x, y. */
  points: readonly number[]
  entries?: Record<string, unknown>
}

/** A drawing without a line of two points leaves nothing. */
export function addDrawing(doc: PDFDocument, page: PDFPage, drawing: PdfStroke | PdfBox | PdfLine, origin: Origin): void {
  const { color, width } = drawing
  const { subtype, lines, points, entries } = shapeOf(drawing)
  if (points.length === 0) return
  const [x1, y1, x2, y2] = boundsOf(points)
  const margin = width + 2
  const box: PdfRect = [x1 - margin, y1 - margin, x2 + margin, y2 + margin]
  const pen = `${drawnNumber(width)} w 1 J 1 j ${color.join(' ')} RG`
  appendAnnotation(
    doc,
    page,
    { Subtype: subtype, Rect: box, C: color, BS: { W: width }, ...entries, AP: { N: drawingOf(doc, [pen, ...lines], box) } },
    origin,
    'formFieldName' in drawing ? drawing.formFieldName : undefined,
  )
}

function shapeOf(drawing: PdfStroke | PdfBox | PdfLine): Shape {
  switch (drawing.kind) {
    case 'ink': {
      const drawn = drawing.paths.filter(path => path.length >= 4)
      return { subtype: 'Ink', lines: drawn.flatMap(inkLines), points: drawn.flat(), entries: { InkList: drawing.paths } }
    }
    case 'rect': {
      const [x1, y1, x2, y2] = drawing.rect
      return { subtype: 'Square', lines: [`${drawnNumbers(x1, y1, x2 - x1, y2 - y1)} re S`], points: drawing.rect }
    }
    case 'ellipse':
      return { subtype: 'Circle', lines: ellipse(drawing.rect), points: drawing.rect }
    case 'line':
    case 'arrow':
      return straightLine(drawing)
  }
}

function inkLines(path: readonly number[]): string[] {
  const points = Array.from({ length: Math.floor(path.length / 2) }, (_, at) => drawnNumbers(path[at * 2]!, path[at * 2 + 1]!))
  return [...points.map((point, at) => `${point} ${at === 0 ? 'm' : 'l'}`), 'S']
}

function ellipse([x1, y1, x2, y2]: PdfRect): string[] {
  const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2]
  const [across, up] = [Math.abs(x2 - x1) / 2, Math.abs(y2 - y1) / 2]
  const point = (right: number, top: number): string => drawnNumbers(x + right * across, y + top * up)
  const curve = (...points: [number, number][]): string => `${points.map(([right, top]) => point(right, top)).join(' ')} c`
  return [
    `${point(1, 0)} m`,
    curve([1, ROUND], [ROUND, 1], [0, 1]),
    curve([-ROUND, 1], [-1, ROUND], [-1, 0]),
    curve([-1, -ROUND], [-ROUND, -1], [0, -1]),
    curve([ROUND, -1], [1, -ROUND], [1, 0]),
    'S',
  ]
}

/** The head is part of the drawing alone, so it looks the same in every reader. */
function straightLine({ kind, from, to, width }: PdfLine): Shape {
  const heads = kind === 'arrow' ? arrowHead(from, to, width) : []
  const stroke = (start: readonly number[], end: readonly number[]): string => `${drawnNumbers(...start)} m ${drawnNumbers(...end)} l S`
  return {
    subtype: 'Line',
    lines: [stroke(from, to), ...heads.map(head => stroke(to, head))],
    points: [...from, ...to, ...heads.flat()],
    entries: { L: [...from, ...to] },
  }
}
