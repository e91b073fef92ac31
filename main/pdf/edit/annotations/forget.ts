// What a deleted comment leaves in a file: its window, which repeats author and words, and whatever still leads to it.

import { PDFArray, PDFDict, PDFName, PDFRef, type PDFDocument } from '@pdfme/pdf-lib'

const [PARENT, ANSWERS, RELATION, ANNOTATIONS] = ['Parent', 'IRT', 'RT', 'Annots'].map(name => PDFName.of(name)) as [
  PDFName,
  PDFName,
  PDFName,
  PDFName,
]

/** The pages have these objects among their annotations no more. */
export function forgetAnnotations(doc: PDFDocument, objectNumbers: readonly number[]): void {
  if (objectNumbers.length === 0) return
  const gone = new Set(objectNumbers.map(number => PDFRef.of(number)))
  const leadsThere = (annotation: PDFDict, name: PDFName): boolean => {
    const other = annotation.get(name)
    return other instanceof PDFRef && gone.has(other)
  }
  for (const { node } of doc.getPages()) {
    const list = node.lookup(ANNOTATIONS)
    if (!(list instanceof PDFArray)) continue
    for (let at = list.size() - 1; at >= 0; at--) {
      const annotation = list.lookup(at)
      if (!(annotation instanceof PDFDict)) continue
      if (leadsThere(annotation, PARENT)) {
        const window = list.get(at)
        if (window instanceof PDFRef) gone.add(window)
        list.remove(at)
      } else if (leadsThere(annotation, ANSWERS)) {
        annotation.delete(ANSWERS)
        annotation.delete(RELATION)
      }
    }
  }
  // The structure of a tagged document leads to them as well.
  for (const ref of gone) doc.context.delete(ref)
}
