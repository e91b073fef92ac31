// The file that is left of a document: what nothing leads to any more is not in it.

import {
  PDFArray,
  PDFCrossRefSection,
  PDFDict,
  PDFInvalidObject,
  PDFName,
  PDFRef,
  PDFStream,
  PDFWriter,
  type PDFDocument,
  type PDFObject,
} from '@pdfme/pdf-lib'
import { dropUnusedResources } from './used-resources'

const REFERENCE = /(\d+)\s+(\d+)\s+R\b/g
/** Each takes 20 bytes of the file. */
const MOST_FREE_NUMBERS = 100_000
const FREE = 65_535

/** Nobody shall find what was deleted or written over. The library writes that as well. */
export async function writeDocument(doc: PDFDocument): Promise<Uint8Array> {
  // No reader opens a file without pages, and damaged ones may have lost all of theirs.
  if (doc.getPageCount() === 0) doc.addPage()
  // Fonts and pages that were embedded are written now.
  await doc.flush()
  dropUsageRights(doc)
  dropUnusedResources(doc)
  return writeForNow(doc)
}

/** For PDFium alone: a document that is written once more before anybody gets it. */
export function writeForNow(doc: PDFDocument): Promise<Uint8Array> {
  sweep(doc)
  return WholeListWriter.write(doc)
}

/** Numbers without an object are in the list, too: some readers take one with gaps for damaged, and lose texts when they look for objects. */
class WholeListWriter extends PDFWriter {
  readonly #sizes: number[] = []

  static write({ context }: PDFDocument): Promise<Uint8Array> {
    return new WholeListWriter(context, Infinity).serializeToBuffer()
  }

  protected override computeIndirectObjectSize(object: [PDFRef, PDFObject]): number {
    const size = super.computeIndirectObjectSize(object)
    this.#sizes.push(size)
    return size
  }

  protected override async computeBufferSize(): ReturnType<PDFWriter['computeBufferSize']> {
    const written = await super.computeBufferSize()
    const { header, indirectObjects, size, xref } = written
    const { largestObjectNumber } = this.context
    if (largestObjectNumber - indirectObjects.length > MOST_FREE_NUMBERS) return written
    const list = PDFCrossRefSection.create()
    let next = 1
    const addFreeBefore = (number: number): void => {
      for (; next < number; next++) list.addDeletedEntry(PDFRef.of(next, FREE), 0)
    }
    let at = header.sizeInBytes() + 2
    for (const [index, [ref]] of indirectObjects.entries()) {
      addFreeBefore(ref.objectNumber)
      list.addEntry(ref, at)
      at += this.#sizes[index]!
      next = ref.objectNumber + 1
    }
    addFreeBefore(largestObjectNumber + 1)
    return { ...written, xref: list, size: size + list.sizeInBytes() - xref!.sizeInBytes() }
  }
}

/**
 * With these, forms could be saved by readers that else only show them. They are signed for the very bytes of the old file, and readers
 * that find them broken no longer let anybody fill in the form.
 */
function dropUsageRights({ catalog }: PDFDocument): void {
  const key = PDFName.of('Perms')
  const rights = catalog.lookup(key)
  if (!(rights instanceof PDFDict)) return
  for (const name of ['UR', 'UR3']) rights.delete(PDFName.of(name))
  if (rights.keys().length === 0) catalog.delete(key)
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
  const latest = new Map<number, PDFRef>()
  for (const [ref] of context.enumerateIndirectObjects()) {
    const other = latest.get(ref.objectNumber)
    if (found.has(ref) && !(other && other.generationNumber > ref.generationNumber)) latest.set(ref.objectNumber, ref)
  }
  // A number may have been used again. The list has one place for it, and what still refers to its first object refers to nothing.
  for (const [ref] of context.enumerateIndirectObjects()) if (latest.get(ref.objectNumber) !== ref) context.delete(ref)
}

/** What the library cannot read is written as it stood, and other readers follow it. */
function referencesIn(object: PDFInvalidObject): PDFRef[] {
  const bytes = new Uint8Array(object.sizeInBytes())
  object.copyBytesInto(bytes, 0)
  return [...Buffer.from(bytes).toString('latin1').matchAll(REFERENCE)].map(([, number, generation]) =>
    PDFRef.of(Number(number), Number(generation)),
  )
}
