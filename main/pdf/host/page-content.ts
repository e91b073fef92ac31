// What the page asks about its document before it edits texts and pictures.

import { flag, list, number, optional, record, text, wholeNumber, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import { workerCaller } from '../../files'
import type { PageImageRequest, PagePreviewRequest, PdfAnnotDelete, PdfEditFace, PdfRect, PdfTextEdit } from '../edit/channels'
import type { PdfContext, PdfView } from './context'
import type { PageContentJobs } from './page-content.worker'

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

const inContentWorker = workerCaller<PageContentJobs>(import.meta.url, 'page-content')

export function answersAboutContent({ fontCache }: PdfContext) {
  return {
    checkTextEdits: checked([edits as Check<PdfTextEdit[]>], (view: PdfView, asked: PdfTextEdit[]) =>
      inContentWorker('checkTextEdits', bytesOf(view), asked),
    ),
    listEditFonts: () => inContentWorker('listEditFonts', fontCache),
    canDrawText: checked([text, optional(face)], (_view: PdfView, words: string, wanted?: PdfEditFace) =>
      inContentWorker('canDrawText', fontCache, words, wanted),
    ),
    listPageImages: (view: PdfView) => inContentWorker('listPageImages', bytesOf(view)),
    drawPageImage: checked([image], (view: PdfView, request: PageImageRequest) => inContentWorker('drawPageImage', bytesOf(view), request)),
    drawPagePreview: checked([preview], (view: PdfView, request: PagePreviewRequest) =>
      inContentWorker('drawPagePreview', bytesOf(view), request),
    ),
  }
}

function bytesOf({ bytes }: PdfView): Uint8Array {
  if (!bytes) throw new Error('pdf: no document is open')
  return bytes
}
