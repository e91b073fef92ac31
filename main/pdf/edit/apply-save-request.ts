// Applies what the user has changed to the bytes of the file.

import { degrees, type PDFDocument, type PDFPage } from '@pdfme/pdf-lib'
import { UnsoundFileError, errorCode, errorText } from '../../../common'
import { addDrawing, addMarkup, addNote, addPicture, drawStamp, editNote, forgetAnnotations, type WrittenNotes } from './annotations'
import { arrangePages, placeOf } from './pages'
import { followHeadings } from './changed-headings'
import type { PdfDrawing, PdfFormCut, PdfSaveRequest, PdfSkips } from './channels'
import { withEditableTexts } from './editable-texts'
import { editContent, hasContentEdits, verifyContent, withoutPages, type PdfTools } from './edit-content'
import { movedFills, writeStaticFormFills } from './form-fills'
import { drawFilled, fillForm, keepValues, listFormFonts } from './form-values'
import { setMetadata } from './metadata'
import { labelOpenTypeFonts } from './open-type-fonts'
import { openDocument, plainDocument } from './open-document'
import type { PdfVerifyFailure } from './page-content'
import { readBack } from './read-back'
import { forgetWordsOf } from './structure-words'
import { writeChangedPages } from './write-changed-pages'
import { writeDocument } from './write-document'

/**
 * A successful save can still have left things out. These come back as skips or cut form values
 * beside the bytes, not as an error.
 */
export interface AppliedRequest extends PdfSkips {
  bytes: Uint8Array
}

export interface SaveOrigin {
  /** Whose marks they are, where the request does not say so itself. */
  author?: string
  /**
   * One moment serves the whole save, retries included, so marks, notes and metadata all get the
   * same time.
   */
  nowMs: number
}

/**
 * Makes up to three attempts: on the given bytes, on a plainer copy of them, and on that copy
 * without the text inserts. Each attempt opens its document anew, so nothing half-applied carries
 * over.
 */
export async function applySaveRequest(
  bytes: Uint8Array,
  request: PdfSaveRequest,
  origin: SaveOrigin,
  tools: PdfTools,
): Promise<AppliedRequest> {
  const work: Work = { original: bytes, request, origin, tools }
  try {
    return await applyTo(bytes, work)
  } catch (error) {
    // A protected file gets no second attempt; the caller receives the error as it is.
    if (errorCode(error) === 'protected-file') throw error
    console.warn('[pdf] a save begins anew with a plainer file:', error)
    const plain = await plainDocument(tools.pdfium, bytes)
    return await applyTo(plain, work).catch((failure: unknown) => withoutInserts(plain, work, failure))
  }
}

/** The drawing of a page may be so damaged that nothing behind it is read. The user is told, and the rest is saved. */
async function withoutInserts(bytes: Uint8Array, work: Work, failure: unknown): Promise<AppliedRequest> {
  const { textInserts = [], ...others } = work.request
  // With no inserts to leave out, a further attempt would be the same as the last, so the failure
  // goes to the caller.
  if (textInserts.length === 0) throw failure
  const applied = await applyTo(bytes, { ...work, request: others })
  // Every insert is reported with the same reason, even if only one caused the failure. Inserts on
  // pages 0 and 4 become editIndex 0 and 1, their positions in the request.
  const skipped = textInserts.map(({ pageIndex }, editIndex) => ({ pageIndex, editIndex, reason: errorText(failure) }))
  return { ...applied, skippedTextInserts: skipped }
}

interface Work {
  /**
   * Stays the caller's bytes even when a plainer copy is worked on, because readBack compares the
   * result with this.
   */
  original: Uint8Array
  request: PdfSaveRequest
  origin: SaveOrigin
  tools: PdfTools
}

