// Everything that changes what pages draw, in one go: PDFium opens the document once and writes it once.

import { withPdfDocument, savePdfDocument, type Pdfium } from '../pdfium'
import type {
  ChangedPage,
  ChangedPageRequest,
  PdfEditSkip,
  PdfImageEdit,
  PdfSaveRequest,
  PdfSkips,
  PdfTextEdit,
  PdfTextEditSkip,
  PdfTextInsert,
} from './channels'
import { ChangedPages, type OpenDocument, type PageChanges, type PdfVerifyFailure } from './page-content'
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
  /** Of pages with changed texts, before and after that. None of a document without an outline. */
  words: readonly [before: PageWords, after: PageWords]
  /** The numbers of their objects. */
  deletedAnnotations: readonly number[]
  /** What is not in the bytes yet. */
  changes: readonly PageChanges[]
  /** A copy of the document that has what is new on sheets of its own. */
  sheets?: Uint8Array
  skips: PdfSkips
}

/** By the indexes of their pages. */
export type PageWords = ReadonlyMap<number, string>

const EDITS = ['annotDeletes', 'annotColors', 'textEdits', 'textInserts', 'imageEdits'] as const

export function hasContentEdits(request: PdfSaveRequest): boolean {
  return EDITS.some(name => (request[name]?.length ?? 0) > 0)
}

/** What cannot be changed is left as it is, and the answer says why. */
export function editContent({ pdfium, fonts }: PdfTools, bytes: Uint8Array, request: PdfSaveRequest): EditedContent {
  const marked = withPdfDocument(pdfium, bytes, doc => {
    const { deletedAnnotations, recolored } = editAnnotations({ pdfium, doc }, request)
    return { bytes: deletedAnnotations.length + recolored > 0 ? savePdfDocument(pdfium, doc) : bytes, deletedAnnotations }
  })
  const made = withPdfDocument(pdfium, marked.bytes, doc =>
    withChangedPages({ pdfium, doc }, (document, changed): EditedContent | UnreadText[] => {
      const before = wordsBeside(document, request.textEdits)
      const { left, ...edited } = editDrawings(document, fonts, request)
      const unwritten = unwrittenTexts(document, edited.texts, left)
      if (unwritten.length > 0) return unwritten
      const words = [before, wordsBeside(document, edited.texts)] as const
      const changes = changed.take()
      const hasNew = changes.some(({ added }) => added.length > 0)
      return { ...marked, ...edited, words, changes, ...(hasNew && { sheets: savePdfDocument(pdfium, doc) }) }
    }),
  )
  if (!Array.isArray(made)) return made
  // The others are written without them.
  const { textEdits = [], ...others } = request
  const isRead = ({ rect }: PdfTextEdit): boolean => !made.some(({ edit }) => edit.rect === rect)
  const content = editContent({ pdfium, fonts }, bytes, { ...others, textEdits: textEdits.filter(isRead) })
  return { ...content, skips: { ...content.skips, skippedTextEdits: [...(content.skips.skippedTextEdits ?? []), ...made.map(skipOf)] } }
}

function wordsBeside(document: OpenDocument, edits: readonly PdfTextEdit[] = []): PageWords {
  const hasOutline = document.pdfium.FPDFBookmark_GetFirstChild(document.doc, 0) !== 0
  const pages = hasOutline ? new Set(edits.map(({ pageIndex }) => pageIndex)) : []
  return new Map(Array.from(pages, page => [page, readPageText(document, page).text]))
}

interface UnreadText {
  edit: PdfTextEdit
  reason: string
}

/** Whoever looks for the new words would not find them: some fonts draw a letter and call it another. */
function unreadTexts(document: OpenDocument, edits: readonly PdfTextEdit[]): UnreadText[] {
  return edits.flatMap(edit => {
    const [failure] = verifyTexts(document, [writtenText(edit)])
    return failure ? { edit, reason: failure.reason } : []
  })
}

/** Of those that were applied. `left`: the others. */
function unwrittenTexts(document: OpenDocument, applied: readonly PdfTextEdit[], left: readonly PdfTextEdit[]): UnreadText[] {
  const unread = unreadTexts(document, applied)
  return [...unread, ...tornTexts(applied, [...left, ...unread.map(({ edit }) => edit)])]
}

/** Words have moved from line to line: where one of them cannot be written, the others would lose some and have others twice. */
function tornTexts(applied: readonly PdfTextEdit[], left: readonly PdfTextEdit[]): UnreadText[] {
  const isOfOne = (edit: PdfTextEdit, other: PdfTextEdit): boolean =>
    edit.paragraph !== undefined && edit.paragraph === other.paragraph && edit.pageIndex === other.pageIndex
  return applied
    .filter(edit => !left.includes(edit) && left.some(other => isOfOne(edit, other)))
    .map(edit => ({ edit, reason: 'another line of the same text cannot be written' }))
}

function skipOf({ edit: { pageIndex, oldText }, reason }: UnreadText): PdfTextEditSkip {
  return { pageIndex, oldText, reason }
}

