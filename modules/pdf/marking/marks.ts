// Words that the user has marked, maybe with a note about them.

import type { PdfColor, PdfMarkup, PdfNote } from '../../../main/pdf/edit/channels'
import { turnedTexts } from '../content/text-blocks'
import type { Box, Matrix, PageText, TextRange } from '../engine/messages'
import { combined, inverse, mapBox, mapPoint } from '../engine/places'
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
  /** Of text that runs askew, or along the side of the page: from its level lines to the place where they are shown, and the boxes there. */
  run?: { way: Matrix; boxes: readonly Box[] }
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

/** Along the side of the page. */
const WAYS: Readonly<Record<'up' | 'down', Matrix>> = { up: [0, -1, 1, 0, 0, 0], down: [0, 1, -1, 0, 0, 0] }

export function markText(text: PageText, range: TextRange, look: Pick<Mark, 'kind' | 'color' | 'author'>): Mark {
  const run = runOf(text, range)
  return {
    ...look,
    id: crypto.randomUUID(),
    page: range.page,
    boxes: run ? run.boxes.map(box => mapBox(run.way, box)) : boxesOf(text, range),
    ...(run && { run }),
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

function runOf(text: PageText, range: TextRange): Mark['run'] {
  if (text.askew) return { way: text.askew, boxes: boxesOf(text, range) }
  const sideways = turnedTexts(text).find(({ from, to }) => from <= range.start && range.start < to)
  if (!sideways) return undefined
  const way = WAYS[sideways.turn]
  const boxes = text.boxes.slice()
  for (let at = range.start * 4; at < Math.min(range.end * 4, boxes.length); at += 4) {
    boxes.set(mapBox(inverse(way), boxes.subarray(at, at + 4) as unknown as Box), at)
  }
  return { way, boxes: boxesOf({ ...text, boxes }, range) }
}

export function markupOf({ kind, page, color, boxes, run, toView, createdMs }: Mark): PdfMarkup {
  const toPage = inverse(toView)
  const quads = (run?.boxes ?? boxes).map(box => quadOf(run ? combined(run.way, toPage) : toPage, box))
  return { type: kind, pageIndex: page, color, quads, createdMs }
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
