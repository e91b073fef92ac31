// Tells where a page ends. The browser breaks columns by the rules by which it breaks printed pages, so a hidden sheet of one column,
// as high as the page's text, shows where the next page begins.

import type { Node } from 'prosemirror-model'
import type { BlockDom } from './block-dom'
import { layOutTabs } from './tabs'

/** `offset` is a place inside the block: of a paragraph's content, or a row of a table. 0 for the block's start. */
export interface PageStart {
  block: number
  offset: number
  /** Asked for by the document; what begins a page by itself loses the space above it. */
  isForced: boolean
}

export interface PageRequest {
  doc: Node
  start: PageStart
  /** Index after the last block that may stand on the page. */
  end: number
  widthPx: number
  heightPx: number
  /** Height of the notes whose marks stand on the page. */
  notesPx: (from: PageStart, to: PageStart) => number
}

const COLUMN_GAP = 10_000

export class Sheet {
  readonly #element: HTMLElement
  readonly #blocks: BlockDom
  readonly #defaultTabTwips: number

  constructor(element: HTMLElement, blocks: BlockDom, defaultTabTwips: number) {
    this.#element = element
    this.#blocks = blocks
    this.#defaultTabTwips = defaultTabTwips
  }

  /** Where the next page begins; the document's end when there is none. */
  endOfPage({ doc, start, end, widthPx, heightPx, notesPx }: PageRequest): PageStart {
    const sheet = this.#element
    sheet.style.cssText = `width:${widthPx}px;column-width:${widthPx}px;column-gap:${COLUMN_GAP}px;column-fill:auto;height:${heightPx}px`
    sheet.replaceChildren()
    const left = sheet.getBoundingClientRect().left
    const isNext = (rect: DOMRect): boolean => rect.left - left > COLUMN_GAP / 2
    const isOver = (element: HTMLElement): boolean => [...element.getClientRects()].some(isNext)
    const elements: HTMLElement[] = []
    // A few at once: each look at the layout costs as much as the elements before it.
    for (let at = start.block; at < end && !(elements.length > 0 && isOver(elements.at(-1)!));) {
      const fresh: HTMLElement[] = []
      for (let count = 0; count < 8 && at < end; count++, at++) {
        const element = this.#blocks.element(doc, at)
        if (at === start.block) prepareStart(element, start)
        fresh.push(element)
      }
      elements.push(...fresh)
      sheet.append(...fresh)
      for (const element of fresh) layOutTabs(element, this.#defaultTabTwips)
    }
    for (let room = 0; ; sheet.style.height = `${heightPx - room}px`) {
      const next = this.#firstOnNext(elements, start, end, isNext)
      const needed = Math.min(notesPx(start, next), heightPx / 2)
      if (needed <= room) return next
      room = needed
    }
  }

  clear(): void {
    this.#element.replaceChildren()
  }

  #firstOnNext(elements: readonly HTMLElement[], start: PageStart, end: number, isNext: (rect: DOMRect) => boolean): PageStart {
    const index = elements.findIndex(element => [...element.getClientRects()].some(isNext))
    if (index < 0) return { block: end, offset: 0, isForced: true }
    const element = elements[index]!
    const block = start.block + index
    const isWhole = isNext(element.getClientRects()[0]!)
    const isForced = isWhole && isForcedBefore(element, elements[index - 1])
    if (isWhole && index > 0) return { block, offset: 0, isForced }
    const offset = element instanceof HTMLTableElement ? firstRow(element, start, index, isNext) : firstPlace(element, isNext)
    if (offset) return { block, offset: offset.at, isForced: offset.isForced }
    // Not to be split: on the next page, or, where it began this one, alone on it.
    return { block: index === 0 ? block + 1 : block, offset: 0, isForced: false }
  }
}

