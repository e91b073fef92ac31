// Tells where a page ends. The browser breaks columns by the rules by which it breaks printed pages, so a hidden sheet of one column,
// as high as the page's text, shows where the next page begins.

import type { Node } from 'prosemirror-model'
import { pixels } from '../look/css'
import type { BlockDom } from './block-dom'
import { cellsOnNext, type CellOffsets } from './split-rows'
import { placeOfStart, type PageStart } from './page-places'
import { rowLines } from './row-lines'
import { cellElements, cellsIn, fullRow, isCrossed, offsetsAbove, rowsOfPage } from './table-rows'
import { layOutTabs } from './tabs'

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

export interface PageEnd {
  /** Where the next page begins; the document's end when there is none. */
  next: PageStart
  /** The text up to this place decided it. */
  reach: number
}

/** Wider than any page, so what stands in another column is out of sight. */
export const COLUMN_GAP = 10_000
const BLOCKS_AT_ONCE = 8

export class Sheet {
  readonly #element: HTMLElement
  readonly #blocks: BlockDom
  readonly #defaultTabTwips: number

  constructor(element: HTMLElement, blocks: BlockDom, defaultTabTwips: number) {
    this.#element = element
    this.#blocks = blocks
    this.#defaultTabTwips = defaultTabTwips
  }

