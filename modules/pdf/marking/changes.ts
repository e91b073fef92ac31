// Everything in which the user wants the document to differ from the one that the page has read, and how a save asks for it.

import type {
  PdfAnnotColor,
  PdfAnnotDelete,
  PdfColor,
  PdfFormValue,
  PdfMetadata,
  PdfPoint,
  PdfSavedNote,
  PdfSaveRequest,
  PdfStaticFormFill,
} from '../../../main/pdf/edit/channels'
import type { PageShape, SavedNote } from '../engine/messages'
import { inverse, mapPoint } from '../engine/places'
import { imageEditOf, textEditsOf, type PictureChange, type TextChange } from '../content/content-changes'
import { pagesOfFile, type WantedPage } from '../reading/page-places'
import { answersTo, type Reply } from './answers'
import { drawingRequests, type Drawing } from './drawings'
import { formFillsOf } from './form-fills'
import { USUAL_COLOR, markupOf, notePlace, notesOf, type Mark } from './marks'

export interface Changes {
  marks: readonly Mark[]
  /** The last one lies on top. */
  drawings: readonly Drawing[]
  /** By the field's name. */
  fields: Readonly<Record<string, PdfFormValue>>
  /** What becomes of notes that the document has, by their keys. */
  notes: Readonly<Record<string, NoteChange>>
  /** Changes of the document's own texts. */
  texts: readonly TextChange[]
  pictures: readonly PictureChange[]
  /** All that are left, in their order; missing while they are as in the document. */
  pages?: readonly WantedPage[]
  properties?: PdfMetadata
  /** The ids of entries on forms that the document had, and that are drawings again or gone. */
  takenFills?: readonly string[]
}

export interface NoteChange {
  note: SavedNote
  /** The mark's new text. */
  contents?: string
  color?: PdfColor
  isDeleted?: boolean
  replies: readonly Reply[]
}

export const NO_CHANGES: Changes = { marks: [], drawings: [], fields: {}, notes: {}, texts: [], pictures: [] }

export function hasChanges({ marks, drawings, fields, notes, texts, pictures, pages, properties }: Changes): boolean {
  const lists = [marks, drawings, Object.keys(fields), Object.keys(notes), texts, pictures]
  return pages !== undefined || properties !== undefined || lists.some(({ length }) => length > 0)
}

/** Where two states differ: the page of the first thing that only one of them has. */
export function changedPage(before: Changes, after: Changes): number | undefined {
  const [old, now] = [placesOf(before), placesOf(after)]
  return [...now].find(([thing]) => !old.has(thing))?.[1] ?? [...old].find(([thing]) => !now.has(thing))?.[1]
}

function placesOf({ marks, drawings, texts, pictures, notes }: Changes): Map<object, number> {
  const places = new Map<object, number>()
  for (const thing of [...marks, ...drawings, ...texts, ...pictures]) places.set(thing, thing.page)
  for (const change of Object.values(notes)) places.set(change, change.note.page)
  return places
}

export function saveRequestOf(
  path: string,
  changes: Changes,
  shapes: readonly PageShape[],
  savedFills: readonly PdfStaticFormFill[] = [],
  ownPages = shapes.length,
): PdfSaveRequest {
  const staticFormFills = formFillsOf(changes.drawings, savedFills, changes.takenFills)
  const { marks, fields, notes, properties } = changes
  const { pages = ownPages < shapes.length ? pagesOfFile(ownPages) : undefined } = changes
  const { drawings = [], ...more } = drawingRequests(changes.drawings)
  const known = Object.values(notes).filter(({ isDeleted }) => !isDeleted)
  return {
    path,
    formValues: Object.values(fields),
    markups: marks.map(markupOf),
    textEdits: changes.texts.flatMap(textEditsOf),
    imageEdits: changes.pictures.map(imageEditOf),
    ...more,
    drawings: [
      ...drawings,
      ...marks.flatMap(mark => notesOf(mark, shapes[mark.page]!.width)),
      ...known.flatMap(change => repliesOf(change, shapes)),
    ],
    noteEdits: known.flatMap(({ note, contents }) => {
      const { page, contents: oldContents } = note
      return contents === undefined ? [] : { pageIndex: page, ...placeInFile(note), oldContents, contents }
    }),
    annotDeletes: deletionsOf(notes),
    annotColors: colorsOf(notes),
    ...(pages && pageChanges(pages, shapes.length)),
    ...(properties && { metadata: properties }),
    ...(staticFormFills && { staticFormFills }),
  }
}

/** Found by their number: what was read of their text has lost its blanks. */
export function deletionsOf(notes: Changes['notes']): PdfAnnotDelete[] {
  return Object.values(notes).flatMap(({ isDeleted, note: { page, kind, rect, objNum } }) =>
    isDeleted ? { pageIndex: page, subtype: kind, rect, objNum } : [],
  )
}

export function colorsOf(notes: Changes['notes']): PdfAnnotColor[] {
  return Object.values(notes).flatMap(({ isDeleted, color, note: { page, kind, rect, objNum } }) =>
    color && !isDeleted ? { pageIndex: page, subtype: kind, rect, objNum, color } : [],
  )
}

function placeInFile({ kind, rect, objNum }: SavedNote): Omit<PdfSavedNote, 'contents'> {
  return { ...(kind !== 'note' && { subtype: kind }), rect, objNum }
}

/** Replies are written before texts change, so they find the old one. Those to a note lie below it, others hide no words. */
function repliesOf({ note, replies, color }: NoteChange, shapes: readonly PageShape[]): NonNullable<PdfSaveRequest['drawings']> {
  const { page, kind, rect, pieces, toView, contents } = note
  const [red, green, blue] = color ?? note.color ?? USUAL_COLOR
  const isNote = kind === 'note'
  const corner: PdfPoint = [Math.min(rect[0], rect[2]), Math.max(rect[1], rect[3])]
  const at = isNote ? corner : mapPoint(inverse(toView), notePlace({ boxes: pieces }, shapes[page]!.width))
  return answersTo({ pageIndex: page, color: [red, green, blue], at, replyToSaved: { ...placeInFile(note), contents } }, replies)
}

function pageChanges(pages: readonly WantedPage[], count: number): Pick<PdfSaveRequest, 'rotations' | 'deletedPages' | 'pageOrder'> {
  const order = pages.map(({ page }) => page)
  return {
    rotations: pages.filter(({ turns }) => turns !== 0).map(({ page, turns }) => ({ pageIndex: page, delta: turns * 90 })),
    deletedPages: Array.from({ length: count }, (_, page) => page).filter(page => !order.includes(page)),
    pageOrder: order.some((page, at) => page < (order[at - 1] ?? 0)) ? order : [],
  }
}
