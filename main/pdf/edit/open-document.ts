// Opens a file for the library that writes it. The user has read the file with PDFium, which reads more: what the library takes for
// damaged would be lost with the save, and some files it does not read at all. PDFium writes those anew first.

import {
  EncryptedPDFError,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFInvalidObject,
  PDFName,
  PDFNumber,
  PDFRawStream,
  PDFRef,
  PDFWriter,
  ParseSpeeds,
  type PDFObject,
} from '@pdfme/pdf-lib'
import { CodedError, errorCode, errorText } from '../../../common'
import { savePdfDocument, withPdfDocument, type Pdfium } from '../pdfium'
import { writeDocument } from './write-document'

/** The library reads "#2F" in a name, but takes "#2f" for letters of its own, and would write a font "Arial#2cBold" as one that nobody has. */
const readName = PDFName.of
PDFName.of = name => readName(name.includes('#') ? name.replaceAll(/#[\da-f]{2}/gi, code => code.toUpperCase()) : name)

const TYPE = PDFName.of('Type')
const LENGTH = PDFName.of('Length')
const PARENT = PDFName.of('Parent')
const KIDS = PDFName.of('Kids')
const RESOURCES = PDFName.of('Resources')
const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'].map(name => PDFName.of(name))
const INFO = /^\/Info\s+(\d+)\s+(\d+)\s+R\b/
const MOST_INFO = 50
/** The end of a line before the word "endstream" belongs to the stream for some writers. */
const LINE_END = 2

export class PdfFileError extends CodedError<'protected-file' | 'damaged-file'> {}

export async function openDocument(pdfium: Pdfium, bytes: Uint8Array): Promise<PDFDocument> {
  const doc = await load(bytes).catch(() => undefined)
  const opened = doc && isReadWhole(doc) ? doc : await openAnew(pdfium, bytes)
  if (!propertiesOf(opened)) keepProperties(opened, doc ?? opened, bytes)
  return opened
}

function propertiesOf({ context }: PDFDocument, ref = context.trailerInfo.Info): PDFDict | undefined {
  const found = context.lookup(ref)
  return found instanceof PDFDict ? found : undefined
}

/**
 * Title, author and dates. The library forgets where they are when a file has its list of objects in an old and in a new form, and PDFium
 * leaves them out of some damaged files.
 */
function keepProperties({ context }: PDFDocument, source: PDFDocument, bytes: Uint8Array): void {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  const at = file.lastIndexOf('/Info')
  const [, number, generation] = (at < 0 ? undefined : INFO.exec(file.toString('latin1', at, at + MOST_INFO))) ?? []
  const old =
    propertiesOf(source) ?? (number === undefined ? undefined : propertiesOf(source, PDFRef.of(Number(number), Number(generation))))
  if (!old) return
  const properties = context.obj({})
  for (const name of old.keys()) properties.set(name, old.lookup(name)!)
  context.trailerInfo.Info = context.register(properties)
}

/** The same document in a file that asks less of its readers, for when a change of the first has lost something. */
export async function plainDocument(pdfium: Pdfium, bytes: Uint8Array): Promise<Uint8Array> {
  const doc = await openAnew(pdfium, bytes)
  nameResources(doc)
  return writeDocument(doc)
}

async function openAnew(pdfium: Pdfium, bytes: Uint8Array): Promise<PDFDocument> {
  try {
    const written = withPdfDocument(pdfium, bytes, doc => savePdfDocument(pdfium, doc))
    const anew = await load(written)
    return hasPages(anew) ? anew : await load(await withPageTree(pdfium, written))
  } catch (error) {
    const isProtected = error instanceof EncryptedPDFError || errorCode(error) === 'password-required'
    throw new PdfFileError(isProtected ? 'protected-file' : 'damaged-file', errorText(error))
  }
}

async function load(bytes: Uint8Array): Promise<PDFDocument> {
  const doc = await PDFDocument.load(bytes, { updateMetadata: false, parseSpeed: ParseSpeeds.Fastest })
  numberPages(doc)
  return doc
}

/** The library knows pages by the numbers of their objects. Some are written right into the list. */
function numberPages({ catalog, context }: PDFDocument): void {
  const seen = new Set<PDFObject>()
  const left = [catalog.lookup(PDFName.of('Pages'))]
  while (left.length > 0) {
    const node = left.pop()
    const kids = node instanceof PDFDict && !seen.has(node) && node.lookup(KIDS)
    if (!(kids instanceof PDFArray)) continue
    seen.add(node!)
    for (const [at, kid] of kids.asArray().entries()) {
      if (kid instanceof PDFDict) kids.set(at, context.register(kid))
      left.push(context.lookup(kid))
    }
  }
}

/** The library looks for the end of a stream where its length stands in another object, and drawings may hold the word that it looks for. */
function isReadWhole(doc: PDFDocument): boolean {
  const isWhole = doc.context.enumerateIndirectObjects().every(([, object]) => {
    if (object instanceof PDFInvalidObject) return false
    const length = object instanceof PDFRawStream && object.dict.lookup(LENGTH)
    return !length || (length instanceof PDFNumber && Math.abs(length.asNumber() - object.contents.length) <= LINE_END)
  })
  return isWhole && hasPages(doc)
}

function hasPages(doc: PDFDocument): boolean {
  try {
    return doc.getPageCount() > 0 && doc.getPages().length > 0
  } catch {
    return false
  }
}

/** The pages that PDFium finds, on a tree as the library wants it: that tells catalog, branches and pages by types that others do without. */
async function withPageTree(pdfium: Pdfium, bytes: Uint8Array): Promise<Uint8Array> {
  const { context } = await load(bytes)
  const numbers = withPdfDocument(pdfium, bytes, doc =>
    Array.from({ length: pdfium.FPDF_GetPageCount(doc) }, (_, page) => pdfium.EPDFDoc_GetPageObjectNumberByIndex(doc, page)),
  )
  const pages = numbers.map(number => PDFRef.of(number)).filter(ref => context.lookup(ref) instanceof PDFDict)
  const tree = context.register(context.obj({ Type: 'Pages', Kids: pages, Count: pages.length }))
  for (const ref of pages) {
    const page = context.lookup(ref, PDFDict)
    for (const name of INHERITED) {
      const value = page.get(name) ?? inherited(page, name)
      if (value) page.set(name, value)
    }
  }
  for (const ref of pages) {
    const page = context.lookup(ref, PDFDict)
    page.set(TYPE, PDFName.of('Page'))
    page.set(PARENT, tree)
  }
  const root = context.lookup(context.trailerInfo.Root, PDFDict)
  root.set(TYPE, PDFName.of('Catalog'))
  root.set(PDFName.of('Pages'), tree)
  return PDFWriter.forContext(context, Infinity).serializeToBuffer()
}

function inherited(page: PDFDict, name: PDFName): PDFObject | undefined {
  const seen = new Set<PDFObject>()
  for (let node = page.lookup(PARENT); node instanceof PDFDict && !seen.has(node); node = node.lookup(PARENT)) {
    seen.add(node)
    if (node.has(name)) return node.get(name)
  }
  return undefined
}

/** PDFium takes out of a page's list what that page does not use, also where others have the same list. */
function ownList(resources: PDFDict): PDFDict {
  const own = resources.clone()
  for (const name of own.keys()) {
    const entries = own.lookup(name)
    if (entries instanceof PDFDict) own.set(name, entries.clone())
  }
  return own
}

/**
 * Old drawings use the fonts and pictures of the page on which they stand, and a page that PDFium writes anew keeps only its own.
 */
function nameResources(doc: PDFDocument): void {
  const seen = new Set<PDFObject>()
  const visit = (resources: PDFObject | undefined): void => {
    const drawings = resources instanceof PDFDict ? resources.lookup(PDFName.of('XObject')) : undefined
    if (!(drawings instanceof PDFDict) || seen.has(drawings)) return
    seen.add(drawings)
    for (const name of drawings.keys()) {
      const drawing = drawings.lookup(name)
      if (!(drawing instanceof PDFRawStream) || drawing.dict.lookup(PDFName.of('Subtype')) !== PDFName.of('Form')) continue
      if (!drawing.dict.has(RESOURCES)) {
        drawing.dict.set(RESOURCES, ownList(resources as PDFDict))
      }
      visit(drawing.dict.lookup(RESOURCES))
    }
  }
  for (const { node } of doc.getPages()) visit(node.Resources())
}
