// Applies what the user has changed to the bytes of the file.

import { PDFDocument, degrees, type PDFPage } from '@pdfme/pdf-lib'
import { CodedError } from '../../../common'
import { addDrawing, addMarkup, addNote, addPicture, drawStamp, editNote, type WrittenNotes } from './annotations'
import { arrangePages, placeOf } from './pages'
import type { PdfDrawing, PdfSaveRequest, PdfSkips } from './channels'
import { editContent, hasContentEdits, verifyContent, type PdfTools } from './edit-content'
import { movedFills, writeStaticFormFills } from './form-fills'
import { drawFilled, fillForm, keepValues, listFormFonts } from './form-values'
import { setMetadata } from './metadata'
import { labelOpenTypeFonts } from './open-type-fonts'
import type { PdfVerifyFailure } from './page-content'
import { writeDocument } from './write-document'

export class PdfEditError extends CodedError<'damaged-result'> {}

export interface AppliedRequest extends PdfSkips {
  bytes: Uint8Array
}

export interface SaveOrigin {
  /** Whose marks they are, where the request does not say so itself. */
  author?: string
  nowMs: number
}

/** `startTools` is called when something changes what the pages themselves draw. */
export async function applySaveRequest(
  bytes: Uint8Array,
  request: PdfSaveRequest,
  origin: SaveOrigin,
  startTools: () => Promise<PdfTools>,
): Promise<AppliedRequest> {
  const tools = hasContentEdits(request) ? await startTools() : undefined
  const content = tools && editContent(tools, bytes, request)
  const { formValues, staticFormFills, metadata } = request
  const doc = await PDFDocument.load(content?.bytes ?? bytes, { updateMetadata: false })
  if (content) labelOpenTypeFonts(doc)
  if (formValues.length > 0) {
    fillForm(doc, formValues)
    await listFormFonts(doc)
    drawFilled(doc)
    keepValues(doc, formValues)
  }
  const pages = doc.getPages()
  await addMarks(doc, pages, request, origin)
  // What was put on a page turns with it.
  for (const { pageIndex, delta } of request.rotations ?? []) {
    const page = pages[pageIndex]
    page?.setRotation(degrees((page.getRotation().angle + delta) % 360))
  }
  if (metadata) setMetadata(doc, metadata, origin.nowMs)
  const arranged = arrangePages(doc, request)
  const pageOf = (index: number): number | undefined => placeOf(arranged, pages[index])
  if (staticFormFills) writeStaticFormFills(doc, movedFills(staticFormFills, pageOf))
  const result = await writeDocument(doc)
  await readBack(result, arranged)
  if (content) checkContent(verifyContent(tools, result, content, pageOf))
  return { bytes: result, ...content?.skips }
}

function checkContent(failures: readonly PdfVerifyFailure[]): void {
  if (failures.length === 0) return
  const pages = [...new Set(failures.map(({ pageIndex }) => pageIndex + 1))].toSorted((a, b) => a - b)
  const text = `save-verify-failed pages=${pages.join(',')}: ${failures[0]!.reason}; the file was not written`
  throw new PdfEditError('damaged-result', text)
}

/** What names a page that the file does not have is passed over. */
async function addMarks(
  doc: PDFDocument,
  pages: readonly PDFPage[],
  request: PdfSaveRequest,
  { author, nowMs }: SaveOrigin,
): Promise<void> {
  const { markups, drawings = [], noteEdits = [], stamps = [] } = request
  const written: WrittenNotes = new Map()
  const add = (page: PDFPage, drawing: PdfDrawing): void | Promise<void> => {
    if (drawing.kind === 'note') return addNote(doc, page, drawing, written, nowMs)
    if (drawing.kind === 'image') return addPicture(doc, page, drawing, author)
    return addDrawing(doc, page, drawing, author)
  }
  for (const markup of markups) if (pages[markup.pageIndex]) addMarkup(doc, pages[markup.pageIndex]!, markup, author)
  for (const drawing of drawings) if (pages[drawing.pageIndex]) await add(pages[drawing.pageIndex]!, drawing)
  for (const edit of noteEdits) if (pages[edit.pageIndex]) editNote(doc, pages[edit.pageIndex]!, edit, nowMs)
  for (const stamp of stamps) if (pages[stamp.pageIndex]) await drawStamp(doc, pages[stamp.pageIndex]!, stamp)
}

/** Before the result replaces the user's file. */
async function readBack(bytes: Uint8Array, expected: readonly PDFPage[]): Promise<void> {
  const annotationsOf = (pages: readonly PDFPage[]): number[] => pages.map(page => page.node.Annots()?.size() ?? 0)
  const [found, wanted] = [annotationsOf((await PDFDocument.load(bytes, { updateMetadata: false })).getPages()), annotationsOf(expected)]
  if (found.join() !== wanted.join()) throw new PdfEditError('damaged-result', 'the saved document does not hold what was written')
}
