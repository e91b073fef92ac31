// What the user sees of the pages: it follows the cursor, and his line stays where it is while pages above it change.

import type { EditorView } from 'prosemirror-view'
import { bodyOf, storyAt } from '../model/stories'
import { keepTextInSight } from './text-in-sight'

interface ReadPlace {
  at: number
  seenAt: number
  /** The top of the page that it stood on. */
  pageTop: number
  scrolledTo: number
}

interface Surroundings {
  view: EditorView
  book: Record<'canvas' | 'size' | 'text', HTMLElement>
  /** The top of the page with this place, as far down as it is shown. */
  pageTopAt: (at: number) => number
  /** Other pages may be seen now, whose text has to be there. */
  lookAround: () => void
}

const SCROLL_MARGIN_PX = 24
const FAR_PX = 160
const KEPT_IN_SIGHT_PX = 40

export class Sight {
  /** Known also when the canvas is gone. */
  scrolledTo = 0
  #coveredPx = 0
  readonly #view: EditorView
  readonly #canvas: HTMLElement
  readonly #pageTopAt: Surroundings['pageTopAt']
  readonly #lookAround: () => void
  readonly #endWatch: () => void
  readonly #onScroll = (): void => {
    this.scrolledTo = this.#canvas.scrollTop
    this.#lookAround()
  }

  constructor({ view, book, pageTopAt, lookAround }: Surroundings) {
    this.#view = view
    this.#canvas = book.canvas
    this.#pageTopAt = pageTopAt
    this.#lookAround = lookAround
    this.#canvas.addEventListener('scroll', this.#onScroll, { passive: true })
    this.#endWatch = keepTextInSight(book)
  }

  close(): void {
    this.#canvas.removeEventListener('scroll', this.#onScroll)
    this.#endWatch()
  }

  /** A bar lies over the top of what is seen, so high. */
  cover(heightPx: number): void {
    this.#coveredPx = heightPx
  }

  isCursorSeen(): boolean {
    const { top, bottom } = this.#view.coordsAtPos(this.#view.state.selection.head)
    const seen = this.#canvas.getBoundingClientRect()
    return top < seen.bottom && bottom > seen.top
  }

  /** How far down on the screen the cursor stands; the middle of what is seen, when it is elsewhere. */
  cursorHeight(): number {
    const { top, bottom } = this.#view.coordsAtPos(this.#view.state.selection.head)
    const seen = this.#canvas.getBoundingClientRect()
    const height = (top + bottom) / 2
    return height > seen.top && height < seen.bottom ? height : (seen.top + seen.bottom) / 2
  }

  /**
   * Puts the cursor's line into the middle part of what is seen, when it is outside.
   * A line that the pointer has reached stays below it, or the rest of a double click or of a selection would reach another one.
   */
  showCursor(isPointed = false): void {
    const canvas = this.#canvas
    const { state } = this.#view
    const { top, bottom, left } = this.#view.coordsAtPos(state.selection.head)
    const seen = canvas.getBoundingClientRect()
    const isSeen = bottom > seen.top + this.#coveredPx && top < seen.bottom && left >= seen.left && left <= seen.right
    if (isPointed && isSeen) return
    this.#scrollAcross(left, seen.left + canvas.clientLeft)
    const [above, below] = [seen.top + this.#coveredPx + SCROLL_MARGIN_PX - top, bottom - seen.bottom + SCROLL_MARGIN_PX]
    if (above <= 0 && below <= 0) return
    const fromStart = canvas.scrollTop + top - seen.top
    // Near the start of the document its very top is shown, with the letterhead.
    if (above > 0 && fromStart < seen.height / 2 && !isPointed) canvas.scrollTop = 0
    // What lies far away is shown with the text around it; the next line moves no more than it must.
    else if (Math.max(above, below) > FAR_PX && !isPointed) canvas.scrollTop = fromStart - seen.height / 3
    else canvas.scrollTop += above > 0 ? -above : below
  }

  /** Where lines are wider than the window it shows their one end or the other, and does not move with each letter. */
  #scrollAcross(cursor: number, seenFrom: number): void {
    const canvas = this.#canvas
    const text = this.#view.dom.getBoundingClientRect()
    const seenTo = seenFrom + canvas.clientWidth
    const margin = text.left >= seenFrom && text.right <= seenTo ? 0 : SCROLL_MARGIN_PX
    const [start, end] = [seenFrom + margin, seenTo - margin]
    if (cursor >= start && cursor <= end) return
    const wanted = cursor < start ? text.left - start : text.right - end
    const isThere = cursor - wanted >= start && cursor - wanted <= end
    canvas.scrollLeft += isThere ? wanted : cursor - (start + end) / 2
  }

  /** By what is seen of the text, but for a line or two. Answers how far it could not go, in pixels. */
  turnScreen(direction: 1 | -1): number {
    const canvas = this.#canvas
    const before = canvas.scrollTop
    const wanted = direction * (canvas.clientHeight - KEPT_IN_SIGHT_PX)
    canvas.scrollTop += wanted
    // The cursor goes into what comes into sight.
    this.#lookAround()
    return Math.round(wanted - (canvas.scrollTop - before))
  }

  /** The line that the user looks at, and where he sees it. */
  placeRead(): ReadPlace | undefined {
    const { state } = this.#view
    const { left, top, height } = this.#canvas.getBoundingClientRect()
    const text = this.#view.dom.getBoundingClientRect()
    const isCursor = this.isCursorSeen() && !storyAt(state.selection.$head)
    const at = isCursor ? state.selection.head : this.#view.posAtCoords({ left: Math.max(left, text.left) + 1, top: top + height / 4 })?.pos
    if (at === undefined || at > bodyOf(state.doc).content.size) return undefined
    return { at, seenAt: this.#view.coordsAtPos(at).top, pageTop: this.#pageTopAt(at), scrolledTo: this.#canvas.scrollTop }
  }

  /** Pages above end elsewhere now, and the text has moved with them. */
  hold({ at, seenAt, pageTop, scrolledTo }: ReadPlace): void {
    const canvas = this.#canvas
    // From where it was: with fewer pages the browser may have scrolled already.
    canvas.scrollTop = scrolledTo + this.#pageTopAt(at) - pageTop
    this.#lookAround()
    canvas.scrollTop += this.#view.coordsAtPos(at).top - seenAt
  }
}
