// The page's own text, out of the blocks that the printer lays out for it: every word stands on paper, and only once.

import type { Node } from 'prosemirror-model'
import type { PageStart } from './page-places'
import { COLUMN_GAP } from './sheet-columns'
import { rowsOf } from './tables/next-row'
import { cutOf } from './tables/split-rows'
import { cellElements, fullRow, type CellOffsets } from './tables/table-rows'
import { leavesOf } from './text-places'

/** Hides what the next page begins with. It keeps its room, so the lines of a table reach down to the end of the page. */
export function hideNext(text: HTMLElement, doc: Node, start: PageStart, { block, offset, cells }: PageStart): void {
  const last = text.lastElementChild as HTMLElement
  const from = start.block === block ? start.offset : 0
  if (cells)
    hideInCells(cellElements(rowsOf(last as HTMLTableElement), doc.child(block), from, offset), fullRow(doc.child(block), offset), cells)
  else if (offset > 0 && doc.child(block).isTextblock) hideEnd(last, doc.child(block).content.size - offset)
}

/**
 * What is higher than a page and cannot be split, such as a row of a table inside a cell, goes on although the next page begins
 * elsewhere. The browser has broken it into columns as high as the page, and each of them gets a paper of its own. Answers how far they
 * are from the first.
 */
export function furtherColumns(text: HTMLElement): number[] {
  const distance = text.offsetWidth + COLUMN_GAP
  const { left } = text.getBoundingClientRect()
  const columns = new Set<number>()
  const add = (part: Element | Range): void => {
    for (const rect of part.getClientRects()) columns.add(Math.round((rect.left - left) / distance))
  }
  const range = document.createRange()
  for (const block of text.children) {
    if (![...block.getClientRects()].some(rect => rect.left - left > COLUMN_GAP / 2)) continue
    const words = document.createTreeWalker(block, NodeFilter.SHOW_TEXT)
    while (words.nextNode()) {
      const word = words.currentNode
      if (!word.textContent!.trim() || word.parentElement!.closest('.later')) continue
      range.selectNodeContents(word)
      add(range)
    }
    for (const picture of block.querySelectorAll('img, svg')) if (!picture.closest('.later')) add(picture)
  }
  return [...columns]
    .filter(column => column > 0)
    .toSorted((a, b) => a - b)
    .map(column => column * distance)
}

/** What stood on earlier pages is not there, so everything is counted from the end. */
function hideInCells(elements: readonly (Element | undefined)[], row: Node, offsets: CellOffsets): void {
  row.children.forEach((cell, index) => {
    const { index: at, text, rows, inner } = cutOf(cell, offsets[index] ?? [0])
    const [first, ...others] = lastOf(elements[index]!.children, cell.childCount - at)
    if (!first) return
    hide(others)
    if (text !== undefined) hideEnd(first as HTMLElement, cell.child(at).content.size - text)
    else if (rows === undefined) hide([first])
    else {
      const table = cell.child(at)
      const [own, ...later] = lastOf((first as HTMLTableElement).rows, table.childCount - rows) as HTMLTableRowElement[]
      hide(later)
      if (!own) return
      if (inner)
        hideInCells(
          Array.from(own.cells, ({ firstElementChild }) => firstElementChild!),
          table.child(rows),
          inner.cells,
        )
      else hide([own])
    }
  })
}

function hideEnd(paragraph: HTMLElement, size: number): void {
  const leaves = leavesOf(paragraph)
  const at = leaves.reduce((sum, leaf) => sum + leaf.size, -size)
  const leaf = leaves.findLast(one => one.at <= at)
  if (!leaf || size === 0) return
  const range = document.createRange()
  if (leaf.node instanceof Text) range.setStart(leaf.node, at - leaf.at)
  else range.setStartBefore(leaf.node)
  range.setEndAfter(paragraph.lastChild!)
  const rest = document.createElement('span')
  rest.append(range.extractContents())
  paragraph.append(rest)
  hide([rest])
}

function lastOf(elements: HTMLCollection, count: number): Element[] {
  return [...elements].slice(Math.max(0, elements.length - count))
}

function hide(elements: readonly Element[]): void {
  for (const element of elements) element.classList.add('later')
}
