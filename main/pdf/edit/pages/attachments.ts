// Files that a document brings along, such as the evidence for a claim or the figures of an invoice.

import { PDFArray, PDFDict, PDFHexString, PDFName, PDFString, type PDFDocument, type PDFObject, type PDFPage } from '@pdfme/pdf-lib'
import { pdfText, readText } from '../annotations'
import { dictIn } from '../form-values'
import { ObjectCopier } from './object-copier'
import { treeLeaves } from './tree-leaves'

const FILES = PDFName.of('EmbeddedFiles')
/** The files that came with a page that was inserted and not saved yet. */
const CAME_ALONG = PDFName.of('DovetrailAttachments')

/** For whoever takes the whole document, whose `pages` they came with. Two of one name stay two. */
export function copyAttachments(from: PDFDocument, to: PDFDocument, pages: readonly PDFPage[]): void {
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
  setAttachments(to, all)
  for (const { node } of pages) node.set(CAME_ALONG, to.context.obj(copies.map(([name]) => name)))
}

/** Whoever takes inserted pages out again takes out what came with them. */
export function settleAttachments(doc: PDFDocument, left: readonly PDFPage[]): void {
  const lost = new Set(doc.getPages().flatMap(cameWith))
  for (const page of left) for (const name of cameWith(page)) lost.delete(name)
  for (const { node } of doc.getPages()) node.delete(CAME_ALONG)
  if (lost.size === 0) return
  setAttachments(
    doc,
    attachmentsOf(doc).filter(([name]) => !lost.has(readText(name))),
  )
}

function cameWith({ node }: PDFPage): string[] {
  const names = node.lookup(CAME_ALONG)
  return names instanceof PDFArray ? names.asArray().map(readText) : []
}

function setAttachments({ catalog, context }: PDFDocument, files: readonly (readonly [name: PDFObject, file: PDFObject])[]): void {
  dictIn(catalog, 'Names').set(FILES, context.obj({ Names: files.flat() }))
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
