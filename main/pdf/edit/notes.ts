// Notes, which readers show as an icon that opens.

import { PDFString, type PDFDict, type PDFDocument, type PDFPage, type PDFRef } from '@pdfme/pdf-lib'
import type { PdfNote } from './channels'
import { appendAnnotation, drawnNumber, pdfText } from './page-annotations'

/** `written` holds the notes of this save by their local ids, for replies to them. */
export function addNote(doc: PDFDocument, page: PDFPage, note: PdfNote, written: Map<string, PDFRef>): void {
  const {
    at: [x, y],
    color,
    contents,
    author = '',
    createdMs,
    localId,
    replyToLocalId,
  } = note
  const date = createdMs === undefined ? undefined : PDFString.of(pdfDate(new Date(createdMs)))
  const parent = replyToLocalId === undefined ? undefined : written.get(replyToLocalId)
  const annotation = doc.context.obj({
    Type: 'Annot',
    Subtype: 'Text',
    F: 4,
    P: page.ref,
    Rect: [x, y - 18, x + 20, y].map(drawnNumber),
    Name: 'Comment',
    C: color,
    Contents: pdfText(contents),
    ...(author.trim() && { T: pdfText(author.trim()) }),
    ...(date && { CreationDate: date, M: date }),
    ...(parent && { IRT: parent, RT: 'R' }),
  }) as PDFDict
  const ref = appendAnnotation(doc, page, annotation)
  if (localId !== undefined) written.set(localId, ref)
}

/** In local time with its distance from UTC: D:20260131154500+01'00' */
function pdfDate(date: Date): string {
  const two = (value: number): string => String(Math.floor(Math.abs(value))).padStart(2, '0')
  const parts = [date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()]
  const east = -date.getTimezoneOffset()
  return `D:${date.getFullYear()}${parts.map(two).join('')}${east < 0 ? '-' : '+'}${two(east / 60)}'${two(east % 60)}'`
}
