// Tells where a page ends. The browser breaks columns by the rules by which it breaks printed pages, so a hidden sheet of one column,
// as high as the page's text, shows where the next page begins.

import type { Node } from 'prosemirror-model'
import { TWIPS_PER_POINT, TWIPS_PER_PX } from '../look/lengths'
import type { BlockDom } from './block-dom'
import { lettersOfPage } from './long-text'
import { linesOf, linesOnPage } from './numbers/line-numbers'
import { anchorFloats } from './page-anchors'
import { placeOfStart, type PageStart } from './page-places'
import { COLUMN_GAP, columnCss, NextPage } from './sheet-columns'
import { rowOnNext, rowsOf } from './tables/next-row'
import { isLongRow, rowsOfPage } from './tables/table-rows'
import { layOutTabs } from '../look/tabs'
import { cutBefore, placeOnNext } from './text-places'

export interface PageRequest {
  doc: Node
  start: PageStart
  /** Index after the last block that may stand on the page. */
  end: number
  widthPx: number
  heightPx: number
  /** Where the text begins, from the upper margin of the page. */
  topPx: number
  /** Height of the notes whose marks stand on the page. */
  notesPx: (from: PageStart, to: PageStart) => number
  /** Whether the notes between `to` and `further` can at least begin on the page, below those before them. */
  canNotesBegin: (from: PageStart, to: PageStart, further: PageStart, mostPx: number) => boolean
}

export interface PageEnd {
  /** Where the next page begins; the document's end when there is none. */
  next: PageStart
  /** The text up to this place decided it. */
  reach: number
}

const BLOCKS_AT_ONCE = 8
/** Here letters stand in the middle of their line: with more, those of widely spaced lines would run into the notes below. */
export const MOST_HANGING_PX = 4
/** Letters of a cell. */
const LETTERS_AT_ONCE = 10_000

export class Sheet {
  readonly #element: HTMLElement
  readonly #blocks: BlockDom
  readonly #defaultTabTwips: number

  constructor(element: HTMLElement, blocks: BlockDom, defaultTabTwips: number) {
    this.#element = element
    this.#blocks = blocks
    this.#defaultTabTwips = defaultTabTwips
  }

  endOfPage(request: PageRequest): PageEnd {
    const { doc, start, end, widthPx, heightPx, topPx, notesPx, canNotesBegin } = request
    const sheet = this.#element
    // With more room than the page can have: what hangs over its foot may still stand there, and then the next block has to be known.
    sheet.style.cssText = columnCss(widthPx, heightPx + MOST_HANGING_PX)
    sheet.replaceChildren()
    const filled: Filled = { doc, start, end, elements: [], next: new NextPage(sheet) }
    this.#fill(filled, heightPx, topPx)
    sheet.style.height = `${heightPx}px`
    releaseRows(sheet, heightPx)
    releaseChain(filled, heightPx)
    keepBesideText(filled, heightPx)
    const endAt = (height: number): PageStart => {
      sheet.style.height = `${height}px`
      const hanging = hangingPx(filled)
      if (hanging > 0) sheet.style.height = `${height + hanging}px`
      keepThreeLines(filled)
      return startOfNext(filled, height + hanging)
    }
    // Notes whose marks do not stay on the page give their room back to the text.
    let [fits, tooHigh] = [0, heightPx + 1]
    let [next, height] = [start, heightPx]
    while (tooHigh - fits > 1) {
      const end = endAt(height)
      const left = heightAboveNotes(heightPx, notesPx(start, end))
      if (left >= height) [next, fits, tooHigh] = [end, height, Math.min(tooHigh, left + 1)]
      else tooHigh = height
      height = left > fits && left < tooHigh ? left : (fits + tooHigh) / 2
    }
    // The last line may have a note that only begins on the page.
    if (tooHigh < heightPx) {
      const further = endAt(tooHigh)
      if (canNotesBegin(start, next, further, heightPx - tooHigh)) return { next: further, reach: reachOf(filled) }
    }
    if (height !== fits) endAt(fits)
    return { next, reach: reachOf(filled) }
  }