async function applyTo(given: Uint8Array, { original, request, origin, tools }: Work): Promise<AppliedRequest> {
  const { pdfium } = tools
  const { formValues, staticFormFills, metadata, textEdits = [] } = request
  const bytes = (await withEditableTexts(pdfium, given, textEdits)) ?? given
  let content = hasContentEdits(request) ? editContent(tools, bytes, request) : undefined
  // Content edits yield new bytes, so the document is opened only after them. Everything below
  // changes this one document in memory until writeDocument.
  const doc = await openDocument(pdfium, content?.bytes ?? bytes)
  if (content) {
    const unwritten = writeChangedPages(doc, content.changes, content.sheets && (await openDocument(pdfium, content.sheets)))
    // Pages that could not be written leave the content here, so the steps below and the final
    // check do not count on them.
    if (unwritten.length > 0) content = withoutPages(content, unwritten, request)
    labelOpenTypeFonts(doc)
    forgetAnnotations(doc, content.deletedAnnotations)
    const refs = doc.getPages().map(({ ref }) => ref)
    const changed = content.changes.map(({ pageIndex, marks }) => ({
      page: refs[pageIndex],
      numbers: new Set(marks.flatMap(({ fate, number }) => (fate === 'gone' ? number : []))),
    }))
    // Page and number must both match, since the same number on another page means other words.
    // The set may contain undefined, hence the test for it first.
    forgetWordsOf(doc, (page, number) => number !== undefined && changed.some(one => one.page === page && one.numbers.has(number)))
    followHeadings(doc, content)
  }
  let cutFormValues: PdfFormCut[] = []
  if (formValues.length > 0) {
    cutFormValues = fillForm(doc, formValues)
    await listFormFonts(doc)
    await drawFilled(doc, tools.fonts, formValues)
    keepValues(doc, formValues)
  }
  // Taken before arrangePages, because page indexes in the request count in this order. pageOf and
  // placeBefore later rely on the same list.
  const pages = doc.getPages()
  await addMarks(doc, pages, request, origin)
  // What was put on a page turns with it.
  for (const { pageIndex, delta } of request.rotations ?? []) {
    const page = pages[pageIndex]
    // Turns add up: 270 plus 90 gives 0, and two entries for one page both count. A negative sum
    // keeps its sign, so 0 minus 90 stays -90.
    page?.setRotation(degrees((page.getRotation().angle + delta) % 360))
  }
  if (metadata) setMetadata(doc, metadata, origin.nowMs)
  const arranged = arrangePages(doc, request)
  const pageOf = (index: number): number | undefined => placeOf(arranged, pages[index])
  // Has to follow arrangePages, as the fills are first renumbered to the new places.
  if (staticFormFills) writeStaticFormFills(doc, movedFills(staticFormFills, pageOf))
  const result = await writeDocument(doc)
  readBack(pdfium, original, result, {
    pages: arranged,
    placeBefore: page => pages.indexOf(page),
    changed: changedPages(request),
    wordsTaken: place => (content?.texts ?? []).flatMap(edit => (edit.pageIndex === place ? edit.oldText : [])).join(''),
  })
  // Checks the written bytes, not the document in memory, and finds moved pages through pageOf.
  if (content) checkContent(verifyContent(tools, result, content, pageOf))
  return { bytes: result, ...content?.skips, ...(cutFormValues.length > 0 && { cutFormValues }) }
}

/** Entries of forms may stand on any. */
function changedPages(request: PdfSaveRequest): ReadonlySet<number> {
  const {
    markups,
    drawings = [],
    noteEdits = [],
    stamps = [],
    annotDeletes = [],
    annotColors = [],
    textEdits = [],
    textInserts = [],
    imageEdits = [],
  } = request
  const lists = [markups, drawings, noteEdits, stamps, annotDeletes, annotColors, textEdits, textInserts, imageEdits]
  // The set drops repeats: a markup and a stamp on page 2 and an insert on page 0 give 2 and 0.
  return new Set(lists.flat().map(({ pageIndex }) => pageIndex))
}

function checkContent(failures: readonly PdfVerifyFailure[]): void {
  if (failures.length === 0) return
  // Indexes become page numbers from 1, without repeats. Failures at 9, 1 and 9 read "2,10";
  // without the comparison, 10 would sort before 2 as text.
  const pages = [...new Set(failures.map(({ pageIndex }) => pageIndex + 1))].toSorted((a, b) => a - b)
  const text = `save-verify-failed pages=${pages.join(',')}: ${failures[0]!.reason}; the file was not written`
  // Thrown inside an attempt, this also sets off the next one in applySaveRequest.
  throw new UnsoundFileError('incomplete', text)
}

/** What names a page that the file does not have is passed over. */
async function addMarks(
  doc: PDFDocument,
  pages: readonly PDFPage[],
  request: PdfSaveRequest,
  { author, nowMs }: SaveOrigin,
): Promise<void> {
  const { markups, drawings = [], noteEdits = [], stamps = [] } = request
  // Shared by all drawings of one save, so addNote can find what earlier calls recorded.
  const written: WrittenNotes = new Map()
  const origin = { author, writtenMs: nowMs }
  const add = (page: PDFPage, drawing: PdfDrawing): void | Promise<void> => {
    if (drawing.kind === 'note') return addNote(doc, page, drawing, written, nowMs)
    if (drawing.kind === 'image') return addPicture(doc, page, drawing, origin)
    return addDrawing(doc, page, drawing, origin)
  }
  for (const markup of markups) if (pages[markup.pageIndex]) addMarkup(doc, pages[markup.pageIndex]!, markup, origin)
  // Each drawing is awaited before the next begins, which keeps the order of the request.
  for (const drawing of drawings) if (pages[drawing.pageIndex]) await add(pages[drawing.pageIndex]!, drawing)
  for (const edit of noteEdits) if (pages[edit.pageIndex]) editNote(doc, pages[edit.pageIndex]!, edit, nowMs)
  for (const stamp of stamps) if (pages[stamp.pageIndex]) await drawStamp(doc, pages[stamp.pageIndex]!, stamp)
}
