// Words that the user has marked, maybe with a note about them.

import type { PdfColor, PdfMarkup, PdfNote } from '../../../main/pdf/edit/channels'
import type { Box, Matrix, PageText, TextRange } from '../engine/messages'
import { inverse, mapPoint } from '../engine/places'
import { boxesOf, cleanText } from '../reading/selected-text'
import { answeredNote, type Reply } from './answers'

export type MarkKind = PdfMarkup['type']

export interface Mark {
  id: string
  kind: MarkKind
  page: number
  color: PdfColor
  /** As the page is shown. */
  boxes: readonly Box[]
  toView: Matrix
  /** The marked words. */
  excerpt: string
  /** Empty for a mark without a note. */
  note: string
  replies?: readonly Reply[]
  author: string
  createdMs: number
}

/** The palette's yellow, which notes without a colour have, too. New marks begin with the colours in `desk/desk.ts`. */
export const USUAL_COLOR: PdfColor = [1, 0.87, 0.45]

/** A note's icon is 20 points wide. */
const NOTE_PT = 20

export function markText(text: PageText, range: TextRange, look: Pick<Mark, 'kind' | 'color' | 'author'>): Mark {
  return {
    ...look,
    id: crypto.randomUUID(),
    page: range.page,
    boxes: boxesOf(text, range),
    toView: text.toView,
    excerpt: cleanText(text, range),
    note: '',
    createdMs: Date.now(),
  }
}

/** In the margin, where it covers no words, on the height of the first line. */
export function notePlace({ boxes }: Pick<Mark, 'boxes'>, pageWidth: number): [x: number, y: number] {
  return [pageWidth - NOTE_PT - 8, boxes[0]?.[1] ?? 0]
}

export function markupOf({ kind, page, color, boxes, toView, createdMs }: Mark): PdfMarkup {
  return { type: kind, pageIndex: page, color, quads: boxes.map(box => quadOf(inverse(toView), box)), createdMs }
}

/** Readers know a mark's note by its colour and its height. */
export function notesOf(mark: Mark, pageWidth: number): PdfNote[] {
  const { page, color, note, toView } = mark
  if (note === '') return []
  const at = mapPoint(inverse(toView), notePlace(mark, pageWidth))
  return answeredNote({ pageIndex: page, color, at }, { ...mark, text: note })
}

function quadOf(toPage: Matrix, [left, top, right, bottom]: Box): number[] {
  return [
    [left, top],
    [right, top],
    [left, bottom],
    [right, bottom],
  ].flatMap(corner => mapPoint(toPage, corner as [number, number]))
}
