// The fields of a form hang on a tree of their own. Those that people see are annotations of pages as well.

import { PDFArray, PDFDict, PDFName, PDFRef, type PDFDocument, type PDFObject, type PDFPage } from '@pdfme/pdf-lib'

const KIDS = PDFName.of('Kids')

export function annotationsOf(page: PDFPage): PDFRef[] {
  return (page.node.Annots()?.asArray() ?? []).filter(annotation => annotation instanceof PDFRef)
}

/** The fields on these pages, and those on which they hang. */
export function fieldsOn(pages: Iterable<PDFPage>): Set<PDFRef> {
  const found = new Set<PDFRef>()
  for (const page of pages) {
    const { context } = page.doc
    for (const annotation of annotationsOf(page)) {
      let ref: PDFObject | undefined = annotation
      let field = context.lookup(ref)
      if (!(field instanceof PDFDict) || field.lookup(PDFName.of('Subtype')) !== PDFName.of('Widget')) continue
      while (ref instanceof PDFRef && field instanceof PDFDict && !found.has(ref)) {
        found.add(ref)
        ref = field.get(PDFName.of('Parent'))
        field = context.lookup(ref)
      }
    }
  }
  return found
}

export function allFields(doc: PDFDocument): PDFRef[] {
  const found = new Set<PDFRef>()
  const left = [formOf(doc)?.lookup(PDFName.of('Fields'))]
  while (left.length > 0) {
    const fields = left.pop()
    if (!(fields instanceof PDFArray)) continue
    for (const ref of fields.asArray()) {
      if (!(ref instanceof PDFRef) || found.has(ref)) continue
      found.add(ref)
      const field = doc.context.lookup(ref)
      if (field instanceof PDFDict) left.push(field.lookup(KIDS))
    }
  }
  return [...found]
}

/** Takes away fields that are on no page any more, with what was written in them. */
export function dropLostFields(doc: PDFDocument): void {
  const seen = new Set<PDFDict>()
  const prune = (fields: PDFArray): void => {
    for (let at = fields.size() - 1; at >= 0; at--) {
      const field = fields.lookup(at)
      if (!(field instanceof PDFDict)) {
        fields.remove(at)
        continue
      }
      const kids = field.lookup(KIDS)
      if (!(kids instanceof PDFArray) || seen.has(field)) continue
      seen.add(field)
      prune(kids)
      if (kids.size() === 0) fields.remove(at)
    }
  }
  const form = formOf(doc)
  const fields = form?.lookup(PDFName.of('Fields'))
  if (!(fields instanceof PDFArray)) return
  prune(fields)
  if (fields.size() === 0) doc.catalog.delete(PDFName.of('AcroForm'))
  // A second description of the whole form, with all that was written in it.
  form!.delete(PDFName.of('XFA'))
}

export function formOf({ catalog }: PDFDocument): PDFDict | undefined {
  const form = catalog.lookup(PDFName.of('AcroForm'))
  return form instanceof PDFDict ? form : undefined
}
