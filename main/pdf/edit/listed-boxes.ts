import { PDFArray, PDFDict, PDFHexString, PDFName, PDFRef, PDFString, type PDFDocument } from '@pdfme/pdf-lib'

const [PARENT, KIDS, FIELDS, NAME] = ['Parent', 'Kids', 'Fields', 'T'].map(name => PDFName.of(name)) as [PDFName, PDFName, PDFName, PDFName]

/** Some forms do not list all boxes or fields that their pages have. Readers fill them in all the same; the library only knows the lists. */
export function listBoxes(doc: PDFDocument, names: ReadonlySet<string>): void {
  const form = doc.getForm().acroForm.dict
  for (const page of doc.getPages()) {
    for (const box of page.node.Annots()?.asArray() ?? []) {
      const line = lineOf(doc, box)
      const name = line.flatMap(({ field }) => ownName(field) ?? []).join('.')
      if (names.has(name)) for (const [at, { ref }] of line.entries()) list(ref, at > 0 ? [line[at - 1]!.field, KIDS] : [form, FIELDS])
    }
  }
}

interface ListedField {
  ref: PDFRef
  field: PDFDict
}

/** From the uppermost field to the box. */
function lineOf({ context }: PDFDocument, box: unknown): ListedField[] {
  const line: ListedField[] = []
  for (let ref = box; ref instanceof PDFRef && !line.some(known => known.ref === ref);) {
    const field = context.lookup(ref)
    if (!(field instanceof PDFDict)) break
    line.unshift({ ref, field })
    ref = field.get(PARENT)
  }
  return line
}

function ownName(field: PDFDict): string | undefined {
  const name = field.lookup(NAME)
  return name instanceof PDFString || name instanceof PDFHexString ? name.decodeText() : undefined
}

function list(ref: PDFRef, [owner, entry]: [PDFDict, PDFName]): void {
  const known = owner.lookup(entry)
  if (!(known instanceof PDFArray)) owner.set(entry, owner.context.obj([ref]))
  else if (!known.asArray().includes(ref)) known.push(ref)
}
