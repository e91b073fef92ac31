// What the editor shows of its pages: the blocks of near ones as real elements, each in its place, with gaps between the pages.

import type { Node } from 'prosemirror-model'
import { Decoration, DecorationSet } from 'prosemirror-view'
import { bodyOf } from '../model/stories'
import type { BlockDom } from './block-dom'
import { gapBefore } from './gap-elements'
import { hideFarText, isLongText, lettersOfPage } from './long-text'
import { notesBetween } from './numbers/note-numbers'
import { pageAt, textOfPages, type PagePlace } from './page-places'
import type { Sections } from './sections'
import { rowLines, sideLines } from './tables/row-lines'
import { cellsFromAbove, isLong } from './tables/table-rows'
import type { Range } from './touched-range'

/** As pages.ts keeps them. */
interface KnownPages {
  starts: readonly PagePlace[]
  isWhole: boolean
  near: readonly [from: number, to: number]
}

const BLOCKS_OF_A_PAGE = 60

export function pageDecorations(whole: Node, { starts, isWhole, near }: KnownPages, blocks: BlockDom, sections: Sections): DecorationSet {
  const doc = bodyOf(whole)
  const [from, to] = near
  const nearText = textOfPages(doc, starts, near)
  const known = isWhole ? doc.content.size : starts.at(-1)!.at
  const hasColumns = sections.hasColumns(doc)
  const first = doc.resolve(nearText.from).index(0)
  const end = to < starts.length ? doc.resolve(starts[to]!.at) : undefined
  // Where no page is known to end, the next few blocks are more than fits on one.
  const rest = isWhole ? doc.childCount : doc.resolve(starts.at(-1)!.at).index(0) + BLOCKS_OF_A_PAGE
  const last = end ? (end.depth === 0 ? end.index(0) - 1 : end.index(0)) : Math.min(rest, doc.childCount) - 1
  // All is shown of a block that goes on on the next page, so there is the gap, too.
  const lastGap = end && end.depth > 0 ? to : to - 1
  const nearStarts = starts.slice(Math.max(1, from), lastGap + 1)
  const decorations: Decoration[] = []
  let at = 0
  for (let index = 0; index <= last; index++) {
    const block = doc.child(index)
    if (index >= first) {
      const page = hasColumns ? pageAt(starts, at) : 0
      const column = hasColumns ? moveTo(page) : ''
      const uneven = hasColumns && sections.isUneven(doc, index) ? unevenParts(block, at, starts, page) : undefined
      const shift = sections.shiftOf(doc, index) + column + (uneven?.css ?? '')
      if (block.isTextblock && at < nearText.from) decorations.push(restOfText(block, at, shift))
      else decorateBlock(decorations, doc, index, at, blocks, starts, shift)
      if (uneven) decorations.push(...uneven.fences)
      if (block.type.name === 'table') {
        decorateRows(decorations, block, at, nearText, known)
        decorateMergedCells(decorations, block, at, nearStarts)
      } else if (isLongText(block)) decorations.push(...farText(block, at + 1, nearText, known))
    }
    at += block.nodeSize
  }
  for (let page = from; page <= lastGap; page++) {
    // The first near page has nothing above it in the text: what of a long paragraph stands there is hidden.
    const isFirstText = page === from && doc.resolve(starts[page]!.at).parent.isTextblock
    if (page > 0 && !isFirstText) decorations.push(...gapBefore(doc, starts[page]!, page, blocks))
  }
  if (hasColumns) for (let page = Math.max(1, from); page <= lastGap; page++) decorations.push(...movedRest(doc, starts, page))
  for (const { at, number, text } of notesBetween(doc, nearText.from, nearText.to)) {
    if (number !== text) decorations.push(Decoration.node(at, at + 1, { 'data-shown': number }))
  }
  return DecorationSet.create(whole, decorations)
}

function decorateBlock(
  decorations: Decoration[],
  doc: Node,
  index: number,
  at: number,
  blocks: BlockDom,
  starts: readonly PagePlace[],
  shift: string,
): void {
  const block = doc.child(index)
  const markers = blocks.markers(doc, index)
  const isPageStart = starts.some(start => start.at === at && !start.isForced)
  const style = blocks.placeCss(doc, index, isPageStart) + shift
  const own = block.attrs.list ? { 'data-marker': markers[0]! } : {}
  decorations.push(Decoration.node(at, at + block.nodeSize, { style, ...own }, { isNear: true }), ...blocks.textLines(block, at))
  const inkAt = block.isTextblock ? at + 1 : at
  for (const [ink, element] of blocks.inks(doc, index).entries()) {
    decorations.push(
      Decoration.widget(inkAt, element, { side: -1, key: `ink-${block.attrs.source}-${ink}`, ignoreSelection: true, marks: [] }),
    )
  }
  if (block.isTextblock || markers.length === 0) return
  let item = 0
  block.descendants((node, offset) => {
    if (node.attrs.list) {
      const place = at + 1 + offset
      decorations.push(Decoration.node(place, place + node.nodeSize, { 'data-marker': markers[item++]! }))
    }
    return !node.isTextblock
  })
}

/** A long paragraph that begins above the near pages. */
function restOfText(paragraph: Node, at: number, shift: string): Decoration {
  return Decoration.node(at, at + paragraph.nodeSize, { style: `margin-top:0;text-indent:0${shift}` }, { isNear: true })
}

