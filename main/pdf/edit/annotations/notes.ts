// Notes, which readers show as an icon that opens.

import { PDFDict, PDFName, PDFRef, type PDFDocument, type PDFPage } from '@pdfme/pdf-lib'
import type { PdfAnnotKind, PdfNote, PdfNoteEdit, PdfSavedNote } from '../channels'
import { appendAnnotation, boundsOf, drawnNumber, pdfDate, pdfText, readNumbers, readText } from './page-annotations'

/** Readers round the places of notes, and each draws its icon in a size of its own. */
const SAME_PLACE_PT = 2
const SUBTYPES: Readonly<Record<PdfAnnotKind, string>> = {
  highlight: 'Highlight',
  underline: 'Underline',
  strikeout: 'StrikeOut',
  squiggly: 'Squiggly',
  note: 'Text',
  typed: 'FreeText',
  stamp: 'Stamp',
  caret: 'Caret',
  ink: 'Ink',
  line: 'Line',
  rect: 'Square',
  ellipse: 'Circle',
  polygon: 'Polygon',
  polyline: 'PolyLine',
}

/** The notes of one save by their local ids, for replies to them. */
export type WrittenNotes = Map<string, PDFRef>

export function addNote(doc: PDFDocument, page: PDFPage, note: PdfNote, written: WrittenNotes, nowMs: number): void {
  const [x, y] = note.at
  const parent = parentOf(doc, page, note, written)
  const ref = appendAnnotation(
    doc,
    page,
    {
      Subtype: 'Text',
      Rect: [x, y - 18, x + 20, y].map(drawnNumber),
      Name: 'Comment',
      C: note.color,
      Contents: pdfText(note.contents),
      ...(parent && { IRT: parent, RT: 'R' }),
    },
    { author: note.author, writtenMs: note.createdMs ?? nowMs },
  )
  if (note.localId !== undefined) written.set(note.localId, ref)
}

/** A note that is not there any more stays gone. */
export function editNote(doc: PDFDocument, page: PDFPage, edit: PdfNoteEdit, nowMs: number): void {
  const { oldContents, contents, ...place } = edit
  const ref = findNote(doc, page, { ...place, contents: oldContents })
  if (!ref) return
  const note = doc.context.lookup(ref, PDFDict)
  note.set(PDFName.of('Contents'), pdfText(contents))
  note.set(PDFName.of('M'), pdfDate(nowMs))
  // Other programs repeat the words with their formats, and in the note's window.
  const window = note.lookup(PDFName.of('Popup'))
  note.delete(PDFName.of('RC'))
  if (window instanceof PDFDict) for (const name of ['Contents', 'RC']) window.delete(PDFName.of(name))
}

function parentOf(doc: PDFDocument, page: PDFPage, note: PdfNote, written: WrittenNotes): PDFRef | undefined {
  if (note.replyToLocalId !== undefined) return written.get(note.replyToLocalId)
  return note.replyToSaved && findNote(doc, page, note.replyToSaved)
}

function findNote(doc: PDFDocument, page: PDFPage, wanted: PdfSavedNote): PDFRef | undefined {
  const [left, , , top] = boundsOf(wanted.rect)
  const list = page.node.Annots()
  const found = (list?.asArray() ?? []).flatMap((entry, at) => {
    const note = doc.context.lookup(entry)
    if (!(note instanceof PDFDict) || !isKind(note, wanted.subtype)) return []
    const place = readNumbers(note.lookup(PDFName.of('Rect')))
    if (place.length !== 4) return []
    const [x, , , y] = boundsOf(place)
    const isThere = Math.abs(x - left) <= SAME_PLACE_PT && Math.abs(y - top) <= SAME_PLACE_PT
    return isThere && readText(note.lookup(PDFName.of('Contents'))).trim() === wanted.contents.trim() ? { note, entry, at } : []
  })
  const one = found.find(({ entry }) => entry instanceof PDFRef && entry.objectNumber === wanted.objNum) ?? found[0]
  if (!one || one.entry instanceof PDFRef) return one?.entry as PDFRef | undefined
  // Some programs write it into the list itself, where no answer could name it.
  const ref = doc.context.register(one.note)
  list!.set(one.at, ref)
  return ref
}

function isKind(annotation: PDFDict, kind: PdfSavedNote['subtype'] = 'note'): boolean {
  return annotation.lookup(PDFName.of('Subtype')) === PDFName.of(SUBTYPES[kind])
}
