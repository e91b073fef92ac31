// The pages of the document as the editor knows them: where each begins, and which of them are near the screen. Only blocks of near
// pages are real elements; the others take no room, and the first near page is simply put where it belongs. So a key costs the same
// in a long document as in a short one.

import type { Node, ResolvedPos } from 'prosemirror-model'
import { Plugin, PluginKey, type EditorState, type Transaction } from 'prosemirror-state'
import { ReplaceStep } from 'prosemirror-transform'
import { Decoration, DecorationSet } from 'prosemirror-view'
import type { StoryKey } from '../../../main/docx'
import type { BlockDom } from './block-dom'
import type { BlockMarkers } from './list-numbers'
import { noteNumbers, numberedNotes } from './note-numbers'
import { isSameStart, placeOfStart, type PagePlace } from './page-places'
import { rowLines, sideLines } from './row-lines'
import type { Sections } from './sections'
import { cellsFromAbove, headerRows, isLong } from './table-rows'
import { bodyOf } from '../model/stories'
import { joinedRange, touchedByNotes, touchedRange, type Range } from './touched-range'

export interface Pages {
  /** The first is the start of the document. */
  starts: readonly PagePlace[]
  /** The last page is known. */
  isWhole: boolean
  /** Pages whose blocks are real: from the first, up to but without the second. */
  near: readonly [from: number, to: number]
  decorations: DecorationSet
  markers: BlockMarkers
  notes: ReadonlyMap<StoryKey, string>
}

export interface PagesChange extends Partial<Pick<Pages, 'starts' | 'near' | 'isWhole'>> {
  /** All of the document looks different. */
  isRestyled?: true
}

const BLOCKS_OF_A_PAGE = 60

export const pagesKey = new PluginKey<Pages>('pages')

export function pagesOf(state: EditorState): Pages {
  return pagesKey.getState(state)!
}

export function pagesPlugin(blocks: BlockDom, markersOf: (doc: Node) => BlockMarkers, sections: Sections): Plugin<Pages> {
  const decorated = (doc: Node, pages: Omit<Pages, 'decorations'>): Pages => ({
    ...pages,
    decorations: decorationsOf(doc, pages, blocks, sections),
  })
  return new Plugin<Pages>({
    key: pagesKey,
    state: {
      init: (_, { doc }) => {
        const start = { starts: [{ at: 0, isForced: true }], isWhole: false, near: [0, 1] as const }
        return decorated(doc, { ...start, markers: markersOf(bodyOf(doc)), notes: noteNumbers(doc) })
      },
      apply(tr: Transaction, pages: Pages) {
        const change = tr.getMeta(pagesKey) as PagesChange | undefined
        if (!change && !tr.docChanged) return pages
        const near = change?.near ?? pages.near
        const isWhole = change?.isWhole ?? pages.isWhole
        const body = bodyOf(tr.doc)
        const markers = markersOf(body)
        const notes = noteNumbers(body)
        const touched = (): Range | undefined =>
          // Other sections may share their pages now.
          tr.before.attrs.sections !== tr.doc.attrs.sections
            ? { from: 0, to: body.content.size }
            : joinedRange(touchedRange(bodyOf(tr.before), body, pages.markers, markers), touchedByNotes(tr.before, tr.doc, pages.notes))
        const starts = change?.starts ?? movedStarts(tr, pages.starts, touched())
        const isSameRange = near === pages.near || near.join() === pages.near.join()
        if (
          change &&
          !change.isRestyled &&
          !tr.docChanged &&
          isSameRange &&
          isWhole === pages.isWhole &&
          isSamePages(starts, pages.starts)
        ) {
          return { ...pages, starts }
        }
        if (!change && markers === pages.markers && notes === pages.notes && starts.length === pages.starts.length && isTyping(tr)) {
          return { ...pages, starts, decorations: pages.decorations.map(tr.mapping, tr.doc) }
        }
        return decorated(tr.doc, {
          starts,
          isWhole,
          near: [Math.min(near[0], starts.length - 1), Math.min(near[1], starts.length)],
          markers,
          notes,
        })
      },
    },
    props: { decorations: state => pagesOf(state).decorations },
  })
}

function isSamePages(a: readonly PagePlace[], b: readonly PagePlace[]): boolean {
  return a.length === b.length && a.every((place, index) => isSameStart(place, b[index]!))
}

/** Text put into one paragraph or taken out of it: nothing around it looks different. */
function isTyping({ steps, docs }: Transaction): boolean {
  const [step] = steps
  if (steps.length !== 1 || !(step instanceof ReplaceStep)) return false
  const { from, to, slice } = step
  return (
    slice.openStart === 0 &&
    slice.openEnd === 0 &&
    docs[0]!.resolve(from).sameParent(docs[0]!.resolve(to)) &&
    (slice.content.firstChild?.isInline ?? true)
  )
}

