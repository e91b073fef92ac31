import { PDFArray, PDFDict, PDFRef, PDFStream, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'

/** Takes out of the file whatever nothing in it leads to any more. The library would write it all the same. */
export function sweep({ context }: PDFDocument): void {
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
  }
  for (const [ref] of context.enumerateIndirectObjects()) if (!found.has(ref)) context.delete(ref)
}
