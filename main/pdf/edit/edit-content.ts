// Everything that changes what pages draw, in one go: PDFium opens the document once and writes it once.

import { withPdfDocument, savePdfDocument, type Pdfium } from '../pdfium'
import type { ChangedPage, ChangedPageRequest, PdfImageEdit, PdfSaveRequest, PdfSkips, PdfTextEdit, PdfTextInsert } from './channels'
import type { ChangedPieces, OpenDocument, PdfVerifyFailure } from './page-content'
import { drawWholePage, editImages, isSamePlace, verifyImages } from './page-pictures'
import { insertTexts, readPageText, replaceTexts, verifyTexts, type PageFonts } from './page-texts'
import { deleteAnnotations, recolorAnnotations } from './saved-annotations'

/** What the engine works with. It belongs to the thread that runs it. */
export interface PdfTools {
  pdfium: Pdfium
  fonts: PageFonts
}

export interface EditedContent {
  /** The given ones when nothing was changed. */
  bytes: Uint8Array
  texts: readonly PdfTextEdit[]
  inserts: readonly PdfTextInsert[]
  images: readonly PdfImageEdit[]
  /** The numbers of their objects. */
  deletedAnnotations: readonly number[]
  changed: readonly ChangedPieces[]
  skips: PdfSkips
}

const EDITS = ['annotDeletes', 'annotColors', 'textEdits', 'textInserts', 'imageEdits'] as const

export function hasContentEdits(request: PdfSaveRequest): boolean {
  return EDITS.some(name => (request[name]?.length ?? 0) > 0)
}

/** What cannot be changed is left as it is, and the answer says why. */
export function editContent({ pdfium, fonts }: PdfTools, bytes: Uint8Array, request: PdfSaveRequest): EditedContent {
  return withPdfDocument(pdfium, bytes, doc => {
    const { isChanged, ...edited } = editDocument({ pdfium, doc }, fonts, request)
    return { bytes: isChanged ? savePdfDocument(pdfium, doc) : bytes, ...edited }
  })
}

/** The page as a save would write it. The document is changed by that, and to be closed. */
export function drawChangedPage(document: OpenDocument, fonts: PageFonts, request: ChangedPageRequest): ChangedPage {
  const { skips, texts } = editDocument(document, fonts, request)
  // These would fail the save.
  const unread = texts.flatMap(edit => {
    const [failure] = verifyTexts(document, [writtenText(edit)])
    return failure ? { pageIndex: edit.pageIndex, oldText: edit.oldText, reason: failure.reason } : []
  })
  const skippedTextEdits = [...(skips.skippedTextEdits ?? []), ...unread]
  return {
    picture: drawWholePage(document, request.pageIndex, request.scale),
    text: readPageText(document, request.pageIndex),
    ...skips,
    ...(skippedTextEdits.length > 0 && { skippedTextEdits }),
  }
}

type ContentEdits = Pick<PdfSaveRequest, (typeof EDITS)[number]>

function editDocument(
  document: OpenDocument,
  fonts: PageFonts,
  edits: ContentEdits,
): Omit<EditedContent, 'bytes'> & { isChanged: boolean } {
  const { annotDeletes = [], annotColors = [], textEdits = [], textInserts = [], imageEdits = [] } = edits
  const deletedAnnotations = deleteAnnotations(document, annotDeletes)
  const recolored = recolorAnnotations(document, annotColors)
  const newTexts = textEdits.map(edit => ({ ...edit, newText: withoutControls(edit.newText) }))
  const texts = replaceTexts(document, fonts, newTexts)
  const newInserts = textInserts.map(insert => ({ ...insert, text: withoutControls(insert.text) }))
  const inserts = insertTexts(document, fonts, newInserts)
  const images = editImages(document, imageEdits)
  return {
    isChanged: deletedAnnotations.length + recolored + texts.applied.length + inserts.applied.length + images.applied.length > 0,
    texts: texts.applied,
    inserts: inserts.applied,
    images: images.applied,
    deletedAnnotations,
    changed: [...texts.changed, ...images.changed],
    skips: {
      ...(texts.skipped.length > 0 && { skippedTextEdits: texts.skipped }),
      ...(inserts.skipped.length > 0 && { skippedTextInserts: inserts.skipped }),
      ...(images.skipped.length > 0 && { skippedImageEdits: images.skipped }),
    },
  }
}

/** Pasted texts have tabs, for which no font has a sign. Each becomes a blank, so that all letters keep their places. */
function withoutControls(text: string): string {
  // oxlint-disable-next-line no-control-regex
  return text.replaceAll(/[\u0000-\u0009\u000B\u000C\u000E-\u001F\u007F-\u009F]/g, ' ')
}

/**
 * Looks for every change in the file that is about to replace the user's. `finalPageIndex` tells where a page is now; nothing is looked
 * for on deleted ones.
 */
export function verifyContent(
  { pdfium }: PdfTools,
  bytes: Uint8Array,
  { texts, inserts, images }: EditedContent,
  finalPageIndex: (pageIndex: number) => number | undefined,
): PdfVerifyFailure[] {
  const onPages = <Item extends { pageIndex: number }>(items: readonly Item[]): Item[] =>
    items.flatMap(item => {
      const pageIndex = finalPageIndex(item.pageIndex)
      return pageIndex === undefined ? [] : { ...item, pageIndex }
    })
  const places = images.flatMap((edit, at) => {
    if (edit.kind === 'deleteImage') return []
    const { pageIndex, rect } = edit
    // A later edit took it from there.
    const isGone = images
      .slice(at + 1)
      .some(later => 'oldRect' in later && later.pageIndex === pageIndex && isSamePlace(later.oldRect, rect))
    return isGone ? [] : { pageIndex, rect }
  })
  return withPdfDocument(pdfium, bytes, doc => {
    const document = { pdfium, doc }
    return [...verifyTexts(document, onPages([...texts.map(writtenText), ...inserts])), ...verifyImages(document, onPages(places))]
  })
}

/** Text that is moved stays as it was. */
function writtenText({ pageIndex, oldText, newText, translate }: PdfTextEdit): { pageIndex: number; text: string } {
  return { pageIndex, text: translate ? oldText : newText }
}
