// What all annotations that are added have in common.

import { PDFArray, PDFHexString, PDFName, type PDFDict, type PDFDocument, type PDFPage, type PDFRef } from '@pdfme/pdf-lib'

export function appendAnnotation(doc: PDFDocument, page: PDFPage, annotation: PDFDict): PDFRef {
  const ref = doc.context.register(annotation)
  const known = page.node.lookupMaybe(PDFName.of('Annots'), PDFArray)
  if (known) known.push(ref)
  else page.node.set(PDFName.of('Annots'), doc.context.obj([ref]))
  return ref
}

/** As it is written into drawings. */
export function drawnNumber(value: number): number {
  return Math.round(value * 100) / 100
}

/** In hexadecimal digits, as UTF-16, so that it holds every letter. */
export function pdfText(text: string): PDFHexString {
  return PDFHexString.fromText(text)
}