  endOfPage({ doc, start, end, widthPx, heightPx, notesPx }: PageRequest): PageEnd {
    const sheet = this.#element
    sheet.style.cssText = `width:${widthPx}px;column-width:${widthPx}px;column-gap:${COLUMN_GAP}px;column-fill:auto;height:${heightPx}px`
    sheet.replaceChildren()
    const left = sheet.getBoundingClientRect().left
    const isNext = (rect: DOMRect): boolean => rect.left - left > COLUMN_GAP / 2
    const isOver = (element: HTMLElement): boolean => [...element.getClientRects()].some(isNext)
    const elements: HTMLElement[] = []
    const isFull = (): boolean => elements.length > 0 && isOver(elements.at(-1)!)
    // A few at once: each look at the layout costs as much as the elements before it.
    for (let at = start.block; at < end && !isFull();) {
      const fresh: HTMLElement[] = []
      let rows = Infinity
      for (let count = 0; count < BLOCKS_AT_ONCE && at < end && rows === Infinity; count++, at++) {
        const block = doc.child(at)
        const from = at === start.block ? start.offset : 0
        if (block.type.name === 'table') rows = rowsOfPage(block, from)
        if (from + rows >= block.childCount) rows = Infinity
        fresh.push(this.#blockElement(doc, at, start, rows))
      }
      elements.push(...fresh)
      sheet.append(...fresh)
      for (const element of fresh) layOutTabs(element, this.#defaultTabTwips)
      // A long table begins with some of its rows and gets more until the page is full.
      const [table, from] = [doc.child(at - 1), at - 1 === start.block ? start.offset : 0]
      while (from + rows < table.childCount && !isFull()) {
        rows *= 2
        const longer = this.#blockElement(doc, at - 1, start, rows)
        elements.pop()!.replaceWith(longer)
        elements.push(longer)
      }
    }
    releaseChain(elements, isOver, heightPx)
    for (let height = heightPx; ; sheet.style.height = `${height}px`) {
      const next = firstOnNext(doc, elements, start, end, isNext, height)
      const left = heightAboveNotes(heightPx, notesPx(start, next))
      if (left >= height) return { next, reach: reachOf(doc, start, elements, isNext) }
      height = left
    }
  }

  /** How far the text of the page reaches down. */
  usedPx(): number {
    const { left, top } = this.#element.getBoundingClientRect()
    const rects = [...this.#element.children].flatMap(block => [...block.getClientRects()])
    return Math.max(0, ...rects.filter(rect => rect.left - left < COLUMN_GAP / 2).map(rect => rect.bottom - top))
  }

  clear(): void {
    this.#element.replaceChildren()
  }

  #blockElement(doc: Node, index: number, start: PageStart, rows: number): HTMLElement {
    if (index !== start.block) return this.#blocks.element(doc, index, 0, rows)
    const from = doc.child(index).type.name === 'table' ? start.offset : 0
    const element = this.#blocks.element(doc, index, from, from + rows, start.cells)
    prepareStart(element, start)
    return element
  }
}

/** Paragraphs that keep each other in one place have none when they are higher than a page: they break like others. */
function releaseChain(elements: readonly HTMLElement[], isOver: (element: HTMLElement) => boolean, heightPx: number): void {
  const isKept = (index: number): boolean => elements[index]?.style.breakAfter === 'avoid'
  let first = elements.findIndex(isOver)
  if (first < 0) return
  let last = first
  while (isKept(first - 1)) first--
  while (isKept(last)) last++
  const chain = elements.slice(first, last + 1)
  const heights = chain.map(element => [...element.getClientRects()].reduce((sum, rect) => sum + rect.height, 0))
  if (heights.reduce((sum, height) => sum + height, 0) < heightPx) return
  for (const element of chain) element.style.breakAfter = ''
}

/** Behind what overflows the page: a row of a table, or a block with those that it keeps below itself. */
function reachOf(doc: Node, start: PageStart, elements: readonly HTMLElement[], isNext: (rect: DOMRect) => boolean): number {
  let last = elements.findIndex(element => [...element.getClientRects()].some(isNext))
  const table = elements[last]
  const block = start.block + last
  if (table instanceof HTMLTableElement) {
    const row = (last === 0 ? start.offset : 0) + rowsOf(table).findIndex(one => [...one.getClientRects()].some(isNext)) + 1
    if (row < doc.child(block).childCount) return placeOfStart(doc, { block, offset: row, isForced: false }).at
  }
  while (last >= 0 && last < elements.length - 1 && elements[last]!.style.breakAfter === 'avoid') last++
  return placeOfStart(doc, { block: start.block + (last < 0 ? elements.length : last + 1), offset: 0, isForced: false }).at
}

/** Without those that the table repeats. */
export function rowsOf(table: HTMLTableElement): HTMLTableRowElement[] {
  return [...table.rows].filter(row => !('repeated' in row.dataset))
}

/** Notes take no more than half of a page. */
export function heightAboveNotes(heightPx: number, notesPx: number): number {
  return heightPx - Math.min(notesPx, heightPx / 2)
}

function firstOnNext(
  doc: Node,
  elements: readonly HTMLElement[],
  start: PageStart,
  end: number,
  isNext: (rect: DOMRect) => boolean,
  heightPx: number,
): PageStart {
  const index = elements.findIndex(element => [...element.getClientRects()].some(isNext))
  if (index < 0) return { block: end, offset: 0, isForced: true }
  const element = elements[index]!
  const block = start.block + index
  const isWhole = isNext(element.getClientRects()[0]!)
  const isForced = isWhole && isForcedBefore(element, elements[index - 1])
  if (isWhole && index > 0) return { block, offset: 0, isForced }
  if (element instanceof HTMLTableElement) {
    const row = firstRow(element, doc.child(block), index === 0 ? start : undefined, isNext, heightPx)
    if (row?.offset === doc.child(block).childCount) return { block: block + 1, offset: 0, isForced: false }
    if (row) return { block, isForced: false, ...row }
  } else {
    const place = firstPlace(element, isNext)
    // Of a paragraph that goes on, only its rest is there.
    const before = index === 0 ? start.offset : 0
    if (place) return { block, offset: before + place.at, isForced: place.isForced }
  }
  // Not to be split: on the next page, or, where it began this one, alone on it.
  return { block: index === 0 ? block + 1 : block, offset: 0, isForced: false }
}

/** Takes away what stands on earlier pages; of a table that is left out from the start. */
export function prepareStart(element: HTMLElement, { offset, isForced }: PageStart): void {
  if (!isForced) element.style.marginTop = '0'
  if (offset === 0 || element instanceof HTMLTableElement) return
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
export function leavesOf(element: HTMLElement): Leaf[] {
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

/** A merged cell goes on below its row. */
function isRowOver(row: HTMLTableRowElement, isNext: (rect: DOMRect) => boolean): boolean {
  if (![...row.getClientRects()].some(isNext)) return false
  const own = [...row.cells].filter(cell => cell.rowSpan === 1)
  return own.length === 0 || own.some(cell => [...cell.getClientRects()].some(isNext))
}

/** `start` is given when the page begins with the table or goes on with it. */
function firstRow(
  element: HTMLTableElement,
  table: Node,
  start: PageStart | undefined,
  isNext: (rect: DOMRect) => boolean,
  heightPx: number,
): Pick<PageStart, 'offset' | 'cells'> | undefined {
  const rows = rowsOf(element)
  const index = rows.findIndex(row => isRowOver(row, isNext))
  if (index < 0) return undefined
  const from = start?.offset ?? 0
  const begun = start?.cells ?? offsetsAbove(table, from)
  const first = cellsIn(table, from)
  const beforeOf = (row: number): CellOffsets => cellsIn(table, row).map(({ at }) => begun[first.findIndex(one => one.at === at)] ?? 0)
  const nextOf = (row: number): CellOffsets =>
    cellsOnNext(
      cellElements(rows, table, from, row),
      fullRow(table, row),
      beforeOf(row),
      isNext,
      paragraph => firstPlace(paragraph, isNext)?.at,
    )
  let row = from + index
  const isFirst = start !== undefined && index === 0
  if (!isNext(rows[index]!.getClientRects()[0]!) && (isFirst || maySplit(table, row, rows[index]!, heightPx))) {
    const [before, cells] = [beforeOf(row), nextOf(row)]
    // What reaches further down goes on beside the next row.
    const isOpen = cellsIn(table, row).some(
      ({ cell, row: top }, at) => cells[at]! < cell.content.size && top + cell.attrs.rowspan === row + 1,
    )
    const isBegun = cells.some((offset, at) => offset > before[at]!)
    if (isBegun && isOpen) return { offset: row, cells }
    // Only the room below its text reaches over.
    if (isBegun) row++
    if (row === table.childCount) return { offset: row }
  }
  // One row always stays, however high it is; else the whole table goes to the next page.
  const at = start ? Math.max(from + 1, row) : row
  if (at === 0 || at >= table.childCount) return undefined
  if (!isCrossed(table, at)) return { offset: at }
  // Merged cells go on where the next row begins.
  const inRow = cellsIn(table, at)
  const cells = nextOf(at).map((offset, cell) => (inRow[cell]!.row === at ? 0 : offset))
  return cells.some((offset, cell) => inRow[cell]!.row < at && offset < inRow[cell]!.cell.content.size)
    ? { offset: at, cells }
    : { offset: at }
}

/** The part on its first page is at least as high as the file wants the row to be, between its lines. */
function maySplit(table: Node, row: number, element: HTMLTableRowElement, heightPx: number): boolean {
  const { cantSplit, heightTwips } = table.child(row).attrs
  const { abovePx, belowPx } = rowLines(table)[row]!
  const top = element.getClientRects()[0]!.top - element.closest('.sheet')!.getBoundingClientRect().top
  return !cantSplit && top + pixels(heightTwips ?? 0) + abovePx / 2 + belowPx <= heightPx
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
