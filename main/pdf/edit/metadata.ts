import { PDFDict, PDFName, type PDFDocument } from '@pdfme/pdf-lib'
import { readText } from './annotations'
import type { PdfMetadata } from './channels'
import { setXmp } from './xmp'

/** What parts keywords, as users type them. */
const KEYWORD_ENDS = /[,，;；]/

export function setMetadata(doc: PDFDocument, { keywords, ...metadata }: PdfMetadata, nowMs: number): void {
  const words = keywords?.split(KEYWORD_ENDS).flatMap(word => word.trim() || [])
  const info = doc.context.lookup(doc.context.trailerInfo.Info)
  // Empty where a damaged file has anything but a text.
  const known = (name: string): string => (info instanceof PDFDict ? readText(info.lookup(PDFName.of(name))) : '')
  const old: PdfMetadata = { title: known('Title'), author: known('Author'), subject: known('Subject'), keywords: known('Keywords') }
  const wanted: PdfMetadata = { ...metadata, ...(words && { keywords: words.join(', ') }) }
  const changed: PdfMetadata = Object.fromEntries(
    Object.entries(wanted).filter(([name, value]) => value !== undefined && value !== old[name as keyof PdfMetadata]),
  )
  const { title, author, subject } = changed
  if (title !== undefined) doc.setTitle(title)
  if (author !== undefined) doc.setAuthor(author)
  if (subject !== undefined) doc.setSubject(subject)
  // The library joins them by blanks, in which a term of two words would lose its bounds.
  if (changed.keywords !== undefined) doc.setKeywords([changed.keywords])
  doc.setModificationDate(new Date(nowMs))
  setXmp(doc, changed, nowMs)
}