function withChangedPages<Result>(document: OpenDocument, use: (document: OpenDocument, changed: ChangedPages) => Result): Result {
  const changed = new ChangedPages(document.pdfium, document.doc)
  try {
    return use({ ...document, changed }, changed)
  } finally {
    changed.close()
  }
}

/** The page as a save would write it. The document is changed by that, and to be closed. */
export function drawChangedPage(opened: OpenDocument, fonts: PageFonts, request: ChangedPageRequest): ChangedPage {
  return withChangedPages(opened, document => drawChanged(document, fonts, request))
}

function drawChanged(document: OpenDocument, fonts: PageFonts, request: ChangedPageRequest): ChangedPage {
  editAnnotations(document, request)
  const { skips, texts, left } = editDrawings(document, fonts, request)
  const skippedTextEdits = [...(skips.skippedTextEdits ?? []), ...unwrittenTexts(document, texts, left).map(skipOf)]
  return {
    picture: drawWholePage(document, request.pageIndex, request.scale),
    text: readPageText(document, request.pageIndex),
    ...skips,
    ...(skippedTextEdits.length > 0 && { skippedTextEdits }),
  }
}

/** Pages that could not be written are as they were, and the answer says so. */
export function withoutPages(
  content: EditedContent,
  unwritten: readonly { pageIndex: number; reason: string }[],
  request: PdfSaveRequest,
): EditedContent {
  const reasonOf = ({ pageIndex }: { pageIndex: number }): string | undefined =>
    unwritten.find(page => page.pageIndex === pageIndex)?.reason
  const isWritten = (item: { pageIndex: number }): boolean => reasonOf(item) === undefined
  const { skippedTextEdits = [], skippedTextInserts = [], skippedImageEdits = [] } = content.skips
  const texts = content.texts.flatMap(({ pageIndex, oldText }) => {
    const reason = reasonOf({ pageIndex })
    return reason === undefined ? [] : { pageIndex, oldText, reason }
  })
  const skipsOf = (edits: readonly { pageIndex: number }[] = [], known: readonly PdfEditSkip[]): PdfEditSkip[] => [
    ...known.filter(isWritten),
    ...edits.flatMap(({ pageIndex }, editIndex) => {
      const reason = reasonOf({ pageIndex })
      return reason === undefined ? [] : { pageIndex, editIndex, reason }
    }),
  ]
  return {
    ...content,
    texts: content.texts.filter(isWritten),
    inserts: content.inserts.filter(isWritten),
    images: content.images.filter(isWritten),
    changes: content.changes.filter(isWritten),
    skips: skipsFrom(
      [...skippedTextEdits, ...texts],
      skipsOf(request.textInserts, skippedTextInserts),
      skipsOf(request.imageEdits, skippedImageEdits),
    ),
  }
}

function skipsFrom(
  skippedTextEdits: readonly PdfTextEditSkip[],
  skippedTextInserts: readonly PdfEditSkip[],
  skippedImageEdits: readonly PdfEditSkip[],
): PdfSkips {
  return {
    ...(skippedTextEdits.length > 0 && { skippedTextEdits: [...skippedTextEdits] }),
    ...(skippedTextInserts.length > 0 && { skippedTextInserts: [...skippedTextInserts] }),
    ...(skippedImageEdits.length > 0 && { skippedImageEdits: [...skippedImageEdits] }),
  }
}

type ContentEdits = Pick<PdfSaveRequest, (typeof EDITS)[number]>

function editAnnotations(document: OpenDocument, edits: ContentEdits): { deletedAnnotations: number[]; recolored: number } {
  const { annotDeletes = [], annotColors = [] } = edits
  return { deletedAnnotations: deleteAnnotations(document, annotDeletes), recolored: recolorAnnotations(document, annotColors) }
}

function editDrawings(
  document: OpenDocument,
  fonts: PageFonts,
  { textEdits = [], textInserts = [], imageEdits = [] }: ContentEdits,
): Pick<EditedContent, 'texts' | 'inserts' | 'images' | 'skips'> & { left: PdfTextEdit[] } {
  const newTexts = textEdits.map(edit => ({ ...edit, newText: withoutControls(edit.newText, edit.oldText) }))
  const texts = replaceTexts(document, fonts, newTexts)
  const newInserts = textInserts.map(insert => ({ ...insert, text: withoutControls(insert.text) }))
  const inserts = insertTexts(document, fonts, newInserts)
  const images = editImages(document, imageEdits)
  return {
    texts: texts.applied,
    left: texts.left,
    inserts: inserts.applied,
    images: images.applied,
    skips: skipsFrom(texts.skipped, inserts.skipped, images.skipped),
  }
}

/**
 * Pasted texts have tabs, for which no font has a sign. Each becomes a blank, so that all letters keep their places. In the old text such a
 * code is a letter that its font does not name.
 */
function withoutControls(text: string, old = ''): string {
  // oxlint-disable-next-line no-control-regex
  return text.replaceAll(/[\u0000-\u0009\u000B\u000C\u000E-\u001F\u007F-\u009F]/g, code =>
    code !== '\t' && old.includes(code) ? code : ' ',
  )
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
