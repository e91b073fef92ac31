// What the page asks about its document before it edits texts and pictures.

import { checked } from '../../../runtime/channel-table'
import { CodedError, flag, list, number, optional, record, text, wholeNumber, type Check } from '../../../common'
import type { PageImageRequest, PagePreviewRequest, PdfAnnotDelete, PdfEditFace, PdfRect, PdfTextEdit } from '../edit/channels'
import type { PdfView } from './context'

const rect: Check<PdfRect> = value => {
  const corners = list(number)(value)
  if (corners.length !== 4) throw new TypeError('invalid arguments: a rectangle was expected')
  return corners as PdfRect
}
/** Looked at where they are matched, in a thread that may fail. */
const edits = list<PdfTextEdit | PdfAnnotDelete>(
  value => record<{ pageIndex: number }>({ pageIndex: wholeNumber })(value) && (value as PdfTextEdit),
)
const face = record<PdfEditFace>({ font: optional(text), bold: optional(flag), italic: optional(flag) })
const image = record<PageImageRequest>({ pageIndex: wholeNumber, rect, scale: optional(number) })
const preview = record<PagePreviewRequest>({
  pageIndex: wholeNumber,
  excludeRects: list(rect),
  excludeAnnots: optional(edits as Check<PdfAnnotDelete[]>),
  clip: record({ x: number, y: number, width: number, height: number }),
  pxWidth: number,
  rotate: wholeNumber,
})

/** The engine follows. */
const later = (): never => {
  throw new CodedError('not-supported', 'pdf: this cannot be answered yet')
}

export const contentAnswers = {
  checkTextEdits: checked<PdfView, [PdfTextEdit[]], never>([edits as Check<PdfTextEdit[]>], later),
  listEditFonts: later,
  canDrawText: checked<PdfView, [string, PdfEditFace?], never>([text, optional(face)], later),
  listPageImages: later,
  drawPageImage: checked<PdfView, [PageImageRequest], never>([image], later),
  drawPagePreview: checked<PdfView, [PagePreviewRequest], never>([preview], later),
}
