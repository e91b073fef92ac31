// PDFium and the library embed every font whose outlines are not TrueType as a font of an older kind, which other readers then cannot open.

import { PDFDict, PDFName, PDFRawStream, decodePDFRawStream, type PDFDocument } from '@pdfme/pdf-lib'

const [TYPE, DESCRIPTOR, FONT_FILE, FONT_FILE_3] = ['Type', 'FontDescriptor', 'FontFile', 'FontFile3'].map(name => PDFName.of(name)) as [
  PDFName,
  PDFName,
  PDFName,
  PDFName,
]
const OPEN_TYPE = 'OTTO'

export function labelOpenTypeFonts(doc: PDFDocument): void {
  for (const [, object] of doc.context.enumerateIndirectObjects()) {
    const file =
      object instanceof PDFDict && object.get(TYPE) === DESCRIPTOR ? (object.get(FONT_FILE) ?? object.get(FONT_FILE_3)) : undefined
    const stream = doc.context.lookup(file)
    if (!file || !(stream instanceof PDFRawStream) || !isOpenType(stream)) continue
    const descriptor = object as PDFDict
    descriptor.delete(FONT_FILE)
    descriptor.set(FONT_FILE_3, file)
    stream.dict.set(PDFName.of('Subtype'), PDFName.of('OpenType'))
  }
}

/** A font that cannot be decoded stays as it is. */
function isOpenType(stream: PDFRawStream): boolean {
  try {
    return String.fromCharCode(...decodePDFRawStream(stream).decode().subarray(0, 4)) === OPEN_TYPE
  } catch {
    return false
  }
}
