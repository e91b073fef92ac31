// Where the pages of the present document lie, from the top of the first, and what stands on each beside its text.

import type { Node } from 'prosemirror-model'
import type { EditorView } from 'prosemirror-view'
import { bodyOf } from '../model/stories'
import { PAGE_GAP } from './geometry'
import { columnOf, nextFrame, type PageFrame } from './next-frame'
import type { Notes } from './notes'
import { notesOfRow, type PageFoot, type PageFrames } from './page-frames'
import type { NotesRest, PagePlace } from './page-places'
import { pagesOf } from './pages'
import type { RowHeading, RowHeadings } from './tables/row-headings'

export interface PlacedFrame extends PageFrame {
  /** The top of its page, and of the text that this has room for. */
  top: number
  textTop: number
  textBottom: number
  /**
   * Where its text flows. Columns follow each other there, one below the other, and what comes after them stands lower than its page:
   * all of it is moved by `down` to its place.
   */
  flowTop: number
  flowBottom: number
  down: number
  foot?: PageFoot
}

interface Geometry {
  of: readonly PagePlace[]
  doc: Node
  frames: readonly PlacedFrame[]
}

const MOST_PAGES_OF_NOTES = 500

export class PlacedPages {
  readonly #view: EditorView
  readonly #frames: PageFrames
  readonly #notes: Notes
  readonly #headings: RowHeadings
  #known: Geometry | undefined

  constructor(view: EditorView, frames: PageFrames, notes: Notes, headings: RowHeadings) {
    this.#view = view
    this.#frames = frames
    this.#notes = notes
    this.#headings = headings
  }

  /** Headers or margins are others now. */
  forget(): void {
    this.#known = undefined
  }

  get frames(): readonly PlacedFrame[] {
    const { doc: whole } = this.#view.state
    const { starts } = pagesOf(this.#view.state)
    if (this.#known?.of === starts && this.#known.doc === whole) return this.#known.frames
    const doc = bodyOf(whole)
    let end = PAGE_GAP
    let last: PlacedFrame | undefined
    const frames = starts.map((_, index): PlacedFrame => {
      const frame = this.#frames.next(last, doc, starts, index)
      const edges = this.#frames.textEdges(frame)
      const height = frame.part.box.height + PAGE_GAP
      if (frame.isNewPage) end += frame.isAfterBlank ? 2 * height : height
      const top = end - height
      const place = top + edges.top + frame.topPx + frame.movedPx
      const down = last && !frame.isNewPage ? last.flowBottom + PAGE_GAP - place : (last?.down ?? 0)
      const flowTop = place + down
      const flowBottom = flowTop + this.#frames.textHeight(frame) - frame.movedPx
      return (last = { ...frame, top, textTop: top + edges.top, textBottom: top + edges.bottom, flowTop, flowBottom, down })
    })
    const rest = starts.at(-1)!.laidOut?.notes.rest
    this.#known = { of: starts, doc: whole, frames: rest ? [...frames, ...this.#framesOfNotes(doc, frames.at(-1)!, rest)] : frames }
    return this.#known.frames
  }

  footOf(page: number): PageFoot {
    const { foot } = this.frames[page]!
    if (foot) return foot
    const { starts } = pagesOf(this.#view.state)
    const doc = bodyOf(this.#view.state.doc)
    const fitted = starts[page]!.laidOut?.notes
    const notes = this.#notes.of(doc, starts[page]!, starts[page + 1] ?? { at: doc.content.size }, starts[page - 1]?.laidOut?.notes.rest)
    return { ...notes, topPx: fitted?.topPx, belowPx: this.#notesBelow(page), ...(fitted?.rest && { heightPx: fitted.heightPx }) }
  }

  /** The rows that a table repeats where one of its rows goes on. */
  headingOf(page: number): RowHeading | undefined {
    const { state } = this.#view
    const start = pagesOf(state).starts[page]
    return start && this.#headings.above(bodyOf(state.doc), start, columnOf(this.frames[page]!).widthPx)
  }

  /** Where a page's own text flows, below such rows. */
  startOf(page: number): number {
    return (this.frames[page]?.flowTop ?? 0) + (this.headingOf(page)?.heightPx ?? 0)
  }

  /** For what the last page of the text has no room. */
  #framesOfNotes(doc: Node, last: PlacedFrame, first: NotesRest): PlacedFrame[] {
    const end = { at: doc.content.size }
    const frames: PlacedFrame[] = []
    let frame = last
    for (let rest: NotesRest | undefined = first; rest && frames.length < MOST_PAGES_OF_NOTES;) {
      const notes = this.#notes.of(doc, end, end, rest)
      const next = nextFrame(frame, frame.part, { beginsPage: true, textPx: 0 })
      const edges = this.#frames.textEdges(next)
      const fitted = this.#notes.fit(notes, columnOf(next).widthPx, edges.bottom - edges.top)
      const top = frame.top + frame.part.box.height + PAGE_GAP
      const foot: PageFoot = { ...notes, topPx: 0, ...(fitted.rest && { heightPx: fitted.heightPx }) }
      const place = { top, textTop: top + edges.top, textBottom: top + edges.bottom }
      frame = { ...next, ...place, flowTop: place.textTop, flowBottom: place.textBottom, down: 0, foot }
      frames.push(frame)
      rest = fitted.rest
    }
    return frames
  }

  /** How high the notes of the sections are that go on below on the same page. */
  #notesBelow(page: number): number {
    const { frames } = this
    const { starts } = pagesOf(this.#view.state)
    const { sheet, part } = frames[page]!
    let height = 0
    for (let at = page + 1; frames[at]?.sheet === sheet;) {
      const { index } = frames[at]!.part
      let end = at
      while (frames[end]?.sheet === sheet && frames[end]!.part.index === index) end++
      if (index !== part.index) height += notesOfRow(starts, at, end)
      at = end
    }
    return height
  }
}