/** A page that lost all of its text ends where it begins, and goes. What the change may have touched is to be laid out again. */
function movedStarts(tr: Transaction, starts: readonly PagePlace[], touched: Range | undefined): readonly PagePlace[] {
  const { size } = bodyOf(tr.doc).content
  const map = (at: number, side = -1): number => (at === 0 ? 0 : Math.min(tr.mapping.map(at, side), size))
  const moved: PagePlace[] = []
  for (const { at: old, isForced, cells, laidOut } of starts) {
    const at = map(old)
    const last = moved.at(-1)
    if (last && at <= last.at) {
      delete last.laidOut
      continue
    }
    const reach = laidOut && map(laidOut.reach, 1)
    const isSame = reach !== undefined && (!touched || at >= touched.to || reach <= touched.from)
    // The table may be gone.
    const isInRow = cells !== undefined && tr.doc.resolve(at).depth > 2
    moved.push({
      at,
      isForced,
      ...(isInRow && { cells: cells.map(cell => map(cell)) }),
      ...(isSame && { laidOut: { ...laidOut!, reach } }),
    })
  }
  return moved
}

function decorationsOf(
  whole: Node,
  { starts, isWhole, near: [from, to] }: Omit<Pages, 'decorations'>,
  blocks: BlockDom,
  sections: Sections,
): DecorationSet {
  const doc = bodyOf(whole)
  const hasColumns = sections.hasColumns(doc)
  const first = doc.resolve(starts[from]!.at).index(0)
  const end = to < starts.length ? doc.resolve(starts[to]!.at) : undefined
  // Where no page is known to end, the next few blocks are more than fits on one.
  const rest = isWhole ? doc.childCount : doc.resolve(starts.at(-1)!.at).index(0) + BLOCKS_OF_A_PAGE
  const last = end ? (end.depth === 0 ? end.index(0) - 1 : end.index(0)) : Math.min(rest, doc.childCount) - 1
  const decorations: Decoration[] = []
  let at = 0
  for (let index = 0; index <= last; index++) {
    const block = doc.child(index)
    if (index >= first) {
      const page = hasColumns ? starts.findLastIndex(start => start.at <= at) : 0
      const column = hasColumns ? moveTo(page) : ''
      const uneven = hasColumns && sections.isUneven(doc, index) ? unevenParts(block, at, starts, page) : undefined
      decorateBlock(decorations, doc, index, at, blocks, starts, sections.shiftOf(doc, index) + column + (uneven?.css ?? ''))
      if (uneven) decorations.push(...uneven.fences)
    }
    at += block.nodeSize
  }
  const near = [starts[from]!.at, starts[to]?.at ?? doc.content.size] as const
  for (let index = first; index <= last; index++) decorateRows(decorations, doc, index, near)
  for (let page = from; page < to; page++) {
    if (page > 0) decorations.push(...gapBefore(doc, starts[page]!, page, blocks))
  }
  if (hasColumns) for (let page = Math.max(1, from); page < to; page++) decorations.push(...movedRest(doc, starts, page))
  decorateMergedCells(decorations, doc, [first, last], starts.slice(Math.max(1, from), to))
  for (const { at, number, text } of numberedNotes(doc)) {
    const isNear = at >= near[0] && at < near[1]
    if (isNear && number !== text) decorations.push(Decoration.node(at, at + 1, { 'data-shown': number }))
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
  decorations.push(Decoration.node(at, at + block.nodeSize, { style, ...own }, { isNear: true }))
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
  const style = moveTo(
    page,
    starts.findLastIndex(other => other.at <= start),
  )
  if (block.isTextblock) return [Decoration.inline(at, end, { style })]
  const rows: Decoration[] = []
  block.forEach((row, offset) => {
    const rowAt = start + 1 + offset
    if (rowAt >= at && rowAt < end) rows.push(Decoration.node(rowAt, rowAt + row.nodeSize, { style }))
  })
  return rows
}

/** Of long tables only the rows of near pages are real. */
function decorateRows(decorations: Decoration[], doc: Node, index: number, [from, to]: readonly [number, number]): void {
  const table = doc.child(index)
  if (table.type.name !== 'table') return
  const isWhole = !isLong(table)
  const { at: start } = placeOfStart(doc, { block: index, offset: 0, isForced: true })
  const lines = rowLines(table)
  const near: Node[] = []
  table.forEach((row, offset, place) => {
    const at = start + 1 + offset
    if (!isWhole && (at < from || at >= to)) return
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
function decorateMergedCells(
  decorations: Decoration[],
  doc: Node,
  [first, last]: readonly [number, number],
  starts: readonly PagePlace[],
): void {
  let at = 0
  for (let index = 0; index <= last; index++) {
    const table = doc.child(index)
    if (index >= first && table.type.name === 'table') {
      const gaps = new Map<number, number>()
      for (const start of starts) {
        const place = doc.resolve(start.at)
        if (place.depth !== 1 || place.index(0) !== index) continue
        for (const cell of cellsFromAbove(table, place.index(1))) gaps.set(cell.at, (gaps.get(cell.at) ?? 0) + 1)
      }
      table.forEach((row, rowAt) =>
        row.forEach((cell, cellAt) => {
          // All of them: the attribute of one that no gap parts any more would else be taken away.
          const { rowspan } = cell.attrs
          const inTable = rowAt + 1 + cellAt
          const place = at + 1 + inTable
          if (rowspan > 1) {
            decorations.push(Decoration.node(place, place + cell.nodeSize, { rowspan: String(rowspan + (gaps.get(inTable) ?? 0)) }))
          }
        }),
      )
    }
    at += table.nodeSize
  }
}

/** What is left of the page above and the edges of both; the view gives it its height. */
function gapBefore(doc: Node, { at, cells }: PagePlace, page: number, blocks: BlockDom): Decoration[] {
  const place = doc.resolve(at)
  if (place.depth === 0) return [gapWidget(at, page, () => make('div'))]
  const node = place.node(1)
  if (node.isTextblock) return [gapWidget(at, page, () => make('span'))]
  if (place.depth > 1) return cells ? gapsInRow(doc, cells, page) : []
  const merged = cellsFromAbove(node, place.index(1))
  const gap = gapWidget(at, page, () =>
    gapRow(
      node,
      merged.reduce((sum, { columns }) => sum + columns, 0),
    ),
  )
  // They would stand in the merged cells' way; the paper shows them.
  if (merged.length > 0) return [gap]
  const repeated = Array.from({ length: Math.min(place.index(1), headerRows(node)) }, (_, row) =>
    Decoration.widget(at, () => repeatedRow(blocks, doc, place.index(0), row), {
      side: -1,
      key: `header-${page}-${row}`,
      ignoreSelection: true,
    }),
  )
  return [gap, ...repeated]
}

/** `taken` columns belong to merged cells. */
function gapRow(table: Node, taken = 0): HTMLElement {
  const row = make('tr')
  const cell = document.createElement('td')
  cell.colSpan = ((table.attrs.columns as number[]).length || table.firstChild!.childCount) - taken
  if (taken > 0) row.dataset.merged = ''
  row.append(cell)
  return row
}

function gapsInRow(doc: Node, cells: readonly number[], page: number): Decoration[] {
  const places = cells.map(at => doc.resolve(Math.min(at, doc.content.size))).filter(({ depth }) => depth > 2)
  const isOpen = (place: ResolvedPos): boolean => place.pos < place.end(3)
  const isSingle = (place: ResolvedPos): boolean => place.node(3).attrs.rowspan === 1
  // Where only merged cells go on, one of the others holds the row's end, or the rows above would grow, too.
  const holder = places.some(place => isSingle(place) && isOpen(place)) ? undefined : places.find(isSingle)
  return places.flatMap((place, index) => {
    const { parent, pos } = place
    const top = Decoration.node(place.before(3), place.after(3), { style: 'vertical-align:top' })
    if (!isOpen(place) && place !== holder) return [top]
    const toDOM = (): HTMLElement => (parent.isTextblock ? make('span') : parent.type.name === 'table' ? gapRow(parent) : make('div'))
    return [top, gapWidget(pos, page, toDOM, index)]
  })
}

function repeatedRow(blocks: BlockDom, doc: Node, index: number, row: number): HTMLElement {
  const element = (blocks.element(doc, index, 0, row + 1) as HTMLTableElement).rows[row]!
  element.contentEditable = 'false'
  return element
}

function gapWidget(at: number, page: number, toDOM: () => HTMLElement, cell = 0): Decoration {
  return Decoration.widget(
    at,
    () => {
      const element = toDOM()
      element.dataset.page = String(page)
      return element
    },
    { side: -1, key: `page-${page}-${cell}`, ignoreSelection: true, stopEvent: () => true, marks: [] },
  )
}

function make(name: string): HTMLElement {
  const element = document.createElement(name)
  element.className = 'page-gap'
  element.contentEditable = 'false'
  return element
}
