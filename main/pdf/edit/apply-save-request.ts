// Applies what the user has changed to the bytes of the file.

import { PDFBool, PDFDocument, PDFName, degrees, type PDFPage, type PDFRef } from '@pdfme/pdf-lib'
import { CodedError } from '../../../common'
import type { PdfSaveRequest, PdfSkips } from './channels'
import { fillForm } from './form-values'
import { arrangePages } from './arrange-pages'
import { addMarkup } from './markups'
import { addNote } from './notes'

export class PdfEditError extends CodedError<'not-supported' | 'damaged-result'> {}

export interface AppliedRequest extends PdfSkips {
  bytes: Uint8Array
}

/** What this can write so far. Anything else is refused rather than left out of the file. */
const WRITTEN: readonly (keyof PdfSaveRequest)[] = [
  'path',
  'targetPath',
  'formValues',
  'markups',
  'drawings',
  'rotations',
  'deletedPages',
  'pageOrder',
]

export async function applySaveRequest(bytes: Uint8Array, request: PdfSaveRequest): Promise<AppliedRequest> {
  const { formValues, markups, drawings = [] } = request
  const others = Object.entries(request).filter(([name, value]) => !WRITTEN.includes(name as keyof PdfSaveRequest) && !isEmpty(value))
  const kinds = drawings.filter(({ kind }) => kind !== 'note').map(({ kind }) => kind)
  const refused = [...others.map(([name]) => name), ...kinds]
  if (refused.length > 0) throw new PdfEditError('not-supported', `this cannot be saved yet: ${refused.join(', ')}`)

  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  if (formValues.length > 0) fillForm(doc, formValues)
  const pages = doc.getPages()
  for (const markup of markups) {
    const page = pages[markup.pageIndex]
    if (page) addMarkup(doc, page, markup)
  }
  for (const { pageIndex, delta } of request.rotations ?? []) {
    const page = pages[pageIndex]
    page?.setRotation(degrees((page.getRotation().angle + delta) % 360))
  }
  const written = new Map<string, PDFRef>()
  for (const drawing of drawings) {
    const page = pages[drawing.pageIndex]
    if (page && drawing.kind === 'note') addNote(doc, page, drawing, written)
  }
  const arranged = arrangePages(doc, request)
  const result = await write(doc, formValues.length > 0)
  await readBack(result, arranged)
  return { bytes: result }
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

function isEmpty(value: unknown): boolean {
  return value === undefined || (Array.isArray(value) && value.length === 0)
}

/** Before the result replaces the user's file. */
async function readBack(bytes: Uint8Array, expected: readonly PDFPage[]): Promise<void> {
  const annotationsOf = (pages: readonly PDFPage[]): number[] => pages.map(page => page.node.Annots()?.size() ?? 0)
  const [found, wanted] = [annotationsOf((await PDFDocument.load(bytes, { updateMetadata: false })).getPages()), annotationsOf(expected)]
  if (found.join() !== wanted.join()) throw new PdfEditError('damaged-result', 'the saved document does not hold what was written')
}
