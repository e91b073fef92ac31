// What the page asks about its document before it edits texts and pictures.

import { list, number, optional, record, wholeNumber, type Check } from '../../../common'
import { checked } from '../../../runtime/channel-table'
import type { Schemes } from '../../../runtime/types'
import { KeptWorker } from '../../files'
import type { PageRecords } from '../shared'
import type {
  ChangedPageRequest,
  PageImageRequest,
  PdfAnnotColor,
  PdfAnnotDelete,
  PdfImageEdit,
  PdfRect,
  PdfTextEdit,
  PdfTextInsert,
} from '../../pdf/edit/channels'
import type { PdfView } from './context'
import type { PageContentJobs, PageContentStart } from './page-content.worker'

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
const image = record<PageImageRequest>({ pageIndex: wholeNumber, rect, scale: optional(number) })
const changedPage = record<ChangedPageRequest>({
  pageIndex: wholeNumber,
  scale: number,
  annotDeletes: optional(edits<PdfAnnotDelete>()),
  annotColors: optional(edits<PdfAnnotColor>()),
  textEdits: optional(edits<PdfTextEdit>()),
  imageEdits: optional(edits<PdfImageEdit>()),
})

/** Somebody who edits asks every few seconds. */
const IDLE_MS = 60_000

/** What answers the questions about one document: started by the first, and anew when `given` tells of another document. */
export function pageContent(given: () => PageContentStart): KeptWorker<PageContentJobs> {
  return new KeptWorker(import.meta.url, 'page-content', { given, idleMs: IDLE_MS })
}

/** Fonts that documents name and do not bring, for the pages that draw them. */
export function serveFonts(schemes: Schemes, views: PageRecords<PdfView>): void {
  schemes.serveFonts(async ({ pathname, searchParams }, page) => {
    const name = decodeURIComponent(pathname.slice(pathname.lastIndexOf('/') + 1))
    return views.find(page.id)?.content.call('fontInPlaceOf', name, searchParams.get('letters') ?? '')
  })
}

export const ANSWERS_ABOUT_CONTENT = {
  checkTextEdits: checked([edits<PdfTextEdit>()], ({ content }: PdfView, asked: PdfTextEdit[]) => content.call('checkTextEdits', asked)),
  checkTextInserts: checked([edits<PdfTextInsert>()], ({ content }: PdfView, asked: PdfTextInsert[]) =>
    content.call('checkTextInserts', asked),
  ),
  listFieldLimits: ({ content }: PdfView) => content.call('listFieldLimits'),
  listEditFonts: ({ content }: PdfView) => content.call('listEditFonts'),
  listPageImages: ({ content }: PdfView) => content.call('listPageImages'),
  drawPageImage: checked([image], ({ content }: PdfView, request: PageImageRequest) => content.call('drawPageImage', request)),
  drawChangedPage: checked([changedPage], ({ content }: PdfView, request: ChangedPageRequest) => content.call('drawChangedPage', request)),
}
