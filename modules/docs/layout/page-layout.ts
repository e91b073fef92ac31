// Finds the pages of a document. What is known of each page goes along with the text (see pages.ts), so only pages that an edit may have
// changed are laid out again, and they end as in a document that was just opened.

import type { Node } from 'prosemirror-model'
import { textWidth } from './geometry'
import type { Notes } from './notes'
import type { PageFrame, PageFrames } from './page-frames'
import type { Sections } from './sections'
import type { PageEnd, Sheet } from './sheet'
import { isSameStart, type FittedNotes, type NotesRest, type PagePlace, type PageStart, placeOfStart, startOfPlace } from './page-places'

export class PageLayout {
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
    for (let page = 0; page < starts.length; page++) {
      const start = starts[page]!
      frame = nextFrame(frame, this.#sections.ofPage(doc, start))
      const carried = starts[page - 1]?.laidOut?.notes.rest
      const room = this.#roomOf(frame, carried)
      if (start.laidOut?.room === room) continue
      if (isEnough()) return { starts, isDone: false }
      const { next, reach, notes } = this.endOfPage(doc, frame, startOfPlace(doc, start), carried)
      starts[page] = { ...start, laidOut: { reach, room, notes } }
      if (next.block >= doc.childCount) starts.length = page + 1
      else {
        const place = placeOfStart(doc, next)
        const rest = starts.findIndex((other, index) => index > page && (other.at > place.at || isSameStart(other, place)))
        const isKnown = rest >= 0 && isSameStart(starts[rest]!, place)
        starts.splice(page + 1, (rest < 0 ? starts.length : rest) - page - 1, ...(isKnown ? [] : [place]))
      }
    }
    this.#sheet.clear()
    return { starts, isDone: true }
  }

  endOfPage(doc: Node, frame: PageFrame, start: PageStart, carried?: NotesRest): PageEnd & { notes: FittedNotes } {
    const { top, bottom } = this.#frames.textEdges(frame)
    const widthPx = textWidth(frame.part.box)
    const heightPx = bottom - top
    const end = this.#sheet.endOfPage({
      doc,
      start,
      end: frame.part.end,
      widthPx,
      heightPx,
      notesPx: (from, to) => this.#notes.height(doc, from, to, widthPx, carried),
    })
    const { next } = end
    const place = next.block >= doc.childCount ? { at: doc.content.size } : placeOfStart(doc, next)
    const wanted = this.#notes.of(doc, placeOfStart(doc, start), place, carried)
    const isMuch = this.#notes.heightOf(wanted, widthPx) > heightPx / 2
    const notes = this.#notes.fit(wanted, widthPx, isMuch ? heightPx - this.#sheet.usedPx() : heightPx)
    const isFurther =
      next.block > start.block ||
      next.offset > start.offset ||
      next.cells?.some((offset, cell) => offset > (start.cells?.[cell] ?? 0)) === true
    return { ...end, notes, ...(!isFurther && { next: { block: start.block + 1, offset: 0, isForced: false } }) }
  }

  #roomOf(frame: PageFrame, carried: NotesRest | undefined): string {
    const { top, bottom } = this.#frames.textEdges(frame)
    return [textWidth(frame.part.box), bottom - top, ...(carried ? [carried.leftPx, carried.skipPx, ...carried.keys] : [])].join('/')
  }
}

const FIRST_NUMBERS: Partial<Record<string, number>> = { oddPage: 1, evenPage: 0 }

export function nextFrame(before: PageFrame | undefined, part: PageFrame['part']): PageFrame {
  const sheet = (before?.sheet ?? 0) + 1
  if (before?.part.index === part.index) {
    return { part, pageOfSection: before.pageOfSection + 1, number: before.number + 1, sheet, isAfterBlank: false }
  }
  const number = part.section.pageNumberStart ?? (before?.number ?? 0) + 1
  const wanted = FIRST_NUMBERS[part.section.startType]
  if (wanted === undefined) return { part, pageOfSection: 0, number, sheet, isAfterBlank: false }
  const first = number % 2 === wanted ? number : number + 1
  // Odd pages lie on the right: after another odd one the left stays empty.
  const isAfterBlank = before !== undefined && before.number % 2 === wanted
  return { part, pageOfSection: 0, number: first, sheet: isAfterBlank ? sheet + 1 : sheet, isAfterBlank }
}
