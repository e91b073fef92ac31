// Applies what the user has changed to the bytes of the file.

import { PDFDocument, type PDFRef } from '@pdfme/pdf-lib'
import { CodedError } from '../../../common'
import type { PdfSaveRequest, PdfSkips } from './channels'
import { addMarkup } from './markups'
import { addNote } from './notes'

export class PdfEditError extends CodedError<'not-supported' | 'damaged-result'> {}

export interface AppliedRequest extends PdfSkips {
  bytes: Uint8Array
}

/** What this can write so far. Anything else is refused rather than left out of the file. */
const WRITTEN: readonly (keyof PdfSaveRequest)[] = ['path', 'targetPath', 'markups', 'drawings']

export async function applySaveRequest(bytes: Uint8Array, request: PdfSaveRequest): Promise<AppliedRequest> {
  const { markups, drawings = [] } = request
  const others = Object.entries(request).filter(([name, value]) => !WRITTEN.includes(name as keyof PdfSaveRequest) && !isEmpty(value))
  const kinds = drawings.filter(({ kind }) => kind !== 'note').map(({ kind }) => kind)
  const refused = [...others.map(([name]) => name), ...kinds]
  if (refused.length > 0) throw new PdfEditError('not-supported', `this cannot be saved yet: ${refused.join(', ')}`)

  const doc = await PDFDocument.load(bytes, { updateMetadata: false })
  const pages = doc.getPages()
  for (const markup of markups) {
    const page = pages[markup.pageIndex]
    if (page) addMarkup(doc, page, markup)
  }
  const written = new Map<string, PDFRef>()
  for (const drawing of drawings) {
    const page = pages[drawing.pageIndex]
    if (page && drawing.kind === 'note') addNote(doc, page, drawing, written)
  }
  const result = await doc.save({ useObjectStreams: false, updateFieldAppearances: false })
  await readBack(result, doc)
  return { bytes: result }
}

function isEmpty(value: unknown): boolean {
  return value === undefined || (Array.isArray(value) && value.length === 0)
}

/** Before the result replaces the user's file. */
async function readBack(bytes: Uint8Array, expected: PDFDocument): Promise<void> {
  const annotationsOf = (doc: PDFDocument): number[] => doc.getPages().map(page => page.node.Annots()?.size() ?? 0)
  const [found, wanted] = [annotationsOf(await PDFDocument.load(bytes, { updateMetadata: false })), annotationsOf(expected)]
  if (found.join() !== wanted.join()) throw new PdfEditError('damaged-result', 'the saved document does not hold what was written')
}
