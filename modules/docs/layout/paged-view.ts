// Keeps the editor's text on its pages: lays pages out beside the user's typing, makes blocks near the screen real, and puts every
// page's text where its paper is.

import type { Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { StoryKey } from '../../../main/docx'
import type { ShownDocument } from '../engine/messages'
import type { DocumentLook } from '../look/paragraph-look'
import { bodyOf, noteReferences, storyAt } from '../model/stories'
import type { BlockDom } from './block-dom'
import { PAGE_GAP, textWidth, widestOf } from './geometry'
import { partedGrounds } from './grounds'
import { Notes } from './notes'
import { notesOfRow, pageNumber, PageFrames, type PageFoot } from './page-frames'
import { anchorBoxes, setPageCorner } from './page-anchors'
import { liveStory } from './live-story'
import { columnOf, nextFrame, type PageFrame } from './next-frame'
import { PageLayout } from './page-layout'
import { pagesKey, pagesOf, type PagesChange } from './pages'
import { RowHeadings, type RowHeading } from './row-headings'
import type { Sections } from './sections'
import type { Stories } from './stories'
import { Sheet } from './sheet'
import { isLong } from './table-rows'
import { layOutTabs } from './tabs'
import { changedRange } from './touched-range'
import { isInCells, type NotesRest, type PagePlace, type PageStart, startOfPlace } from './page-places'

/** The elements around the editor's text. */
export interface Book {
  /** Scrolls. */
  canvas: HTMLElement
  /** As large as all pages under the present zoom. */
  size: HTMLElement
  /** Holds papers and text in their true size. */
  pages: HTMLElement
  papers: HTMLElement
  /** Becomes the editor's own element. */
  text: HTMLElement
  /** At the header or footer that is being edited; it holds what can be done there. */
  bar: HTMLElement
  /** Hidden, for the layout. */
  sheet: HTMLElement
  probe: HTMLElement
}

export interface PagedViewOptions {
  view: EditorView
  book: Book
  shown: ShownDocument
  sections: Sections
  stories: Stories
  look: DocumentLook
  blocks: BlockDom
  /** Hears of the page in view and the number of pages; `isWhole` once the last is laid out. */
  onPages: (page: number, pages: number, isWhole: boolean) => void
}

interface PlacedFrame extends PageFrame {
  /** Of its page, and of the text that this has room for. */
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

/** Where the pages of one state of the document lie, from the top of the first. */
interface Geometry {
  of: readonly PagePlace[]
  doc: Node
  pages: readonly PlacedFrame[]
}

export type PaperPlace = { kind: 'header' | 'footer'; page: number; frame: PageFrame } | { kind: 'note'; key: StoryKey } | { kind: 'text' }

const AFTER_KEY_MS = 40
/** From the text to the line that parts it from the header or footer with the cursor. */
const EDGE_PX = 4
const MOST_PAGES_OF_NOTES = 500
const MAX_ROUNDS = 3
const SCROLL_MARGIN_PX = 24
const FAR_PX = 160
/** Long enough for several pages; a key or a press ends it at once. */
const SLICE_MS = 48

export class PagedView {
  readonly #view: EditorView
  readonly #book: Book
  readonly #look: DocumentLook
  readonly #sections: Sections
  readonly #shown: ShownDocument
  readonly #blocks: BlockDom
  readonly #stories: Stories
  // They remember what they have measured, which holds as long as the styles stay.
  #layout!: PageLayout
  #notes!: Notes
  #frames!: PageFrames
  #headings!: RowHeadings
  readonly #onPages: PagedViewOptions['onPages']
  #zoom = 1
  /** All pages are known to end where they do. */
  #isSettled = false
  #timer: ReturnType<typeof setTimeout> | undefined
  #tops: Geometry | undefined
  /** What is drawn on each is the same as long as all of `of` is. */
  readonly #papers = new Map<number, { element: HTMLElement; of: readonly unknown[] }>()
  readonly #grounds = document.createElement('div')
  #waiting: (() => void)[] = []
  readonly #onScroll = (): void => this.#lookAround()

  constructor({ view, book, shown, sections, stories, look, blocks, onPages }: PagedViewOptions) {
    this.#view = view
    this.#book = book
    this.#look = look
    this.#onPages = onPages
    this.#sections = sections
    this.#stories = stories
    this.#shown = shown
    this.#blocks = blocks
    this.#measureAnew()
    book.canvas.addEventListener('scroll', this.#onScroll, { passive: true })
    // The first pages are there before anything is painted; the others follow in slices.
    this.#layOut(2)
    this.#show()
  }

  #measureAnew(): void {
    const { probe, sheet } = this.#book
    this.#notes = new Notes(this.#stories, this.#look, probe)
    this.#frames = new PageFrames(this.#shown, this.#sections, this.#look, this.#stories, this.#notes, probe)
    const measuring = new Sheet(sheet, this.#blocks, this.#look.defaultTabTwips)
    this.#layout = new PageLayout(measuring, this.#sections, this.#frames, this.#notes)
    this.#headings = new RowHeadings(this.#blocks, probe)
  }

  /** The styles of the whole document have changed: nothing that was measured holds any more. */
  renew(): void {
    this.#stories.renew()
    this.#measureAnew()
    this.#dropPapers()
    this.#isSettled = false
    this.#change({ starts: pagesOf(this.#view.state).starts.map(start => ({ ...start, laidOut: undefined })), isRestyled: true })
    this.#later(0)
  }

  /** What pages show beside their text has changed. */
  redrawPapers(): void {
    this.#dropPapers()
    this.#show()
  }

  #dropPapers(): void {
    this.#papers.clear()
    this.#book.papers.replaceChildren()
    this.#tops = undefined
  }

  get sections(): Sections {
    return this.#sections
  }

  setZoom(zoom: number): void {
    const { canvas } = this.#book
    const middle = (canvas.scrollTop + canvas.clientHeight / 2) / this.#zoom
    this.#zoom = zoom
    this.#show()
    canvas.scrollTop = middle * zoom - canvas.clientHeight / 2
    this.#lookAround()
  }

  /** Whole pages, from the layout of now; for printing. */
  async whole(): Promise<{ starts: readonly PageStart[]; frames: readonly PageFrame[]; feet: readonly PageFoot[] }> {
    if (!this.#isSettled) await new Promise<void>(resolve => this.#waiting.push(resolve))
    const doc = this.#body
    const { starts } = pagesOf(this.#view.state)
    const { pages } = this.#geometry()
    return { starts: starts.map(start => startOfPlace(doc, start)), frames: pages, feet: pages.map((_, page) => this.#footOf(page)) }
  }

  /** The text without headers, footers and notes. */
  get #body(): Node {
    return bodyOf(this.#view.state.doc)
  }

  get frames(): PageFrames {
    return this.#frames
  }

  get notes(): Notes {
    return this.#notes
  }

  /** What lies there on the paper. */
  placeAt({ clientX, clientY }: MouseEvent): PaperPlace | undefined {
    const { top } = this.#book.pages.getBoundingClientRect()
    const y = (clientY - top) / this.#zoom
    const { pages } = this.#geometry()
    const page = pages.findLastIndex(one => one.top <= y)
    const frame = pages[page]
    if (!frame || y > frame.top + frame.part.box.height) return undefined
    if (y < frame.textTop || y > frame.textBottom) return { kind: y < frame.textTop ? 'header' : 'footer', page, frame }
    const notes = this.#papers.get(page)?.element.querySelectorAll<HTMLElement>('.notes [data-story]') ?? []
    const note = [...notes].find(element => {
      const box = element.getBoundingClientRect()
      return clientY >= box.top && clientY <= box.bottom && clientX >= box.left && clientX <= box.right
    })
    return note ? { kind: 'note', key: note.dataset.story as StoryKey } : { kind: 'text' }
  }

  /** The pages that show a header or footer, from 1. */
  pagesWith(key: StoryKey): number[] {
    return this.#geometry().pages.flatMap(frame => (frame.isNewPage && this.#frames.headers(frame).includes(key) ? frame.sheet : []))
  }

  /** The page with the cursor. */
  cursorPage(): { page: number; frame: PageFrame } {
    const { state } = this.#view
    const page = this.#livePage() ?? pageAt(pagesOf(state).starts, state.selection.head)
    return { page, frame: this.#geometry().pages[page]! }
  }

  /** Of the header or footer with the cursor. */
  liveKind(): 'header' | 'footer' {
    const [, footer] = this.#frames.headers(this.cursorPage().frame)
    return footer !== undefined && storyAt(this.#view.state.selection.$head)?.key === footer ? 'footer' : 'header'
  }

  /** Adds what makes the selection's page real, and its neighbours, to which the next key may lead. */
  withNearSelection(state: EditorState): EditorState {
    const { starts, near } = pagesOf(state)
    if (storyAt(state.selection.$head)) return state
    const page = pageAt(starts, state.selection.head)
    const isCovered = (page > near[0] || near[0] === 0) && (page < near[1] - 1 || near[1] === starts.length) && page < near[1]
    if (isCovered) return state
    const [from, to] = this.#visiblePages()
    const isClose = page >= from - 2 && page <= to + 2
    const change: PagesChange = {
      near: isClose ? this.#nearOf(state, Math.min(from, page), Math.max(to, page)) : this.#nearOf(state, page, page),
    }
    return state.apply(state.tr.setMeta(pagesKey, change))
  }

  /** To be told before the browser gets the selection. */
  prepareSelection(state: EditorState): void {
    const { selection, doc } = state
    const { starts, near } = pagesOf(state)
    const [from, to] = [starts[near[0]]?.at ?? 0, starts[near[1]]?.at ?? bodyOf(doc).content.size]
    const isWide = !storyAt(selection.$head) && (selection.from < from || selection.to > to)
    this.#view.dom.toggleAttribute('data-wide', isWide)
  }

  /** Puts the cursor's line into the middle part of what is seen, when it is outside. */
  scrollToSelection(): void {
    const { canvas } = this.#book
    const { state } = this.#view
    const { top, bottom } = this.#view.coordsAtPos(state.selection.head)
    const seen = canvas.getBoundingClientRect()
    const [above, below] = [seen.top + SCROLL_MARGIN_PX - top, bottom - seen.bottom + SCROLL_MARGIN_PX]
    if (above <= 0 && below <= 0) return
    const fromStart = canvas.scrollTop + top - seen.top
    // Near the start of the document its very top is shown, with the letterhead.
    if (above > 0 && fromStart < seen.height / 2) canvas.scrollTop = 0
    // What lies far away is shown with the text around it; the next line moves no more than it must.
    else if (Math.max(above, below) > FAR_PX) canvas.scrollTop = fromStart - seen.height / 3
    else canvas.scrollTop += above > 0 ? -above : below
  }

  /** The line at a place, measured from the first page's top left corner as it is shown; nothing while its page is not there. */
  lineAt(at: number): { top: number; bottom: number; left: number } | undefined {
    const { state, dom } = this.#view
    const { starts, near } = pagesOf(state)
    const page = pageAt(starts, at)
    const isInFarPage = page < near[0] || page >= near[1]
    // Thousands of changes ask, and few of them are near.
    if (isInFarPage && at < bodyOf(state.doc).content.size) return undefined
    const origin = this.#book.size.getBoundingClientRect()
    const key = storyAt(state.doc.resolve(at))?.key
    const live = storyAt(state.selection.$head)?.key
    const isFar = key ? key !== live : isInFarPage
    const copy = key && this.#book.papers.querySelector(`[data-story="${key}"]`)
    if (!dom.isConnected || (isFar && !copy)) return undefined
    const { top, bottom, left } = isFar && copy ? copy.getBoundingClientRect() : this.#view.coordsAtPos(at, 1)
    return { top: top - origin.top, bottom: bottom - origin.top, left: left - origin.left }
  }

  /** What the page with this place has for a number; call it when the layout is `whole`. */
  pageNumberAt(at: number): string {
    const frame = this.#geometry().pages[pageAt(pagesOf(this.#view.state).starts, at)]!
    return pageNumber(frame.part.section, frame.number)
  }

  /** Before a key: what the browser is to change must be there. */
  bringSelectionNear(): void {
    const { state } = this.#view
    if (this.withNearSelection(state) !== state) this.#view.dispatch(state.tr.scrollIntoView())
  }

  /** Called after every transaction, before the browser paints. */
  update(transactions: readonly Transaction[], before: EditorState): void {
    const { state } = this.#view
    const changed = transactions.some(tr => tr.docChanged)
    if (changed) {
      const range = changedRange(before.doc, state.doc)
      if (range) this.#setTabs(range)
    }
    if (changed || pagesOf(state).starts.some(start => !start.laidOut)) {
      this.#isSettled = false
      this.#later(AFTER_KEY_MS)
    }
    const isStory = storyAt(state.selection.$head) !== undefined
    if (changed || pagesOf(before).decorations !== pagesOf(state).decorations) this.#show()
    else {
      this.repair()
      if (isStory || storyAt(before.selection.$head)) this.#showPapers()
    }
  }

  /** After anything that may have drawn paragraphs anew: a match that is shown, or no longer, and some keys. */
  repair(): void {
    if (this.#view.dom.querySelector('.page-gap:not([data-settled]), .tab:not([style])')) this.#show()
  }

  destroy(): void {
    clearTimeout(this.#timer)
    this.#book.canvas.removeEventListener('scroll', this.#onScroll)
    this.#book.papers.replaceChildren()
  }

  #later(ms: number): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => {
      if (this.#view.composing) return this.#later(AFTER_KEY_MS)
      this.#layOut(Infinity)
    }, ms)
  }

  /** Goes on until all pages are known, the time is up, or enough pages are there. */
  #layOut(most: number): void {
    const old = pagesOf(this.#view.state)
    const end = performance.now() + SLICE_MS
    let count = 0
    const isEnough = (): boolean => count++ >= most || (count > 1 && most === Infinity && isInterrupted(end))
    const { starts, isDone } = this.#layout.goOn(this.#body, old.starts, isEnough)
    this.#isSettled = isDone
    const isSeen = this.#isCursorSeen()
    this.#change({ starts, isWhole: isDone || old.isWhole })
    // The line that is being written may have gone to the next page.
    if (isSeen && !this.#isCursorSeen()) this.scrollToSelection()
    // More pages may be in sight than there were before.
    this.#lookAround()
    if (isDone) for (const resolve of this.#waiting.splice(0)) resolve()
    else this.#later(0)
  }

  #isCursorSeen(): boolean {
    const { top, bottom } = this.#view.coordsAtPos(this.#view.state.selection.head)
    const seen = this.#book.canvas.getBoundingClientRect()
    return top < seen.bottom && bottom > seen.top
  }

  #change(change: PagesChange): void {
    const { state } = this.#view
    const starts = change.starts ?? pagesOf(state).starts
    const near = change.near ?? this.#visibleRange(state, starts)
    this.#view.dispatch(state.tr.setMeta(pagesKey, { ...change, starts, near } satisfies PagesChange))
  }

  #geometry(): Geometry {
    const { doc: whole } = this.#view.state
    const { starts } = pagesOf(this.#view.state)
    if (this.#tops?.of === starts && this.#tops.doc === whole) return this.#tops
    const doc = bodyOf(whole)
    let end = PAGE_GAP
    let last: PlacedFrame | undefined
    const pages = starts.map((_, index): PlacedFrame => {
      const frame = this.#frames.next(last, doc, starts, index)
      const edges = this.#frames.textEdges(frame)
      const height = frame.part.box.height + PAGE_GAP
      if (frame.isNewPage) end += frame.isAfterBlank ? 2 * height : height
      const top = end - height
      const place = top + edges.top + frame.topPx
      const down = last && !frame.isNewPage ? last.flowBottom + PAGE_GAP - place : (last?.down ?? 0)
      const flowTop = place + down
      const flowBottom = flowTop + this.#frames.textHeight(frame)
      return (last = { ...frame, top, textTop: top + edges.top, textBottom: top + edges.bottom, flowTop, flowBottom, down })
    })
    const rest = starts.at(-1)!.laidOut?.notes.rest
    return (this.#tops = { of: starts, doc: whole, pages: rest ? [...pages, ...this.#pagesOfNotes(pages.at(-1)!, rest)] : pages })
  }

  /** For what the last page of the text has no room. */
  #pagesOfNotes(last: PlacedFrame, first: NotesRest): PlacedFrame[] {
    const doc = this.#body
    const end = { at: doc.content.size }
    const pages: PlacedFrame[] = []
    let frame = last
    for (let rest: NotesRest | undefined = first; rest && pages.length < MOST_PAGES_OF_NOTES;) {
      const notes = this.#notes.of(doc, end, end, rest)
      const next = nextFrame(frame, frame.part, { beginsPage: true, textPx: 0 })
      const edges = this.#frames.textEdges(next)
      const fitted = this.#notes.fit(notes, columnOf(next).widthPx, edges.bottom - edges.top)
      const top = frame.top + frame.part.box.height + PAGE_GAP
      const foot: PageFoot = { ...notes, topPx: 0, ...(fitted.rest && { heightPx: fitted.heightPx }) }
      const place = { top, textTop: top + edges.top, textBottom: top + edges.bottom }
      frame = { ...next, ...place, flowTop: place.textTop, flowBottom: place.textBottom, down: 0, foot }
      pages.push(frame)
      rest = fitted.rest
    }
    return pages
  }

  #footOf(page: number): PageFoot {
    const { foot } = this.#geometry().pages[page]!
    if (foot) return foot
    const { starts } = pagesOf(this.#view.state)
    const doc = this.#body
    const fitted = starts[page]!.laidOut?.notes
    const notes = this.#notes.of(doc, starts[page]!, starts[page + 1] ?? { at: doc.content.size }, starts[page - 1]?.laidOut?.notes.rest)
    return { ...notes, topPx: fitted?.topPx, belowPx: this.#notesBelow(page), ...(fitted?.rest && { heightPx: fitted.heightPx }) }
  }

  /** How high the notes of the sections are that go on below on the same page. */
  #notesBelow(page: number): number {
    const { pages } = this.#geometry()
    const { starts } = pagesOf(this.#view.state)
    const { sheet, part } = pages[page]!
    let height = 0
    for (let at = page + 1; pages[at]?.sheet === sheet;) {
      const { index } = pages[at]!.part
      let end = at
      while (pages[end]?.sheet === sheet && pages[end]!.part.index === index) end++
      if (index !== part.index) height += notesOfRow(starts, at, end)
      at = end
    }
    return height
  }

  #visiblePages(): [from: number, to: number] {
    const { canvas } = this.#book
    const { pages } = this.#geometry()
    const from = canvas.scrollTop / this.#zoom
    const to = (canvas.scrollTop + canvas.clientHeight) / this.#zoom
    const lowest = pages.findLast(page => page.top <= from)?.top
    const first = pages.findIndex(page => page.top === lowest)
    const last = pages.findLastIndex(page => page.top < to)
    return [Math.max(0, first), Math.max(0, last)]
  }

  #visibleRange(state: EditorState, starts: readonly PagePlace[]): readonly [number, number] {
    const [from, to] = this.#visiblePages()
    return this.#nearOf(state, from, to, starts)
  }

  /** One page more on each side, and from there up to one that does not begin within a paragraph. */
  #nearOf(state: EditorState, from: number, to: number, starts = pagesOf(state).starts): readonly [number, number] {
    let first = Math.max(0, Math.min(from, starts.length) - 1)
    while (first > 0 && isInsideBlock(bodyOf(state.doc), starts[first]!.at)) first--
    return [first, Math.min(starts.length, to + 2)]
  }

  #lookAround(): void {
    const { state } = this.#view
    const { near, starts } = pagesOf(state)
    const [from, to] = this.#visiblePages()
    const isCovered = near[0] <= from && near[1] >= Math.min(starts.length, to + 1)
    if (!isCovered) this.#change({})
    this.#showPapers()
    this.#tell()
  }

  #tell(): void {
    const { pages } = this.#geometry()
    const { canvas } = this.#book
    const middle = (canvas.scrollTop + canvas.clientHeight / 3) / this.#zoom
    const page = pages.findLast(one => one.top <= middle) ?? pages[0]!
    this.#onPages(page.sheet, pages.at(-1)!.sheet, pagesOf(this.#view.state).isWhole)
  }

  /** Text and paper in their places. The gaps between pages take what the text above them leaves. */
  #show(): void {
    const { size, pages: holder } = this.#book
    const { pages } = this.#geometry()
    const { near } = pagesOf(this.#view.state)
    const last = pages.at(-1)!
    const width = this.#sections.maxWidth
    const height = last.top + last.part.box.height + PAGE_GAP
    size.style.width = `${width * this.#zoom}px`
    size.style.height = `${height * this.#zoom}px`
    holder.style.width = `${width}px`
    holder.style.height = `${height}px`
    holder.style.transform = this.#zoom === 1 ? '' : `scale(${this.#zoom})`
    const { mainBox } = this.#sections
    const text = this.#view.dom
    const first = pages[near[0]]!
    text.style.paddingTop = `${first.flowTop}px`
    text.style.top = first.down === 0 ? '' : `${-first.down}px`
    if (this.#sections.hasColumns(this.#body)) this.#placeColumns(near)
    text.style.left = `${(width - mainBox.width) / 2 + mainBox.left}px`
    text.style.width = `${textWidth(mainBox)}px`
    setPageCorner(text, mainBox)
    // Blocks that have just come near have tabs of no width yet.
    if (text.querySelector('.tab:not([style])')) layOutTabs(text, this.#look.defaultTabTwips, this.#zoom)
    // A gap of no height yet has a line around it, which goes when it grows: what is below is then a line too high.
    for (let round = 0; round < MAX_ROUNDS && this.#settle(); round++);
    this.#anchorBoxes()
    this.#grounds.replaceChildren(...partedGrounds(text, holder, pages, this.#zoom))
    this.#showPapers()
  }

  /** The text of each is moved to its place by what it finds here (see pages.ts). */
  #placeColumns([from, to]: readonly [number, number]): void {
    const { pages } = this.#geometry()
    const { style } = this.#view.dom
    for (const [index, frame] of pages.slice(from, to + 1).entries()) {
      const { leftPx, widthPx } = columnOf(frame)
      style.setProperty(`--left-${from + index}`, `${leftPx}px`)
      style.setProperty(`--top-${from + index}`, `${pages[from]!.down - frame.down}px`)
      style.setProperty(`--narrower-${from + index}`, `${widestOf(frame.part.columns) - widthPx}px`)
    }
  }

  #anchorBoxes(): void {
    const { pages } = this.#geometry()
    const origin = this.#book.pages.getBoundingClientRect().top
    anchorBoxes(this.#view.dom, element => {
      const top = (element.getBoundingClientRect().top - origin) / this.#zoom
      const page = pages.findLast(one => one.top <= top) ?? pages[0]!
      return top - page.top - page.part.box.top
    })
  }

  /** Whether a gap has changed. */
  #settle(): boolean {
    const text = this.#view.dom
    const found = [...text.querySelectorAll<HTMLElement>('.page-gap')]
    if (found.length === 0) return false
    // Gaps in merged cells come last and without height: the browser would make the rows above the page's end higher for them.
    const isMerged = (gap: HTMLElement): boolean => (gap.parentElement!.closest('td')?.rowSpan ?? 1) > 1
    const gaps = [...found.filter(gap => !isMerged(gap)), ...found.filter(isMerged)]
    const heights = new Map(gaps.filter(isMerged).map(gap => [gap, gap.style.height]))
    for (const gap of heights.keys()) gap.style.height = ''
    const origin = text.getBoundingClientRect().top
    for (const fence of text.querySelectorAll<HTMLElement>('.fence')) this.#settleFence(fence, origin)
    const boxes = gaps.map(gap => gap.getBoundingClientRect())
    let shift = 0
    let isBesideOthers = false
    let isChanged = false
    gaps.forEach((gap, index) => {
      gap.dataset.settled = ''
      const cell = gap.parentElement!.closest('td')
      isBesideOthers ||= cell !== null
      // Cells stand beside each other, so the gaps above say nothing of how far this one moved.
      const box = isBesideOthers && shift !== 0 ? gap.getBoundingClientRect() : boxes[index]!
      const top = (box.top - origin) / this.#zoom + (isBesideOthers ? 0 : shift) - this.#movedDown(gap)
      const margin = cell ? Number.parseFloat(getComputedStyle(cell).paddingTop) : 0
      const page = Number(gap.dataset.page)
      const left = this.#startOf(page) + margin - top
      gap.toggleAttribute('data-over', left < -1)
      const wanted = Math.max(0, left)
      const old = heights.has(gap) ? Number.parseFloat(heights.get(gap)!) || 0 : box.height / this.#zoom
      if (Math.abs(wanted - old) < 0.02) {
        if (heights.has(gap)) gap.style.height = heights.get(gap)!
        return
      }
      const target = gap instanceof HTMLTableRowElement ? gap.cells[0]! : gap
      target.style.height = `${wanted}px`
      shift += wanted - old
      isChanged = true
    })
    const isRowChanged = this.#continueRows(
      gaps.filter(gap => !heights.has(gap)),
      origin,
    )
    this.#hideBetweenPages(gaps, origin)
    return isChanged || isRowChanged
  }

  /** Below the end of a page a row is as high as the file wants once more. */
  #continueRows(gaps: readonly HTMLElement[], origin: number): boolean {
    const begun = new Map<HTMLElement, number>()
    for (const gap of gaps) {
      const row = gap.closest<HTMLElement>('.text > table > tbody > tr:not(.page-gap)')
      if (row?.style.height) begun.set(row, this.#startOf(Number(gap.dataset.page)))
    }
    let isChanged = false
    for (const row of this.#view.dom.querySelectorAll<HTMLElement>('tr[style*="--begun"]')) {
      if (!begun.has(row)) row.style.removeProperty('--begun')
    }
    for (const [row, start] of begun) {
      const px = start - (row.getBoundingClientRect().top - origin) / this.#zoom
      if (Math.abs(px - Number.parseFloat(row.style.getPropertyValue('--begun'))) < 0.02) continue
      row.style.setProperty('--begun', `${px}px`)
      isChanged = true
    }
    return isChanged
  }

  /** Where a page's text flows, below the rows that a table repeats there. */
  #startOf(page: number): number {
    return (this.#geometry().pages[page]?.flowTop ?? 0) + (this.#headingAbove(page)?.heightPx ?? 0)
  }

  /** Down to the end of its column, or of its paragraph, if that is higher. */
  #settleFence(fence: HTMLElement, origin: number): void {
    const flowTop = (fence.getBoundingClientRect().top - origin) / this.#zoom - this.#movedDown(fence)
    const height = (this.#geometry().pages[Number(fence.dataset.page)]?.flowBottom ?? 0) - flowTop
    fence.style.height = `${Math.max(0, height)}px`
    const over = (fence.getBoundingClientRect().bottom - fence.parentElement!.getBoundingClientRect().bottom) / this.#zoom
    if (over > 0) fence.style.height = `${Math.max(0, height - over)}px`
  }

  /** A gap in a block that stands elsewhere than it flows. */
  #movedDown(gap: HTMLElement): number {
    const block = gap.parentElement!.closest<HTMLElement>('.text > *')
    return block && this.#sections.hasColumns(this.#body) ? Number.parseFloat(getComputedStyle(block).top) || 0 : 0
  }

  /** The lines and colours of a table end with the page, also those of a row that goes on. Text that does not fit on its page is left. */
  #hideBetweenPages(gaps: readonly HTMLElement[], origin: number): void {
    const { pages } = this.#geometry()
    const text = this.#view.dom
    /** By table, for each page that begins in it, where the table's part on the page before ends. */
    const split = new Map<HTMLElement, Map<number, number>>()
    for (const gap of gaps) {
      const isInTable = gap.dataset.merged !== undefined || gap.parentElement!.closest('td') !== null
      if (!isInTable || text.querySelector('td [data-over]')) continue
      const table = [...text.children].find(block => block.contains(gap)) as HTMLElement
      const page = Number(gap.dataset.page)
      // Below the last whole row a merged cell has nothing to show.
      const rowsEnd = (gap.getBoundingClientRect().top - origin) / this.#zoom + 1
      const end = gap.dataset.merged === undefined ? (pages[page - 1]?.flowBottom ?? 0) : rowsEnd
      split.set(table, (split.get(table) ?? new Map<number, number>()).set(page, end))
    }
    for (const table of text.querySelectorAll<HTMLElement>(`:scope > table[style*="mask"]`)) {
      if (!split.has(table)) table.style.maskImage = ''
    }
    for (const [table, begun] of split) {
      const top = (table.getBoundingClientRect().top - origin) / this.#zoom
      const stops = [...begun].flatMap(([page, end]) => {
        const [from, to] = [end - top, this.#startOf(page) - top]
        return [`#000 ${from}px`, `#0000 ${from}px`, `#0000 ${to}px`, `#000 ${to}px`]
      })
      table.style.maskImage = `linear-gradient(#000 0, ${stops.join(', ')})`
    }
  }

  #headingAbove(page: number): RowHeading | undefined {
    const { state } = this.#view
    const start = pagesOf(state).starts[page]
    return start && this.#headings.above(bodyOf(state.doc), start, columnOf(this.#geometry().pages[page]!).widthPx)
  }

  #showPapers(): void {
    const doc = this.#body
    const { starts } = pagesOf(this.#view.state)
    const { pages } = this.#geometry()
    const [from, to] = this.#visiblePages()
    const live = this.#livePage()
    const isShown = (page: number): boolean => (page >= from - 1 && page <= to + 1) || page === live
    for (const [page, { element }] of this.#papers) {
      if (isShown(page) && page < pages.length) continue
      element.remove()
      this.#papers.delete(page)
    }
    for (const [page, frame] of pages.entries()) {
      if (!isShown(page)) continue
      const end: PagePlace = { at: doc.content.size, isForced: true }
      const [start, next] = [starts[page] ?? end, starts[page + 1] ?? end]
      const rows = [start, next].map(place => (isInCells(doc, place) ? doc.resolve(place.at).index(0) : ''))
      const foot = this.#footOf(page)
      const headers = this.#frames.headers(frame)
      const heading = this.#headingAbove(page)
      const sheets = pages.at(-1)!.sheet
      const of = [
        sheets,
        frame.isAfterBlank,
        frame.number,
        frame.part.index,
        ...Object.values(frame.part.box),
        ...rows,
        foot.skipPx,
        foot.heightPx,
        foot.topPx,
        foot.belowPx,
        ...foot.notes.flatMap(note => [note.number, this.#stories.node(note.key)]),
        ...headers.flatMap(key => [key, key && this.#stories.node(key)]),
        heading,
      ]
      let paper = this.#papers.get(page)
      if (!paper || paper.of.length !== of.length || of.some((value, index) => value !== paper!.of[index])) {
        paper?.element.remove()
        paper = { element: this.#frames.element(doc, frame, start, next, sheets, foot), of }
        if (heading) paper.element.append(headingElement(heading, frame))
        this.#papers.set(page, paper)
        this.#book.papers.append(paper.element)
        this.#frames.finish(paper.element, this.#zoom)
      }
      paper.element.style.top = `${frame.top}px`
      paper.element.style.left = `${(this.#sections.maxWidth - frame.part.box.width) / 2}px`
    }
    // Behind the text, and before all papers.
    if (this.#book.papers.lastChild !== this.#grounds) this.#book.papers.append(this.#grounds)
    this.#placeStory(live)
  }

  /** The page on which the header, footer or note with the cursor is edited. */
  #livePage(): number | undefined {
    const { state } = this.#view
    const story = storyAt(state.selection.$head)
    if (!story) return undefined
    const { pages } = this.#geometry()
    if (!story.key.startsWith('header:')) {
      const { starts } = pagesOf(state)
      const reference = noteReferences(state.doc).find(({ key }) => key === story.key)
      const first = reference && (story.key.startsWith('endnote:') ? starts.length - 1 : pageAt(starts, reference.at))
      const here = pages.findIndex(
        (_, page) => page >= (first ?? Infinity) && this.#footOf(page).notes.some(({ key }) => key === story.key),
      )
      return here < 0 ? undefined : here
    }
    const isHere = (page: number): boolean => pages[page] !== undefined && this.#frames.headers(pages[page]).includes(story.key)
    const entered = liveStory(state).page
    if (isHere(entered)) return entered
    const [from] = this.#visiblePages()
    const others = pages.map((_, page) => page).filter(isHere)
    return others.toSorted((a, b) => Math.abs(a - from) - Math.abs(b - from))[0]
  }

  /** Over its copy on the paper, which hides meanwhile. */
  #placeStory(page: number | undefined): void {
    const { state, dom } = this.#view
    const { canvas, papers, bar } = this.#book
    const story = storyAt(state.selection.$head)
    const isHeader = story?.key.startsWith('header:') === true
    canvas.toggleAttribute('data-header', isHeader)
    bar.hidden = !isHeader || page === undefined
    const copy = page === undefined ? undefined : this.#papers.get(page)?.element.querySelector<HTMLElement>(`[data-story="${story!.key}"]`)
    for (const old of papers.querySelectorAll<HTMLElement>('[data-live]')) if (old !== copy) delete old.dataset.live
    const element = story && this.#view.nodeDOM(story.at)
    if (!copy || !(element instanceof HTMLElement)) return
    copy.dataset.live = ''
    const shown = getComputedStyle(copy)
    for (const name of ['--page-number', '--page-count']) element.style.setProperty(name, shown.getPropertyValue(name))
    const [place, origin] = [copy.getBoundingClientRect(), dom.getBoundingClientRect()]
    const { textTop, textBottom, part, ...frame } = this.#geometry().pages[page!]!
    element.style.left = `${(place.left - origin.left) / this.#zoom}px`
    element.style.top = `${(place.top - origin.top) / this.#zoom}px`
    element.style.width = `${place.width / this.#zoom}px`
    // Of a note that goes on on the next page all is there, above the foot of its first.
    const foot = copy.closest('.notes')?.getBoundingClientRect()
    const isCut = foot !== undefined && (place.bottom > foot.bottom + 1 || place.top < foot.top - 1)
    element.toggleAttribute('data-whole', isCut)
    if (isCut) element.style.top = `${(foot.bottom - origin.top) / this.#zoom - element.offsetHeight}px`
    setPageCorner(element, part.box)
    const isFooter = this.#frames.headers({ part, ...frame })[1] === story!.key
    bar.toggleAttribute('data-footer', isFooter)
    bar.style.top = `${(isFooter ? textBottom + EDGE_PX : textTop - EDGE_PX) * this.#zoom}px`
    bar.style.left = `${((this.#sections.maxWidth - part.box.width) / 2 + part.box.left) * this.#zoom}px`
    bar.style.setProperty('--line-start', `${part.box.left * this.#zoom}px`)
    bar.style.setProperty('--line-width', `${part.box.width * this.#zoom}px`)
  }

  #setTabs({ from, to }: { from: number; to: number }): void {
    const { doc } = this.#view.state
    doc.nodesBetween(from, Math.min(to, doc.content.size), (node, at) => {
      if (!node.isTextblock) return true
      const element = this.#view.nodeDOM(at)
      if (element instanceof HTMLElement) layOutTabs(element, this.#look.defaultTabTwips, this.#zoom)
      return false
    })
  }
}

function headingElement({ element }: RowHeading, { part, top, textTop }: PlacedFrame): HTMLElement {
  const heading = element.cloneNode(true) as HTMLElement
  heading.style.left = `${part.box.left}px`
  heading.style.top = `${textTop - top}px`
  return heading
}

/** Such a page cannot be the first near one: what is before it in its paragraph or its table is there as well. */
function isInsideBlock(doc: Node, at: number): boolean {
  const { parent, depth } = doc.resolve(at)
  return depth > 1 || (depth === 1 && (parent.isTextblock || !isLong(parent) || isInCells(doc, { at })))
}

function isInterrupted(end: number): boolean {
  const { scheduling } = navigator as Navigator & { scheduling?: { isInputPending(): boolean } }
  return performance.now() > end || scheduling?.isInputPending() === true
}

function pageAt(starts: readonly PagePlace[], at: number): number {
  return Math.max(
    0,
    starts.findLastIndex(start => start.at <= at),
  )
}
