// Keeps the editor's text on its pages: lays pages out beside the user's typing, makes blocks near the screen real, and puts every
// page's text where its paper is.

import type { Node } from 'prosemirror-model'
import type { EditorState, Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import type { StoryKey } from '../../../main/docx'
import type { ShownDocument } from '../records/messages'
import type { DocumentLook } from '../look/document-look'
import { bodyOf, isInHeader, partAt, storyAt, type PartKey } from '../model/stories'
import type { BlockDom } from './block-dom'
import { PAGE_GAP, textWidth, widestOf } from './geometry'
import { partedGrounds } from './grounds'
import { boxHere, placeOfBox } from './live-boxes'
import { livePage, placeLiveText } from './live-place'
import { nearPages, visiblePages } from './near-pages'
import { columnOf, type PageFrame } from './next-frame'
import { Notes } from './notes'
import { numbersBehind } from './numbers/line-numbers'
import { anchorBoxes, setPageCorner } from './page-anchors'
import { pageNumber, PageFrames, type PageFoot } from './page-frames'
import { settleGaps } from './page-gaps'
import { PageLayout } from './page-layout'
import { pageAt, type PageStart, startOfPlace, textOfPages } from './page-places'
import { pagesKey, pagesOf, type PagesChange } from './pages'
import { Papers } from './papers'
import { PlacedPages } from './placed-pages'
import type { Sections } from './sections'
import { Sheet } from './sheet'
import { Sight } from './sight'
import type { Stories } from './stories'
import { withSupposedPages } from './supposed-pages'
import { RowHeadings } from './tables/row-headings'
import { layOutTabs } from '../look/tabs'
import { changedRange, type Range } from './touched-range'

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

export type PaperPlace = { kind: 'header' | 'footer'; page: number; frame: PageFrame } | { kind: 'note'; key: StoryKey } | { kind: 'text' }

const AFTER_KEY_MS = 40
/** Long enough for several pages; a key or a press ends it at once. */
const SLICE_MS = 48
/** A picture that moves makes lines break elsewhere, which moves those below it. */
const MOST_ROUNDS = 3

/** For each page, or column. */
export interface WholePages {
  starts: readonly PageStart[]
  frames: readonly PageFrame[]
  feet: readonly PageFoot[]
  /** How many it has, where they are numbered. */
  lines: readonly (number | undefined)[]
}

export class PagedView {
  readonly sight: Sight
  readonly #view: EditorView
  readonly #book: Book
  readonly #look: DocumentLook
  readonly #sections: Sections
  readonly #shown: ShownDocument
  readonly #blocks: BlockDom
  readonly #stories: Stories
  // Stories remember what they have measured, which holds as long as the styles stay.
  #layout!: PageLayout
  #notes!: Notes
  #frames!: PageFrames
  #pages!: PlacedPages
  readonly #onPages: PagedViewOptions['onPages']
  #zoom = 1
  /** All pages are known to end where they do. */
  #isSettled = false
  #timer: ReturnType<typeof setTimeout> | undefined
  readonly #papers: Papers
  #waiting: (() => void)[] = []

  constructor({ view, book, shown, sections, stories, look, blocks, onPages }: PagedViewOptions) {
    this.#view = view
    this.#book = book
    this.#look = look
    this.#onPages = onPages
    this.#sections = sections
    this.#stories = stories
    this.#shown = shown
    this.#blocks = blocks
    this.#papers = new Papers(view, book.papers, sections, stories)
    this.#measureAnew()
    const pageTopAt = (at: number): number => this.#pages.frames[pageAt(pagesOf(view.state).starts, at)]!.top * this.#zoom
    this.sight = new Sight({ view, book, pageTopAt, lookAround: () => this.#lookAround() })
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
    this.#pages = new PlacedPages(this.#view, this.#frames, this.#notes, new RowHeadings(this.#blocks, probe))
  }

  /** The styles of the whole document have changed: nothing that was measured holds any more. */
  renew(): void {
    this.#stories.renew()
    this.#measureAnew()
    this.#papers.drop()
    this.#isSettled = false
    this.#change({ starts: pagesOf(this.#view.state).starts.map(start => ({ ...start, laidOut: undefined })), isRestyled: true })
    this.#later(0)
  }

  /** The first pages are known from a document that ended after them. Where its last ones end, it could not know. */
  goOnFrom(beginning: PagedView): void {
    const known = pagesOf(beginning.#view.state).starts.slice(0, -1)
    const last = known.pop()
    if (last && known.length >= pagesOf(this.#view.state).starts.length) {
      this.#change({ starts: [...known, { ...last, laidOut: undefined }] })
    }
    this.#book.canvas.scrollTop = beginning.sight.scrolledTo
    this.#lookAround()
  }

  /** What pages show beside their text has changed. */
  redrawPapers(): void {
    this.#papers.drop()
    this.#pages.forget()
    this.#show()
  }

  get sections(): Sections {
    return this.#sections
  }

  /** The line with the cursor stays where it is seen; when it is not, the middle does. */
  setZoom(zoom: number): void {
    const { canvas } = this.#book
    const cursor = this.#view.coordsAtPos(this.#view.state.selection.head).top - canvas.getBoundingClientRect().top
    const fixed = cursor > 0 && cursor < canvas.clientHeight ? cursor : canvas.clientHeight / 2
    const place = (canvas.scrollTop + fixed) / this.#zoom
    this.#zoom = zoom
    this.#show()
    canvas.scrollTop = place * zoom - fixed
    this.#lookAround()
  }

  /** Whole pages, from the layout of now; for printing. */
  async whole(): Promise<WholePages> {
    if (!this.#isSettled) await new Promise<void>(resolve => this.#waiting.push(resolve))
    const doc = this.#body
    const { starts } = pagesOf(this.#view.state)
    const { frames } = this.#pages
    return {
      starts: starts.map(start => startOfPlace(doc, start)),
      frames,
      feet: frames.map((_, page) => this.#pages.footOf(page)),
      lines: starts.map(({ laidOut }) => laidOut?.lines),
    }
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
    const { frames } = this.#pages
    const page = frames.findLastIndex(one => one.top <= y)
    const frame = frames[page]
    if (!frame || y > frame.top + frame.part.box.height) return undefined
    if (y < frame.textTop || y > frame.textBottom) return { kind: y < frame.textTop ? 'header' : 'footer', page, frame }
    const note = this.#papers.notesOn(page).find(element => {
      const box = element.getBoundingClientRect()
      return clientY >= box.top && clientY <= box.bottom && clientX >= box.left && clientX <= box.right
    })
    return note ? { kind: 'note', key: note.dataset.story as StoryKey } : { kind: 'text' }
  }

  /** The pages that show a header or footer, from 1. */
  pagesWith(key: PartKey): number[] {
    const isOn = (frame: PageFrame): boolean => frame.isNewPage && this.#frames.headers(frame).some(one => one === key)
    return this.#pages.frames.flatMap(frame => (isOn(frame) ? frame.sheet : []))
  }

  /** The page with the cursor. */
  cursorPage(): { page: number; frame: PageFrame } {
    const { state } = this.#view
    return this.pageAt(this.#livePage() ?? pageAt(pagesOf(state).starts, state.selection.head))
  }

  pageAt(page: number): { page: number; frame: PageFrame } {
    return { page, frame: this.#pages.frames[page]! }
  }

  /** The cursor is in a header or footer that no page shows any more. */
  get isBeyondPages(): boolean {
    const { state } = this.#view
    return isInHeader(state.selection.$head) && pagesOf(state).isWhole && this.#livePage() === undefined
  }

  /** The kind of the header or footer with the cursor. */
  liveKind(): 'header' | 'footer' {
    const [, footer] = this.#frames.headers(this.cursorPage().frame)
    return footer !== undefined && storyAt(this.#view.state.selection.$head)?.key === footer ? 'footer' : 'header'
  }

  /** Adds what makes the selection's page real, and its neighbours, to which the next key may lead. */
  withNearSelection(state: EditorState): EditorState {
    const { starts: known, isWhole, near } = pagesOf(state)
    const { $head } = state.selection
    const box = boxHere(state)
    if (storyAt($head) && (!box || box.around)) return state
    const head = box?.at ?? $head.pos
    const starts = isWhole ? known : withSupposedPages(bodyOf(state.doc), known, head)
    const page = pageAt(starts, head)
    const isCovered = (page > near[0] || near[0] === 0) && (page < near[1] - 1 || near[1] === starts.length) && page < near[1]
    if (isCovered) return state
    const [from, to] = this.#visiblePages()
    const isClose = page >= from - 2 && page <= to + 2
    const change: PagesChange = {
      starts,
      near: nearPages(state, isClose ? [Math.min(from, page), Math.max(to, page)] : [page, page], starts),
    }
    return state.apply(state.tr.setMeta(pagesKey, change))
  }

  /** To be told before the browser gets the selection. */
  prepareSelection(state: EditorState): void {
    const { selection, doc } = state
    const { starts, near } = pagesOf(state)
    const { from, to } = textOfPages(bodyOf(doc), starts, near)
    const isWide = !storyAt(selection.$head) && (selection.from < from || selection.to > to)
    this.#view.dom.toggleAttribute('data-wide', isWide)
  }

  /** The line at a place, measured from the first page's top left corner as it is shown; nothing while its page is not there. */
  lineAt(at: number): { top: number; bottom: number; left: number } | undefined {
    const { state, dom } = this.#view
    const { starts, near } = pagesOf(state)
    const body = bodyOf(state.doc)
    const { from, to } = textOfPages(body, starts, near)
    const isInFarPage = at < from || at >= to
    // Thousands of changes ask, and few of them are near.
    if (isInFarPage && at < body.content.size) return undefined
    const origin = this.#book.size.getBoundingClientRect()
    const key = storyAt(state.doc.resolve(at))?.key
    const live = storyAt(state.selection.$head)?.key
    const box = key && key !== live ? placeOfBox(state, key) : undefined
    if (box) return this.lineAt(box.at)
    const isFar = key ? key !== live : isInFarPage
    const copy = key && this.#book.papers.querySelector(`[data-story="${key}"]`)
    if (!dom.isConnected || (isFar && !copy)) return undefined
    const { top, bottom, left } = isFar && copy ? copy.getBoundingClientRect() : this.#view.coordsAtPos(at, 1)
    return { top: top - origin.top, bottom: bottom - origin.top, left: left - origin.left }
  }

  /** What the page with this place has for a number; call it when the layout is `whole`. */
  pageNumberAt(at: number): string {
    const frame = this.#pages.frames[pageAt(pagesOf(this.#view.state).starts, at)]!
    return pageNumber(frame.part.section, frame.number)
  }

  /** Before a key: what the browser is to change must be there. */
  bringSelectionNear(): void {
    if (!this.#isSelectionNear()) this.#view.dispatch(this.#view.state.tr.scrollIntoView())
  }

  #isSelectionNear(): boolean {
    const { state } = this.#view
    return this.withNearSelection(state) === state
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
    if (this.#view.dom.querySelector('.page-gap:not([data-settled]), .tab:not([style], .far)')) this.#show()
  }

  destroy(): void {
    clearTimeout(this.#timer)
    this.sight.close()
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
    const isSeen = this.#isSelectionNear() && this.sight.isCursorSeen()
    const [first] = this.#visiblePages()
    const read = starts[first]?.at === old.starts[first]?.at ? undefined : this.sight.placeRead()
    this.#change({ starts, isWhole: isDone || old.isWhole })
    this.#setSize()
    if (read) this.sight.hold(read)
    // The line that is being written may have gone to the next page, and that of a long text that was pasted to one far away.
    if (isSeen) this.bringSelectionNear()
    if (isSeen && !this.sight.isCursorSeen()) this.sight.showCursor()
    // More pages may be in sight than there were before.
    this.#lookAround()
    if (isDone) for (const resolve of this.#waiting.splice(0)) resolve()
    else this.#later(0)
  }

  #change(change: PagesChange): void {
    const { state } = this.#view
    const starts = change.starts ?? pagesOf(state).starts
    const near = change.near ?? nearPages(state, this.#visiblePages(), starts)
    this.#view.dispatch(state.tr.setMeta(pagesKey, { ...change, starts, near } satisfies PagesChange))
  }

  #visiblePages(): [from: number, to: number] {
    return visiblePages(this.#book.canvas, this.#pages.frames, this.#zoom)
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
    const { frames } = this.#pages
    const { canvas } = this.#book
    const middle = (canvas.scrollTop + canvas.clientHeight / 3) / this.#zoom
    const page = frames.findLast(one => one.top <= middle) ?? frames[0]!
    this.#onPages(page.sheet, frames.at(-1)!.sheet, pagesOf(this.#view.state).isWhole)
  }

  /** The size of all pages that are known. */
  #setSize(): void {
    const { size, pages: holder } = this.#book
    const last = this.#pages.frames.at(-1)!
    const width = this.#sections.maxWidth
    const height = last.top + last.part.box.height + PAGE_GAP
    size.style.width = `${width * this.#zoom}px`
    size.style.height = `${height * this.#zoom}px`
    holder.style.width = `${width}px`
    holder.style.height = `${height}px`
    holder.style.transform = this.#zoom === 1 ? '' : `scale(${this.#zoom})`
  }

  /** Text and paper in their places. The gaps between pages take what the text above them leaves. */
  #show(): void {
    this.#setSize()
    const { pages: holder } = this.#book
    const { frames } = this.#pages
    const { starts, near } = pagesOf(this.#view.state)
    const width = this.#sections.maxWidth
    const { mainBox } = this.#sections
    const text = this.#view.dom
    const first = frames[near[0]]!
    text.style.paddingTop = `${first.flowTop}px`
    text.style.top = first.down === 0 ? '' : `${-first.down}px`
    const hasColumns = this.#sections.hasColumns(this.#body)
    if (hasColumns) this.#placeColumns(near)
    text.style.left = `${(width - mainBox.width) / 2 + mainBox.left}px`
    text.style.width = `${textWidth(mainBox)}px`
    setPageCorner(text, mainBox)
    // Blocks that have just come near have tabs of no width yet.
    if (text.querySelector('.tab:not([style], .far)')) layOutTabs(text, this.#look.defaultTabTwips, this.#zoom)
    const settle = (): void => settleGaps({ element: text, pages: this.#pages, zoom: this.#zoom, hasColumns })
    settle()
    // Those on later pages stand elsewhere once the gaps above them are right.
    for (let round = 0; round < MOST_ROUNDS && this.#anchorBoxes(); round++) settle()
    const numbers = numbersBehind(text, holder, { frames, near, starts, width, zoom: this.#zoom, look: this.#look })
    this.#papers.setGrounds([...partedGrounds(text, holder, frames, this.#zoom), ...numbers])
    this.#showPapers()
  }

  /** The text of each is moved to its place by what it finds here (see page-decorations.ts). */
  #placeColumns([from, to]: readonly [number, number]): void {
    const { frames } = this.#pages
    const { style } = this.#view.dom
    for (const [index, frame] of frames.slice(from, to + 1).entries()) {
      const { leftPx, widthPx } = columnOf(frame)
      style.setProperty(`--left-${from + index}`, `${leftPx}px`)
      style.setProperty(`--top-${from + index}`, `${frames[from]!.down - frame.down}px`)
      style.setProperty(`--narrower-${from + index}`, `${widestOf(frame.part.columns) - widthPx}px`)
    }
  }

  #anchorBoxes(): boolean {
    const { frames } = this.#pages
    const origin = this.#book.pages.getBoundingClientRect().top
    return anchorBoxes(this.#view.dom, element => {
      const top = (element.getBoundingClientRect().top - origin) / this.#zoom
      const page = frames.findLast(one => one.top <= top) ?? frames[0]!
      return top - page.top - page.part.box.top
    })
  }

  #showPapers(): void {
    const [from, to] = this.#visiblePages()
    const live = this.#livePage()
    const isShown = (page: number): boolean => (page >= from - 1 && page <= to + 1) || page === live
    this.#papers.show(this.#pages, this.#frames, isShown, this.#zoom)
    placeLiveText(this.#view, this.#book, {
      page: live,
      papers: this.#papers,
      pages: this.#pages,
      frames: this.#frames,
      width: this.#sections.maxWidth,
      zoom: this.#zoom,
    })
  }

  #livePage(): number | undefined {
    return livePage(this.#view.state, this.#pages, this.#frames, () => this.#visiblePages()[0])
  }

  /** Elsewhere no text is shown. */
  #setTabs({ from, to }: Range): void {
    const { state } = this.#view
    const { doc, selection } = state
    const { starts, near } = pagesOf(state)
    const shown = [textOfPages(bodyOf(doc), starts, near), ...(storyAt(selection.$head) ? [partAt(selection.$head)] : [])]
    for (const part of shown) {
      const [start, end] = [Math.max(from, part.from), Math.min(to, part.to)]
      if (start > end) continue
      doc.nodesBetween(start, end, (node, at) => {
        if (!node.isTextblock) return true
        const element = this.#view.nodeDOM(at)
        if (element instanceof HTMLElement) layOutTabs(element, this.#look.defaultTabTwips, this.#zoom)
        return false
      })
    }
  }
}

function isInterrupted(end: number): boolean {
  const { scheduling } = navigator as Navigator & { scheduling?: { isInputPending(): boolean } }
  return performance.now() > end || scheduling?.isInputPending() === true
}
