// Where pages begin: as the layout finds it, in blocks, and as the editor keeps it, in places of the document.

import type { Node } from 'prosemirror-model'
import type { StoryKey } from '../../../main/docx'
import { cellsIn, isCrossed, type CellOffsets } from './tables/table-rows'
import type { Range } from './touched-range'

/** `offset` is a place inside the block: of a paragraph's content, or a row of a table. 0 for the block's start. */
export interface PageStart {
  block: number
  offset: number
  /** Where the cells in the row go on, when one of them began on an earlier page. */
  cells?: CellOffsets
  /** Asked for by the document; what begins a page by itself loses the space above it. */
  isForced: boolean
}

/** A place of the document, which moves along with its text. */
export interface PagePlace {
  at: number
  isForced: boolean
  /** Where the cells in a row go on, when one of them began on an earlier page; `at` is then in the row's first that is not at its end. */
  cells?: readonly number[]
  /** Set while the next page is known to begin where this one ends. */
  laidOut?: LaidOut
}

/** What goes on on the next page. */
export interface NotesRest {
  keys: readonly StoryKey[]
  /** How much of the first is done. */
  skipPx: number
  leftPx: number
}

/** What of a page's notes stands on it. */
export interface FittedNotes {
  /** Where endnotes begin, below the text. */
  topPx?: number
  heightPx: number
  rest?: NotesRest
}

export interface LaidOut {
  /** The text up to here decided where the page ends. */
  reach: number
  /** What the page offered to its text (see page-layout.ts). */
  room: string
  notes: FittedNotes
  /** How many lines it has, where they are numbered. */
  lines?: number
  /** How far its text reaches down, and that of the columns before it, where another section goes on below. */
  usedPx?: number
  /** How much of the page its text leaves, where it does not begin at the top. */
  leftPx?: number
  /** How high its columns are then. */
  rowPx?: number
}

/** The page, or column, on which a place of the document stands. */
export function pageAt(starts: readonly PagePlace[], at: number): number {
  return Math.max(
    0,
    starts.findLastIndex(start => start.at <= at),
  )
}

/** The text from the first of these pages up to the second. */
export function textOfPages(body: Node, starts: readonly PagePlace[], [first, end]: readonly [number, number]): Range {
  return { from: starts[first]!.at, to: starts[end]?.at ?? body.content.size }
}

/** The page begins inside a table, below cells that began on an earlier page. */
export function isInCells(doc: Node, { at, cells }: Pick<PagePlace, 'at' | 'cells'>): boolean {
  if (cells) return true
  const place = doc.resolve(at)
  return place.depth === 1 && !place.parent.isTextblock && isCrossed(place.parent, place.index(1))
}

/** A break that the document asks for may end the column alone, and so does the end of a section. */
export function beginsPage(doc: Node, { at, isForced }: PagePlace, isSectionStart: boolean): boolean {
  if (!isForced || at === 0) return isForced
  const place = doc.resolve(at)
  const last = place.parent.isTextblock ? place.nodeBefore : place.nodeBefore?.lastChild
  if (!isSectionStart) return last?.attrs.kind !== 'column'
  return last?.attrs.kind === 'page' || place.nodeAfter?.attrs.format?.pageBreakBefore === true
}

export function isSameStart(a: PagePlace, b: PagePlace): boolean {
  return a.at === b.at && a.isForced === b.isForced && a.cells?.join() === b.cells?.join()
}

export function placeOfStart(doc: Node, { block, offset, isForced, cells }: PageStart): PagePlace {
  let at = 0
  for (let index = 0; index < block; index++) at += doc.child(index).nodeSize
  if (offset > 0 || cells) {
    const node = doc.child(block)
    at++
    if (cells) {
      const places = cellsIn(node, offset).flatMap((cell, index) =>
        cells[index]!.map(place => ({ row: cell.row, at: at + cell.at + place })),
      )
      const own = places.filter(({ row }) => row === offset)
      const first = own.find(place => !endsCell(doc, place.at)) ?? own.at(-1)!
      return { at: first.at, isForced, cells: places.map(place => place.at) }
    }
    if (node.isTextblock) at += offset
    else for (let row = 0; row < offset; row++) at += node.child(row).nodeSize
  }
  return { at, isForced }
}

export function startOfPlace(doc: Node, { at, isForced, cells }: PagePlace): PageStart {
  const place = doc.resolve(Math.min(at, doc.content.size))
  if (place.depth === 0) return { block: place.index(0), offset: 0, isForced }
  const offset = place.node(1).isTextblock ? place.parentOffset : place.index(1)
  const offsets = cells && place.depth > 1 ? offsetsOf(place.node(1), offset, place.start(1), cells) : undefined
  return { block: place.index(0), offset, isForced, ...(offsets && { cells: offsets }) }
}

/** Nothing when the row has other cells now. */
function offsetsOf(table: Node, row: number, start: number, places: readonly number[]): CellOffsets | undefined {
  const cells = cellsIn(table, row)
  const offsets = cells.map(({ cell, at }) =>
    places.map(place => place - start - at).filter(offset => offset >= 0 && offset <= cell.content.size),
  )
  return offsets.every(({ length }) => length > 0) ? offsets : undefined
}

/** Nothing of the innermost cell is still to come. */
function endsCell(doc: Node, at: number): boolean {
  const place = doc.resolve(at)
  return place.parent.type.name === 'table_cell' && place.parentOffset === place.parent.content.size
}
