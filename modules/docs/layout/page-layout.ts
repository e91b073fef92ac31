// Finds the pages of a document. What is known of each page goes along with the text (see pages.ts), so only pages that an edit may have
// changed are laid out again, and they end as in a document that was just opened.

import { areFurther } from './tables/split-rows'
import type { Node } from 'prosemirror-model'
import { columnOf, type PageFrame } from './next-frame'
import { areEndnotes, type Notes } from './notes'
import { hasNumbers } from './numbers/line-numbers'
import type { PageFrames } from './page-frames'
import { isSameStart, type LaidOut, type NotesRest, type PagePlace, type PageStart, placeOfStart, startOfPlace } from './page-places'
import type { Sections } from './sections'
import type { PageEnd, Sheet } from './sheet'

/**
 * Walks the pages in order and fills a measuring sheet for each whose stored result no longer
 * fits; where one ends, the next begins. The notes left over and the height used by the column
 * before come from the preceding start, so pages must be done in order. `goOn` may stop between
 * pages and be called again with the starts it returned.
 */
export class PageLayout {
  /**
   * Holds what was filled last, so its `usedPx()` and `lineCount()` must be read before the next
   * fill.
   */
  readonly #sheet: Sheet
  readonly #sections: Sections
  readonly #frames: PageFrames
  readonly #notes: Notes

  constructor(sheet: Sheet, sections: Sections, frames: PageFrames, notes: Notes) {
    this.#sheet = sheet
    this.#sections = sections
    this.#frames = frames
    this.#notes = notes
  }

  /** Lays pages out, from the first in doubt on, until all are known or `isEnough`. */
  goOn(doc: Node, old: readonly PagePlace[], isEnough: () => boolean): { starts: readonly PagePlace[]; isDone: boolean } {
    const starts = [...old]
    let frame: PageFrame | undefined
    let isDone = true
    for (let page = 0; page < starts.length; page++) {
      const start = starts[page]!
      // Each frame is built from the one before, so known pages pass through here too.
      frame = this.#frames.next(frame, doc, starts, page)
      const before = starts[page - 1]?.laidOut
      const beside = frame.column > 0 ? before?.usedPx : undefined
      const room = this.#roomOf(frame, before?.notes.rest, beside)
      // Without `laidOut` this never matches, and the page is laid out.
      if (start.laidOut?.room === room) continue
      // Asked only when a page needs work, so a caller that counts the calls counts pages laid
      // out.
      if (isEnough()) {
        isDone = false
        break
      }
      const { next, reach, notes, usedPx, leftPx, rowPx } = this.#endOfPage(doc, frame, startOfPlace(doc, start), before?.notes.rest)
      const lines = hasNumbers(frame.part.section) ? this.#sheet.lineCount() : undefined
      // Columns hand on the deepest so far: 300, 420 and 380 px become 300, 420 and 420.
      const used = usedPx === undefined ? undefined : Math.max(usedPx, beside ?? 0)
      starts[page] = {
        ...start,
        laidOut: {
          reach,
          room,
          notes,
          ...(used !== undefined && { usedPx: used }),
          ...(leftPx && { leftPx }),
          ...(lines && { lines }),
          ...(rowPx && { rowPx }),
        },
      }
      if (next.block >= doc.childCount) starts.length = page + 1
      else {
        const place = placeOfStart(doc, next)
        // Old starts that the new end has passed are dropped, later ones stay until they are
        // confirmed or passed. With starts 0, 100 and 200, a first page that now ends at 120 gives
        // 0, 120 and 200. An identical start keeps its result.
        const rest = starts.findIndex((other, index) => index > page && (other.at > place.at || isSameStart(other, place)))
        const isKnown = rest >= 0 && isSameStart(starts[rest]!, place)
        starts.splice(page + 1, (rest < 0 ? starts.length : rest) - page - 1, ...(isKnown ? [] : [place]))
      }
    }
    // Also between two slices: nobody may meet a word there that stands in the text.
    this.#sheet.clear()
    return { starts, isDone }
  }

