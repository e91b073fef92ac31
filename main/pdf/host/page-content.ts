// What the page asks about its document before it edits texts and pictures.

import { flag, list, number, optional, record, text, wholeNumber, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import { workerCaller } from '../../files'
import type {
  ChangedPageRequest,
  PageImageRequest,
  PagePreviewRequest,
  PdfAnnotDelete,
  PdfEditFace,
  PdfImageEdit,
  PdfRect,
  PdfTextEdit,
} from '../edit/channels'
import type { PdfContext, PdfView } from './context'
import type { PageContentJobs } from './page-content.worker'

const rect: Check<PdfRect> = value => {
  const corners = list(number)(value)
  if (corners.length !== 4) throw new TypeError('invalid arguments: a rectangle was expected')
  return corners as PdfRect
}
/** Looked at where they are applied, in a thread that may fail. */
const edits = <Edit extends { pageIndex: number }>(): Check<Edit[]> =>
  list(value => {
    record({ pageIndex: wholeNumber })(value)
    return value as Edit
  })
const face = record<PdfEditFace>({ font: optional(text), bold: optional(flag), italic: optional(flag) })
const image = record<PageImageRequest>({ pageIndex: wholeNumber, rect, scale: optional(number) })
const changedPage = record<ChangedPageRequest>({
  pageIndex: wholeNumber,
  scale: number,
  annotDeletes: optional(edits<PdfAnnotDelete>()),
  textEdits: optional(edits<PdfTextEdit>()),
  imageEdits: optional(edits<PdfImageEdit>()),
})
const preview = record<PagePreviewRequest>({
  pageIndex: wholeNumber,
  excludeRects: list(rect),
  excludeAnnots: optional(edits<PdfAnnotDelete>()),
  clip: record({ x: number, y: number, width: number, height: number }),
  pxWidth: number,
  rotate: wholeNumber,
})

const inContentWorker = workerCaller<PageContentJobs>(import.meta.url, 'page-content')

export function answersAboutContent({ fontCache }: PdfContext) {
  return {
    checkTextEdits: checked([edits<PdfTextEdit>()], (view: PdfView, asked: PdfTextEdit[]) =>
      inContentWorker('checkTextEdits', bytesOf(view), asked),
    ),
    listEditFonts: () => inContentWorker('listEditFonts', fontCache),
    canDrawText: checked([text, optional(face)], (_view: PdfView, words: string, wanted?: PdfEditFace) =>
      inContentWorker('canDrawText', fontCache, words, wanted),
    ),
    listPageImages: (view: PdfView) => inContentWorker('listPageImages', bytesOf(view)),
    drawPageImage: checked([image], (view: PdfView, request: PageImageRequest) => inContentWorker('drawPageImage', bytesOf(view), request)),
    drawChangedPage: checked([changedPage], (view: PdfView, request: ChangedPageRequest) =>
      inContentWorker('drawChangedPage', bytesOf(view), request, fontCache),
    ),
    drawPagePreview: checked([preview], (view: PdfView, request: PagePreviewRequest) =>
      inContentWorker('drawPagePreview', bytesOf(view), request),
    ),
  }
}

function bytesOf({ bytes }: PdfView): Uint8Array {
  if (!bytes) throw new Error('pdf: no document is open')
  return bytes
}
