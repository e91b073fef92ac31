// What PDFium tells about the objects that a page is drawn of.

import { withAlloc } from './memory'
import type { Pdfium } from './module'

/** A point (x, y) goes to (a·x + c·y + e, b·x + d·y + f). */
export interface ObjectMatrix {
  a: number
  b: number
  c: number
  d: number
  e: number
  f: number
}

/** The lower left corner and the upper right one. */
export interface ObjectBox {
  x0: number
  y0: number
  x1: number
  y1: number
}

export function topObjects(pdfium: Pdfium, page: number): number[] {
  return Array.from({ length: Math.max(0, pdfium.FPDFPage_CountObjects(page)) }, (_, index) => pdfium.FPDFPage_GetObject(page, index))
}

export function objectMatrix(pdfium: Pdfium, object: number): ObjectMatrix | undefined {
  return withAlloc(pdfium, 24, buffer => {
    if (!pdfium.FPDFPageObj_GetMatrix(object, buffer)) return undefined
    const [a, b, c, d, e, f] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 6)
    return { a: a!, b: b!, c: c!, d: d!, e: e!, f: f! }
  })
}

export function setObjectMatrix(pdfium: Pdfium, object: number, { a, b, c, d, e, f }: ObjectMatrix): void {
  withAlloc(pdfium, 24, buffer => {
    pdfium.memory.HEAPF32.set([a, b, c, d, e, f], buffer >> 2)
    pdfium.FPDFPageObj_SetMatrix(object, buffer)
  })
}

/** In the page's coordinates; only for objects of the page itself. */
export function objectBounds(pdfium: Pdfium, object: number): ObjectBox | undefined {
  return withAlloc(pdfium, 16, buffer => {
    if (!pdfium.FPDFPageObj_GetBounds(object, buffer, buffer + 4, buffer + 8, buffer + 12)) return undefined
    const [x0, y0, x1, y1] = pdfium.memory.HEAPF32.subarray(buffer >> 2, (buffer >> 2) + 4)
    return { x0: x0!, y0: y0!, x1: x1!, y1: y1! }
  })
}

export interface ObjectColor {
  red: number
  green: number
  blue: number
  alpha: number
}

export function fillColor(pdfium: Pdfium, object: number): ObjectColor | undefined {
  return readColor(pdfium, (red, green, blue, alpha) => pdfium.FPDFPageObj_GetFillColor(object, red, green, blue, alpha))
}

export function strokeColor(pdfium: Pdfium, object: number): ObjectColor | undefined {
  return readColor(pdfium, (red, green, blue, alpha) => pdfium.FPDFPageObj_GetStrokeColor(object, red, green, blue, alpha))
}

function readColor(pdfium: Pdfium, read: (red: number, green: number, blue: number, alpha: number) => number): ObjectColor | undefined {
  return withAlloc(pdfium, 16, buffer => {
    if (!read(buffer, buffer + 4, buffer + 8, buffer + 12)) return undefined
    const [red, green, blue, alpha] = pdfium.memory.HEAPU32.subarray(buffer >> 2, (buffer >> 2) + 4)
    return { red: red!, green: green!, blue: blue!, alpha: alpha! }
  })
}

/** The size of a text, before its matrix; 0 when PDFium cannot tell. */
export function fontSizeOf(pdfium: Pdfium, object: number): number {
  return withAlloc(pdfium, 4, buffer => (pdfium.FPDFTextObj_GetFontSize(object, buffer) ? pdfium.memory.HEAPF32[buffer >> 2]! : 0))
}
