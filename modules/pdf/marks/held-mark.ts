// What a click on the page takes hold of: what the user has marked, and what the document has, whoever made it.

import type { PdfColor } from '../../../main/pdf/edit/channels'
import type { Box, SavedNote } from '../engine/messages'
import { pointsOf } from '../engine/places'
import type { Changes } from '../marking/changes'
import { notesOfThread, threadsOf } from '../marking/threads'
import { beforeChange } from '../desk/before-change'
import type { PdfDesk } from '../desk/desk'
import type { PagePoint } from '../desk/page-point'

/** Thin lines are hit beside them, too. */
const NEAR_PT = 5

const PAINTED: ReadonlySet<SavedNote['kind']> = new Set(['note', 'highlight', 'underline', 'strikeout', 'ink', 'line', 'rect', 'ellipse'])

export interface HeldMark {
  page: number
  /** Words lie on its colour. */
  isFilled: boolean
  /** As the page shows them. */
  pieces: readonly Box[]
  color: PdfColor | undefined
  /** The entry of the comments panel that tells of it. */
  entry: string
  /** Missing where the colours are those of a picture, or nobody could draw it anew. */
  paint?: (color: PdfColor) => void
  remove: () => void
}

/** Nothing when `id` names a drawing, or what is gone. */
export function heldMark(desk: PdfDesk, id: string | undefined, changes: Changes = desk.marking.changes): HeldMark | undefined {
  const { marking, notes } = desk
  const mark = changes.marks.find(known => known.id === id)
  if (mark) {
    const { page, kind, boxes, color } = mark
    const paint = (painted: PdfColor): void => marking.changeMark(mark.id, { color: painted })
    return { page, isFilled: kind === 'highlight', pieces: boxes, color, entry: mark.id, paint, remove: () => marking.remove(mark.id) }
  }
  const saved = id === undefined ? undefined : notes.find(id)
  if (!saved || changes.notes[saved.key]?.isDeleted) return undefined
  const { page, kind, pieces, lines, color } = saved
  const threads = threadsOf(notes.on(page))
  // In a damaged file it may answer itself.
  const thread = threads.find(one => notesOfThread(one).includes(saved)) ?? { note: saved, excerpt: saved.excerpt, replies: [] }
  // A note and its marked words know each other by their colour.
  const painted = [thread.note, ...(thread.mark ? [thread.mark] : [])]
  const isLine = lines !== undefined || kind === 'underline' || kind === 'strikeout'
  const paint = (wanted: PdfColor): void => beforeChange(desk, () => marking.changeNotes(painted, { color: wanted }))
  return {
    page,
    isFilled: !isLine,
    pieces,
    color: changes.notes[saved.key]?.color ?? (color && [...color]),
    entry: thread.note.key,
    ...(PAINTED.has(kind) && { paint }),
    remove: () => beforeChange(desk, () => marking.deleteNotes(notesOfThread(thread))),
  }
}

/** The name of the uppermost one there. */
export function markAt({ marking, notes, pdf, view }: PdfDesk, { page, x, y }: PagePoint): string | undefined {
  if (pdf.isProtected || view.snapshot.tool !== 'select') return undefined
  const { marks, notes: changed } = marking.changes
  const own = marks.findLast(mark => mark.page === page && mark.boxes.some(box => isIn(box, x, y)))
  if (own) return own.id
  return notes.on(page).findLast(note => !changed[note.key]?.isDeleted && isHit(note, x, y))?.key
}

/** Selects a mark or a drawing, with its entry in the panel. */
export function takeHold(desk: PdfDesk, id: string): void {
  desk.view.change({ selected: id, selection: undefined, shownNote: heldMark(desk, id)?.entry ?? id })
}

/** Opens a field for words about it. */
export function writeAbout({ view }: PdfDesk, { entry }: HeldMark): void {
  view.change({ right: 'comments', shownNote: entry, writing: entry })
}

function isHit({ pieces, lines }: SavedNote, x: number, y: number): boolean {
  if (!lines) return pieces.some(box => isIn(box, x, y))
  return lines.some(line => {
    const points = pointsOf(line)
    return points.some((point, at) => distanceTo(points[at - 1] ?? point, point, x, y) <= NEAR_PT)
  })
}

function isIn([left, top, right, bottom]: Box, x: number, y: number): boolean {
  return x >= left && x <= right && y >= top && y <= bottom
}

type Point = readonly [x: number, y: number]

/** From the line between two points. */
function distanceTo([fromX, fromY]: Point, [toX, toY]: Point, x: number, y: number): number {
  const [across, down] = [toX - fromX, toY - fromY]
  const length = across ** 2 + down ** 2
  const part = length === 0 ? 0 : Math.min(1, Math.max(0, ((x - fromX) * across + (y - fromY) * down) / length))
  return Math.hypot(fromX + part * across - x, fromY + part * down - y)
}