  /** With blocks until one has no room. */
  #fill({ doc, start, end, elements, next }: Filled, heightPx: number, topPx: number): void {
    const fromMargin = (element: HTMLElement): number =>
      element.getBoundingClientRect().top - this.#element.getBoundingClientRect().top + topPx
    const isFull = (): boolean => elements.length > 0 && next.hasSomeOf(elements.at(-1)!)
    if (start.cells && this.#fillWithRow(doc, start, next, elements)) return
    // A few at once: each look at the layout costs as much as the elements before it.
    for (let at = start.block; at < end && !isFull();) {
      const fresh: HTMLElement[] = []
      let length = Infinity
      for (let count = 0; count < BLOCKS_AT_ONCE && at < end && length === Infinity; count++, at++) {
        const block = doc.child(at)
        const from = at === start.block ? start.offset : 0
        if (block.type.name === 'table') length = rowsOfPage(block, from)
        else if (block.isTextblock) length = lettersOfPage(block, from)
        if (from + length >= lengthOf(block)) length = Infinity
        fresh.push(this.#blockElement(doc, at, start, length))
      }
      elements.push(...fresh)
      this.#element.append(...fresh)
      for (const element of fresh) layOutTabs(element, this.#defaultTabTwips)
      for (const element of fresh) anchorFloats(element, fromMargin)
      // A long table begins with some of its rows and gets more until the page is full; so does a long text. That goes on far into the next
      // page, since its last lines may keep others beside them.
      const [last, from] = [doc.child(at - 1), at - 1 === start.block ? start.offset : 0]
      const isEnough = (): boolean => isFull() && (!last.isTextblock || goesFarOn(elements.at(-1)!, heightPx))
      while (from + length < lengthOf(last) && !isEnough()) {
        length *= 2
        const longer = this.#blockElement(doc, at - 1, start, length)
        elements.pop()!.replaceWith(longer)
        elements.push(longer)
        if (last.isTextblock) layOutTabs(longer, this.#defaultTabTwips)
        anchorFloats(longer, fromMargin)
      }
    }
  }

  /** With as much as it needs of a row that goes on over many pages. Each of them would lay out all that is left of it. */
  #fillWithRow(doc: Node, start: PageStart, next: NextPage, elements: HTMLElement[]): boolean {
    const { block, offset, cells } = start
    for (let letters = LETTERS_AT_ONCE; isLongRow(doc.child(block), offset, cells!, letters); letters *= 2) {
      const row = this.#blocks.element(doc, block, offset, offset + 1, cells, letters)
      prepareStart(row, start)
      this.#element.replaceChildren(row)
      layOutTabs(row, this.#defaultTabTwips)
      if (!next.hasSomeOf(row)) continue
      elements.push(row)
      return true
    }
    this.#element.replaceChildren()
    return false
  }

  /** How far the text of the page reaches down. */
  usedPx(): number {
    const { left, top } = this.#element.getBoundingClientRect()
    const rects = [...this.#element.children].flatMap(block => [...block.getClientRects()])
    return Math.max(0, ...rects.filter(rect => rect.left - left < COLUMN_GAP / 2).map(rect => rect.bottom - top))
  }

  /** What the last block of a section keeps free below itself. */
  spaceBelow(doc: Node, block: number): number {
    return (this.#blocks.spaceBelow(doc, block) * TWIPS_PER_POINT) / TWIPS_PER_PX
  }

  /** How many lines of text stand on the page. */
  lineCount(): number {
    return linesOnPage(this.#element).length
  }

  clear(): void {
    this.#element.replaceChildren()
  }

  #blockElement(doc: Node, index: number, start: PageStart, length: number): HTMLElement {
    if (index !== start.block) return this.#blocks.element(doc, index, 0, length)
    const isText = doc.child(index).isTextblock
    const from = isText || doc.child(index).type.name === 'table' ? start.offset : 0
    const element = this.#blocks.element(doc, index, from, from + length, start.cells)
    prepareStart(element, start, isText)
    return element
  }
}

function goesFarOn(paragraph: HTMLElement, heightPx: number): boolean {
  const [, onNext, further] = paragraph.getClientRects()
  return further !== undefined || (onNext !== undefined && onNext.height > heightPx / 4)
}

/** In rows or letters. */
function lengthOf(block: Node): number {
  return block.isTextblock ? block.content.size : block.childCount
}

/** Takes away what stands on earlier pages; of a table, and where it `isCut`, that is left out from the start. */
export function prepareStart(element: HTMLElement, { offset, isForced }: PageStart, isCut = false): void {
  if (!isForced || offset > 0) element.style.marginTop = '0'
  if (offset === 0 || element instanceof HTMLTableElement) return
  element.style.textIndent = '0'
  delete element.dataset.marker
  delete element.dataset.list
  if (!isCut) cutBefore(element, offset)
}

/** Notes take no more than half of a page. */
export function heightAboveNotes(heightPx: number, notesPx: number): number {
  return heightPx - Math.min(notesPx, heightPx / 2)
}

/** The sheet with the blocks from `start` on, as far as they were needed to fill it. */
interface Filled extends Pick<PageRequest, 'doc' | 'start' | 'end'> {
  elements: HTMLElement[]
  next: NextPage
}

function releaseRows(sheet: HTMLElement, heightPx: number): void {
  for (const row of sheet.querySelectorAll<HTMLElement>('tr[data-kept]')) {
    if (wholeHeight(row) >= heightPx) row.style.breakInside = 'auto'
  }
}

/** Paragraphs that keep each other in one place have none when they are higher than a page: they break like others. */
function releaseChain({ elements, next }: Filled, heightPx: number): void {
  const isKept = (index: number): boolean => elements[index]?.style.breakAfter === 'avoid'
  let first = elements.findIndex(element => next.hasSomeOf(element))
  if (first < 0) return
  let last = first
  while (isKept(first - 1)) first--
  while (isKept(last)) last++
  // The last one need only begin beside them.
  const chain = elements.slice(first, last)
  if (chain.map(wholeHeight).reduce((sum, height) => sum + height, 0) < heightPx) return
  for (const element of chain) element.style.breakAfter = ''
}

/** Lines beside a table that goes on on the next page would run on between both pages: it goes there as a whole, with all that follows. */
function keepBesideText({ elements, next }: Filled, heightPx: number): void {
  const isSplit = (element: HTMLElement): boolean => next.hasSomeOf(element) && !next.hasAllOf(element)
  const index = elements.findIndex(element => element instanceof HTMLTableElement && element.style.float !== '' && isSplit(element))
  const following = elements[index + 1]
  const runsOn = index >= 0 && following && !next.hasAllOf(following) && next.hasSomeOf(elements.at(-1)!)
  if (runsOn && wholeHeight(elements[index]!) < heightPx) elements[index]!.style.breakInside = 'avoid'
}

/** What the line spacing adds to the last line of a page needs no room there. */
function hangingPx({ elements, next }: Filled): number {
  const last = elements.find(element => next.hasSomeOf(element))
  if (!last?.matches('p')) return 0
  const style = getComputedStyle(last)
  const lines = Number.parseFloat(style.getPropertyValue('--line'))
  return lines > 1 ? Math.min(MOST_HANGING_PX, Number.parseFloat(style.lineHeight) * (1 - 1 / lines)) : 0
}

/** Three lines can leave two on neither side. The browser leaves one alone there. */
function keepThreeLines({ start, elements, next }: Filled): void {
  const index = elements.findIndex(element => next.hasSomeOf(element))
  const element = elements[index]
  if (!element?.matches('p') || next.hasAllOf(element) || (index === 0 && start.offset > 0)) return
  if (getComputedStyle(element).widows === '2' && linesOf([element]).length === 3) element.style.breakInside = 'avoid'
}

function wholeHeight(element: HTMLElement): number {
  return [...element.getClientRects()].reduce((sum, rect) => sum + rect.height, 0)
}

function startOfNext({ doc, start, end, elements, next }: Filled, heightPx: number): PageStart {
  const index = elements.findIndex(element => next.hasSomeOf(element))
  const looked = start.block + elements.length
  if (index < 0) return { block: looked, offset: 0, isForced: looked >= end }
  const element = elements[index]!
  const block = start.block + index
  const isWhole = next.hasAllOf(element)
  const isForced = isWhole && isForcedBefore(element, elements[index - 1])
  if (isWhole && index > 0) return { block, offset: 0, isForced }
  if (element instanceof HTMLTableElement) {
    const row = rowOnNext(element, doc.child(block), index === 0 ? start : undefined, next, heightPx)
    if (row?.offset === doc.child(block).childCount) return { block: block + 1, offset: 0, isForced: false }
    if (row) return { block, isForced: false, ...row }
  } else {
    const place = placeOnNext(element, next)
    // Only the rest is there of a paragraph that goes on.
    const before = index === 0 ? start.offset : 0
    if (place) return { block, offset: before + place.at, isForced: place.isForced }
  }
  // Not to be split: on the next page, or, where it began this one, alone on it.
  return { block: index === 0 ? block + 1 : block, offset: 0, isForced: false }
}

function isForcedBefore(element: HTMLElement, previous: HTMLElement | undefined): boolean {
  return (
    element.style.breakBefore === 'column' ||
    previous?.classList.contains('page-end') === true ||
    /(?:page|column)-break"/.test(lastPiece(previous))
  )
}

function lastPiece(element: HTMLElement | undefined): string {
  const last = element?.querySelector(':is(.page-break, .column-break):last-child:not(table *)')
  return last ? last.outerHTML : ''
}

/** Behind what overflows the page: a row of a table, or a block with those that it keeps below itself. */
function reachOf({ doc, start, elements, next }: Filled): number {
  const placeOf = (block: number, offset = 0): number => placeOfStart(doc, { block, offset, isForced: false }).at
  let last = elements.findIndex(element => next.hasSomeOf(element))
  if (last < 0) return placeOf(start.block + elements.length)
  const table = elements[last]
  if (table instanceof HTMLTableElement) {
    const block = start.block + last
    const row = (last === 0 ? start.offset : 0) + rowsOf(table).findIndex(one => next.hasSomeOf(one)) + 1
    if (row < doc.child(block).childCount) return placeOf(block, row)
  }
  while (last < elements.length - 1 && elements[last]!.style.breakAfter === 'avoid') last++
  return placeOf(start.block + last + 1)
}
