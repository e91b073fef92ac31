// Applies what the user has changed to the bytes of the file.

import { PDFBool, PDFDocument, PDFName, degrees, type PDFPage } from '@pdfme/pdf-lib'
import { CodedError } from '../../../common'
import { addDrawing, addMarkup, addNote, addPicture, drawStamp, editNote, type WrittenNotes } from './annotations'
import { arrangePages } from './pages'
import type { PdfDrawing, PdfSaveRequest, PdfSkips } from './channels'
import { finalPageIndex, movedFills, writeStaticFormFills } from './form-fills'
import { fillForm } from './form-values'
import { setMetadata } from './metadata'

export class PdfEditError extends CodedError<'not-supported' | 'damaged-result'> {}

export interface AppliedRequest extends PdfSkips {
  bytes: Uint8Array
}

export interface SaveOrigin {
  /** Whose marks they are, where the request does not say so itself. */
  author?: string
  nowMs: number
}

/** What changes inside the pages' content cannot be written yet: it is refused rather than left out of the file. */
const NOT_WRITTEN = ['annotDeletes', 'textEdits', 'textInserts', 'imageEdits'] satisfies (keyof PdfSaveRequest)[]

export async function applySaveRequest(bytes: Uint8Array, request: PdfSaveRequest, origin: SaveOrigin): Promise<AppliedRequest> {
  const refused = NOT_WRITTEN.filter(name => request[name]?.length)
  if (refused.length > 0) throw new PdfEditError('not-supported', `this cannot be saved yet: ${refused.join(', ')}`)

  const { formValues, staticFormFills, metadata } = request
  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  if (formValues.length > 0) fillForm(doc, formValues)
  const pages = doc.getPages()
  for (const { pageIndex, delta } of request.rotations ?? []) {
    const page = pages[pageIndex]
    page?.setRotation(degrees((page.getRotation().angle + delta) % 360))
  }
  await addMarks(doc, pages, request, origin)
  if (metadata) setMetadata(doc, metadata, origin.nowMs)
  const arranged = arrangePages(doc, request)
  if (staticFormFills) {
    const pageOf = (index: number): number | undefined => (pages[index] ? finalPageIndex(request, index) : undefined)
    writeStaticFormFills(doc, movedFills(staticFormFills, pageOf))
  }
  const result = await write(doc, formValues.length > 0)
  await readBack(result, arranged)
  return { bytes: result }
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

/** Letters that a field's font lacks cannot be drawn here: then the reader of the file draws them. */
async function write(doc: PDFDocument, hasValues: boolean): Promise<Uint8Array> {
  const options = { useObjectStreams: false, updateFieldAppearances: hasValues }
  try {
    return await doc.save(options)
  } catch (error) {
    if (!hasValues) throw error
    doc.getForm().acroForm.dict.set(PDFName.of('NeedAppearances'), PDFBool.True)
    return doc.save({ ...options, updateFieldAppearances: false })
  }
}

/** Before the result replaces the user's file. */
async function readBack(bytes: Uint8Array, expected: readonly PDFPage[]): Promise<void> {
  const annotationsOf = (pages: readonly PDFPage[]): number[] => pages.map(page => page.node.Annots()?.size() ?? 0)
  const [found, wanted] = [annotationsOf((await PDFDocument.load(bytes, { updateMetadata: false })).getPages()), annotationsOf(expected)]
  if (found.join() !== wanted.join()) throw new PdfEditError('damaged-result', 'the saved document does not hold what was written')
}
