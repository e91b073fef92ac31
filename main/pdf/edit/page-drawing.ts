// What draws a page, and what it draws with.

import { PDFDict, PDFName, PDFStream, type PDFPageLeaf } from '@pdfme/pdf-lib'
import { pageContentOf, readMarks, type ReadDrawing } from './content-stream'
import type { SeenMark } from './page-content'

export const PROPERTIES = PDFName.of('Properties')
/** What a page is drawn with, by the names that its drawing has for them. */
export const LISTS = ['Font', 'XObject', 'ExtGState', 'ColorSpace', 'Pattern', 'Shading'].map(name => PDFName.of(name))

/** Between what PDFium and this reader take for the place of a text. */
const MOST_OFF_PT = 1

/** Nothing when a part of it cannot be decoded. */
export function drawingOf(node: PDFPageLeaf): { content: Uint8Array; drawing: ReadDrawing } | undefined {
  const content = pageContentOf(node)
  if (!content) return undefined
  const pictures = node.Resources()?.lookup(PDFName.of('XObject'))
  const isPicture = (name: string): boolean => {
    const found = pictures instanceof PDFDict ? pictures.lookup(PDFName.of(name)) : undefined
    return found instanceof PDFStream && found.dict.lookup(PDFName.of('Subtype')) === PDFName.of('Image')
  }
  return { content, drawing: readMarks(content, isPicture) }
}

/** Other pages may have the same list. */
export function ownResources(node: PDFPageLeaf): PDFDict {
  const own = node.Resources()?.clone() ?? node.context.obj({})
  for (const list of [...LISTS, PROPERTIES]) {
    const entries = own.lookup(list)
    if (entries instanceof PDFDict) own.set(list, entries.clone())
  }
  return own
}

/** PDFium reads the same texts and pictures, in the same places. */
export function isAsSeen(drawing: ReadDrawing, marks: readonly SeenMark[]): boolean {
  const isSame = marks.length === drawing.marks.length && marks.every(({ isText }, at) => isText === (drawing.marks[at]!.kind === 'text'))
  return isSame && marks.every(({ at }, mark) => isThere(drawing, mark, at))
}

/** Whatever begins a line of its own stands where both readers see it. */
function isThere({ marks }: ReadDrawing, index: number, at: { x: number; y: number }): boolean {
  const mark = marks[index]!
  if (mark.kind !== 'text' || mark.goesOn) return true
  const { state, lead } = mark
  const { a, b, c, d, e, f } = state.line
  const [x, y] = [a * lead + c * state.rise + e, b * lead + d * state.rise + f]
  const { matrix } = state
  return (
    Math.abs(matrix.a * x + matrix.c * y + matrix.e - at.x) < MOST_OFF_PT &&
    Math.abs(matrix.b * x + matrix.d * y + matrix.f - at.y) < MOST_OFF_PT
  )
}