/** Takes away what stands on earlier pages. The rows that a table repeats stay on top of every page. */
export function prepareStart(element: HTMLElement, { offset, isForced }: PageStart): void {
  if (!isForced) element.style.marginTop = '0'
  if (offset === 0) return
  if (element instanceof HTMLTableElement) {
    const rows = [...element.rows]
    const headers = rows.findIndex(row => !('header' in row.dataset))
    rows.slice(Math.max(0, headers), offset).forEach(row => row.remove())
    return
  }
  element.style.textIndent = '0'
  delete element.dataset.marker
  delete element.dataset.list
  const places = leavesOf(element)
  const at = places.findLastIndex(leaf => leaf.at <= offset)
  const range = document.createRange()
  range.setStart(element, 0)
  const leaf = places[at]
  if (!leaf) return
  if (offset >= leaf.at + leaf.size) range.setEndAfter(leaf.node)
  else if (leaf.node instanceof Text) range.setEnd(leaf.node, offset - leaf.at)
  else range.setEndBefore(leaf.node)
  range.deleteContents()
}

interface Leaf {
  node: ChildNode
  at: number
  size: number
}

/** Texts and pieces in the order and with the places that they have in the document. */
function leavesOf(element: HTMLElement): Leaf[] {
  const leaves: Leaf[] = []
  let at = 0
  const visit = (parent: globalThis.Node): void => {
    for (const node of parent.childNodes) {
      const isPiece = node instanceof HTMLElement && 'piece' in node.dataset
      const size = isPiece ? 1 : node instanceof Text ? node.length : 0
      if (size > 0) leaves.push({ node, at, size })
      else visit(node)
      at += size
    }
  }
  visit(element)
  return leaves
}

function firstPlace(element: HTMLElement, isNext: (rect: DOMRect) => boolean): { at: number; isForced: boolean } | undefined {
  const leaves = leavesOf(element)
  const range = document.createRange()
  const isOver = ({ node }: Leaf, from: number): boolean => {
    if (!(node instanceof Text)) return node instanceof Element && [...node.getClientRects()].some(isNext)
    range.setStart(node, from)
    range.setEnd(node, from + 1)
    const rects = range.getClientRects()
    return rects.length > 0 && isNext(rects[rects.length - 1]!)
  }
  let low = 0
  let high = leaves.length
  while (low < high) {
    const middle = (low + high) >> 1
    const leaf = leaves[middle]!
    if (isOver(leaf, leaf.size - 1)) high = middle
    else low = middle + 1
  }
  const leaf = leaves[low]
  const before = leaves[low - 1]?.node
  const isForced = before instanceof HTMLElement && /(?:page|column)-break/.test(before.className)
  if (!leaf) return isForced ? { at: leaves.at(-1)!.at + 1, isForced } : undefined
  if (!(leaf.node instanceof Text)) return leaf.at === 0 ? undefined : { at: leaf.at, isForced }
  let [from, to] = [0, leaf.size - 1]
  while (from < to) {
    const middle = (from + to) >> 1
    if (isOver(leaf, middle)) to = middle
    else from = middle + 1
  }
  return leaf.at + from === 0 ? undefined : { at: leaf.at + from, isForced: isForced && from === 0 }
}

function firstRow(
  table: HTMLTableElement,
  start: PageStart,
  index: number,
  isNext: (rect: DOMRect) => boolean,
): { at: number; isForced: boolean } | undefined {
  const rows = [...table.rows]
  const row = rows.findIndex(one => isNext(one.getBoundingClientRect()))
  if (row < 0) return undefined
  const repeated =
    index === 0 && start.offset > 0
      ? Math.max(
          0,
          rows.findIndex(one => !('header' in one.dataset)),
        )
      : 0
  // One row always stays, however high it is.
  const at = Math.max(row, repeated + (index === 0 ? 1 : 0))
  if (at >= rows.length || at === 0) return undefined
  return { at: index === 0 && start.offset > 0 ? start.offset + at - repeated : at, isForced: false }
}

function isForcedBefore(element: HTMLElement, previous: HTMLElement | undefined): boolean {
  return (
    element.style.breakBefore === 'column' ||
    previous?.classList.contains('page-end') === true ||
    /(?:page|column)-break"/.test(lastPiece(previous))
  )
}

function lastPiece(element: HTMLElement | undefined): string {
  const last = element?.querySelector('.page-break:last-child, .column-break:last-child')
  return last ? last.outerHTML : ''
}