function farText(paragraph: Node, start: number, { from, to }: Range, known: number): Decoration[] {
  const { size } = paragraph.content
  const inText = (at: number): number => Math.min(size, Math.max(0, at - start))
  const end = inText(to)
  // Where no page is known to end, as much as fits on one.
  const shownTo = start + end > known ? Math.min(end, inText(known) + lettersOfPage(paragraph, inText(known))) : end
  return hideFarText(paragraph, start, { from: inText(from), to: shownTo })
}

/** Text of a column flows below the one before it, and is moved to where it stands (see paged-view.ts). */
function moveTo(page: number, from?: number): string {
  const [left, top] = ['left', 'top'].map(side => {
    const place = `var(--${side}-${page}, 0px)`
    return from === undefined ? place : `calc(${place} - var(--${side}-${from}, 0px))`
  })
  return `;position:relative;left:${left};top:${top}`
}

/**
 * A block is as wide as the widest column that it stands in. In the others fences at its side end the lines, each as high as the block's
 * part there (see paged-view.ts, which also tells how much narrower each column is than the widest of all).
 */
function unevenParts(block: Node, at: number, starts: readonly PagePlace[], page: number): { css: string; fences: Decoration[] } {
  const further = starts.slice(page + 1).findIndex(start => start.at >= at + block.nodeSize)
  const end = further < 0 ? starts.length : page + 1 + further
  const narrower = (one: number): string => `var(--narrower-${one}, 0px)`
  const pages = Array.from({ length: end - page }, (_, index) => page + index)
  const least = `min(${pages.map(narrower).join()})`
  const isParted = block.isTextblock && pages.length > 1
  const fences = pages.map(one =>
    Decoration.widget(one === page ? at + 1 : starts[one]!.at, () => fence(one, `calc(${narrower(one)} - ${least})`), {
      side: -0.5,
      key: `fence-${one}-${end}`,
      ignoreSelection: true,
      marks: [],
    }),
  )
  return { css: `;--narrower:${least}`, fences: isParted ? fences : [] }
}

function fence(page: number, width: string): HTMLElement {
  const element = document.createElement('span')
  element.className = 'fence'
  element.contentEditable = 'false'
  element.dataset.page = String(page)
  element.style.width = width
  return element
}

/** What stands in this column of a paragraph or a table that began in one before. */
function movedRest(doc: Node, starts: readonly PagePlace[], page: number): Decoration[] {
  const { at } = starts[page]!
  const place = doc.resolve(at)
  if (place.depth === 0) return []
  const [block, start] = [place.node(1), place.before(1)]
  const end = Math.min(starts[page + 1]?.at ?? Infinity, start + block.nodeSize - 1)
  const style = moveTo(page, pageAt(starts, start))
  if (block.isTextblock) return [Decoration.inline(at, end, { style })]
  const rows: Decoration[] = []
  block.forEach((row, offset) => {
    const rowAt = start + 1 + offset
    if (rowAt >= at && rowAt < end) rows.push(Decoration.node(rowAt, rowAt + row.nodeSize, { style }))
  })
  return rows
}

/**
 * Only the rows of near pages are real in long tables, and beyond `known`, where no page is known to end, those that are enough for one.
 */
function decorateRows(decorations: Decoration[], table: Node, start: number, { from, to }: Range, known: number): void {
  const isWhole = !isLong(table)
  const lines = rowLines(table)
  const near: Node[] = []
  let beyond = 0
  table.forEach((row, offset, place) => {
    const at = start + 1 + offset
    if (!isWhole && (at < from || at >= to || (at >= known && beyond++ >= BLOCKS_OF_A_PAGE))) return
    near.push(row)
    const { css, cells } = lines[place]!
    decorations.push(Decoration.node(at, at + row.nodeSize, { style: css }, { isNear: true }))
    row.forEach(({ nodeSize }, cellOffset, cell) => {
      const own = cells.get(cell)
      const cellAt = at + 1 + cellOffset
      if (own) decorations.push(Decoration.node(cellAt, cellAt + nodeSize, { style: own }))
    })
  })
  decorations.push(Decoration.node(start, start + table.nodeSize, { style: sideLines(table, near) }))
}

/** Merged cells reach over the gaps between pages, too. */
function decorateMergedCells(decorations: Decoration[], table: Node, start: number, starts: readonly PagePlace[]): void {
  const gaps = new Map<number, number>()
  for (const { at } of starts) {
    if (at <= start || at >= start + table.nodeSize) continue
    const place = table.resolve(at - start - 1)
    if (place.depth > 0) continue
    for (const cell of cellsFromAbove(table, place.index())) gaps.set(cell.at, (gaps.get(cell.at) ?? 0) + 1)
  }
  table.forEach((row, rowAt) =>
    row.forEach((cell, cellAt) => {
      // All of them: the attribute of one that no gap parts any more would else be taken away.
      const { rowspan } = cell.attrs
      const inTable = rowAt + 1 + cellAt
      const place = start + 1 + inTable
      if (rowspan > 1) {
        decorations.push(Decoration.node(place, place + cell.nodeSize, { rowspan: String(rowspan + (gaps.get(inTable) ?? 0)) }))
      }
    }),
  )
}