  #endOfPage(doc: Node, frame: PageFrame, start: PageStart, carried: NotesRest | undefined): LaidOutPage {
    const height = this.#frames.textHeight(frame)
    const { columns } = frame.part
    const isFollowed = this.#sections.isFollowed(doc, frame.part)
    if (!isFollowed) {
      const end = this.#fill(doc, frame, start, height, carried)
      const isMoved = frame.part.section.settings.vAlign !== undefined && columns.length === 1 && frame.topPx === 0
      // Of 900 px, 100 of notes and 600 of text leave 200.
      return isMoved ? { ...end, leftPx: Math.max(0, height - end.notes.heightPx - this.#sheet.usedPx()) } : end
    }
    if (frame.column > 0 || columns.length === 1) return this.#withUsed(doc, frame, this.#fill(doc, frame, start, height, carried))
    // Another section goes on below: the columns end alike, as high as they must be.
    let reach = 0
    // Whether the section ends within its columns at this height. `reach` grows over all trials,
    // because text in later columns decides the height too.
    const isEnough = (heightPx: number): boolean => {
      let place = start
      for (let column = 0; column < columns.length; column++) {
        const end = this.#fill(doc, { ...frame, column }, place, heightPx, carried)
        reach = Math.max(reach, end.reach)
        place = end.next
        if (place.block >= frame.part.end) return true
      }
      return false
    }
    let [low, high] = [0, height]
    // If even the full height is too little, the columns stay full. Otherwise `high` always
    // suffices, and from 800 px nine halvings bring the bounds within 2 px.
    if (isEnough(height)) {
      while (high - low > BALANCE_PX) {
        const middle = (low + high) / 2
        if (isEnough(middle)) high = middle
        else low = middle
      }
    }
    // The last trial may have left another column or height on the sheet, so the first column is
    // filled again.
    const end = this.#withUsed(doc, frame, this.#fill(doc, frame, start, high, carried))
    return { ...end, reach: Math.max(reach, end.reach), rowPx: high }
  }

  #withUsed(doc: Node, { part }: PageFrame, end: LaidOutPage): LaidOutPage {
    const spacePx = end.next.block >= part.end ? this.#sheet.spaceBelow(doc, part.end - 1) : 0
    return { ...end, usedPx: this.#sheet.usedPx() + spacePx }
  }

  #fill(doc: Node, frame: PageFrame, start: PageStart, heightPx: number, carried: NotesRest | undefined): LaidOutPage {
    const { widthPx } = columnOf(frame)
    const end = this.#sheet.endOfPage({
      doc,
      start,
      end: frame.part.end,
      widthPx,
      heightPx,
      topPx: this.#frames.textEdges(frame).top + frame.topPx - frame.first.part.box.top,
      notesPx: (from, to) => this.#notes.height(doc, from, to, widthPx, carried),
      canNotesBegin: (from, to, further, mostPx) => {
        const page = this.#notes.between(doc, from, to, carried)
        return this.#notes.canBegin(page, this.#notes.between(doc, from, further, carried), widthPx, mostPx)
      },
    })
    const { next } = end
    const wanted = this.#notes.between(doc, start, next, carried)
    const fitted = this.#notes.fitBelow(wanted, widthPx, heightPx, this.#sheet.usedPx())
    const notes = areEndnotes(wanted) ? { ...fitted, topPx: this.#sheet.usedPx() } : fitted
    // A page that gets no further than its start would repeat forever in `goOn`; the next one then
    // begins at the following block, as from block 4 to block 5.
    const isFurther =
      next.block > start.block || next.offset > start.offset || (next.cells !== undefined && areFurther(next.cells, start.cells))
    return { ...end, notes, ...(!isFurther && { next: { block: start.block + 1, offset: 0, isForced: false } }) }
  }

  #roomOf(frame: PageFrame, carried: NotesRest | undefined, beside: number | undefined): string {
    const notes = carried ? [carried.leftPx, carried.skipPx, ...carried.keys] : []
    // A first column of 600 by 850 px without carried notes gives "600/850/0/"; any difference
    // means a new layout.
    return [columnOf(frame).widthPx, this.#frames.textHeight(frame), frame.column, beside ?? '', ...notes].join('/')
  }
}

/**
 * `room` and `lines` are missing here because `goOn` adds them.
 */
type LaidOutPage = PageEnd & Pick<LaidOut, 'notes' | 'usedPx' | 'leftPx' | 'rowPx'>

/** So much may columns differ that are to end alike. */
const BALANCE_PX = 2
