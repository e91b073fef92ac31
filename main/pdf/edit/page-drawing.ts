// What draws a page, and what it draws with.

import { PDFDict, PDFName, PDFStream, type PDFPageLeaf } from '@pdfme/pdf-lib'
import { pageContentOf, readMarks, type ReadDrawing } from './content-stream'

export const PROPERTIES = PDFName.of('Properties')
/** What a page is drawn with, by the names that its drawing has for them. */
export const LISTS = ['Font', 'XObject', 'ExtGState', 'ColorSpace', 'Pattern', 'Shading'].map(name => PDFName.of(name))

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
