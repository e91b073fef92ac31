// The file that is left of a document: what nothing leads to any more is not in it.

import { PDFArray, PDFDict, PDFInvalidObject, PDFRef, PDFStream, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'

const REFERENCE = /(\d+)\s+(\d+)\s+R\b/g

/** Nobody shall find what was deleted or written over. The library writes that as well. */
export async function writeDocument(doc: PDFDocument): Promise<Uint8Array> {
  // Fonts and pages that were embedded are written now.
  await doc.flush()
  sweep(doc)
  return doc.save({ useObjectStreams: false, updateFieldAppearances: false, objectsPerTick: Infinity })
}

function sweep({ context }: PDFDocument): void {
  const { Root, Info, Encrypt, ID } = context.trailerInfo
  const found = new Set<PDFRef>()
  const left: (PDFObject | undefined)[] = [Root, Info, Encrypt, ID]
  while (left.length > 0) {
    const object = left.pop()
    if (object instanceof PDFRef) {
      if (!found.has(object)) left.push(context.lookup(object))
      found.add(object)
    } else if (object instanceof PDFStream) left.push(...object.dict.values())
    else if (object instanceof PDFDict) left.push(...object.values())
    else if (object instanceof PDFArray) for (const item of object.asArray()) left.push(item)
    else if (object instanceof PDFInvalidObject) left.push(...referencesIn(object))
  }
  for (const [ref] of context.enumerateIndirectObjects()) if (!found.has(ref)) context.delete(ref)
}

/** What the library cannot read is written as it stood, and other readers follow it. */
function referencesIn(object: PDFInvalidObject): PDFRef[] {
  const bytes = new Uint8Array(object.sizeInBytes())
  object.copyBytesInto(bytes, 0)
  return [...Buffer.from(bytes).toString('latin1').matchAll(REFERENCE)].map(([, number, generation]) =>
    PDFRef.of(Number(number), Number(generation)),
  )
}
