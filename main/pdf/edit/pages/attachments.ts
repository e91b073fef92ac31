// Files that a document brings along, such as the evidence for a claim or the figures of an invoice.

import { PDFDict, PDFHexString, PDFName, PDFString, type PDFDocument, type PDFObject } from '@pdfme/pdf-lib'
import { pdfText, readText } from '../annotations'
import { dictIn } from '../form-values'
import { ObjectCopier } from './object-copier'
import { treeLeaves } from './tree-leaves'

const FILES = PDFName.of('EmbeddedFiles')

/** For whoever takes the whole document. Two of one name stay two. */
export function copyAttachments(from: PDFDocument, to: PDFDocument): void {
  const files = attachmentsOf(from)
  if (files.length === 0) return
  const own = attachmentsOf(to)
  const taken = new Set(own.map(([name]) => readText(name)))
  const copier = new ObjectCopier(from.context, to.context, new Set(from.getPages().map(({ ref }) => ref)))
  const copies = files.map(([key, file]) => {
    const name = readText(key)
    let free = name
    for (let count = 2; taken.has(free); count++) free = `${name}-${count}`
    taken.add(free)
    return [pdfText(free), copier.copy(file)] as const
  })
  copier.finish()
  // Readers look names up in their order.
  const all = [...own, ...copies].toSorted(([one], [other]) => Buffer.compare(bytesOf(one), bytesOf(other)))
  dictIn(to.catalog, 'Names').set(FILES, to.context.obj({ Names: all.flat() }))
}

function attachmentsOf({ catalog, context }: PDFDocument): [name: PDFObject, file: PDFObject][] {
  const names = catalog.lookup(PDFName.of('Names'))
  const files = names instanceof PDFDict ? treeLeaves(names.lookup(FILES), 'Names') : []
  return files.flatMap(([name, file]) => {
    const key = context.lookup(name)
    return key ? [[key, file]] : []
  })
}

function bytesOf(name: PDFObject): Uint8Array {
  return name instanceof PDFString || name instanceof PDFHexString ? name.asBytes() : new Uint8Array()
}
