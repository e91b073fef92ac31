import type { PDFDocument } from '@pdfme/pdf-lib'
import type { PdfMetadata } from './channels'

/** What parts keywords, as users type them. */
const KEYWORD_ENDS = /[,，;；]/

export function setMetadata(doc: PDFDocument, { title, author, subject, keywords }: PdfMetadata, nowMs: number): void {
  if (title !== undefined) doc.setTitle(title)
  if (author !== undefined) doc.setAuthor(author)
  if (subject !== undefined) doc.setSubject(subject)
  if (keywords !== undefined) {
    const words = keywords.split(KEYWORD_ENDS).flatMap(word => word.trim() || [])
    // The library joins them by blanks, in which a term of two words would lose its bounds.
    doc.setKeywords([words.join(', ')])
  }
  doc.setModificationDate(new Date(nowMs))
}
