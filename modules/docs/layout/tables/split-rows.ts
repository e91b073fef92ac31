// Rows of tables that go on over several pages. Each cell breaks at a place of its own: offsets count from the start of its content.

import { Fragment, type Node } from 'prosemirror-model'
import { breaksInCell } from '../../look/table-css'
import { listsIn } from '../numbers/list-numbers'
import type { NextPage } from '../sheet-columns'
import { placeOnNext } from '../text-places'
import { fullRow, headerRows, isCrossed, offsetsAbove, type CellOffsets, type CellPlaces } from './table-rows'

/** What is left of a row from these places on, or of each cell its next `letters`. Each part of the row is as high as the file wants. */
function restOfRow(row: Node, offsets: CellOffsets, letters = Infinity): Node {
  const restOf = (cell: Node, index: number): Node => cell.copy(wholeBlocks(restOfCell(cell, offsets[index] ?? [0]), letters))
  return row.copy(Fragment.from(row.children.map(restOf)))
}

/** The rows below the repeated ones. Of the first row there is what does not stand on an earlier page, and no more than `letters` a cell. */
export function tablePart(table: Node, from: number, to: number, cells?: CellOffsets, letters?: number): { table: Node; repeated: number } {
  const repeated = Math.min(from, headerRows(table))
  const rows = [...table.children.slice(0, repeated), ...rowsFrom(table, from, to, cells, letters)]
  return { table: table.copy(Fragment.from(rows)), repeated }
}

function rowsFrom(table: Node, from: number, to: number, cells?: CellOffsets, letters?: number): Node[] {
  const rows = table.children.slice(from, to)
  if (rows[0] && (cells || isCrossed(table, from))) {
    rows[0] = restOfRow(fullRow(table, from), cells ?? offsetsAbove(table, from), letters)
  }
  return rows
}

function restOfCell(cell: Node, places: CellPlaces): Fragment {
  const { index, rows, inner } = cutOf(cell, places)
  if (rows === undefined) return cell.content.cut(places[0]!)
  const table = cell.child(index)
  const rest = table.copy(Fragment.from(rowsFrom(table, rows, Infinity, inner?.cells)))
  return Fragment.from([rest, ...cell.children.slice(index + 1)])
}

function wholeBlocks(content: Fragment, letters: number): Fragment {
  let size = 0
  for (let index = 0; index < content.childCount && size < letters; index++) size += content.child(index).nodeSize
  return content.cut(0, size)
}

/** The block in which a cell goes on: within its text, or within a row of its table. */
export interface Cut {
  index: number
  /** Where the block begins, from the start of the cell's content. */
  at: number
  text?: number
  /** Rows of the table that are done. */
  rows?: number
  inner?: { row: number; cells: CellOffsets }
}

export function cutOf(cell: Node, places: CellPlaces): Cut {
  const place = cell.resolve(places[0]!)
  const cut = { index: place.index(0), at: place.posAtIndex(place.index(0), 0) }
  if (place.depth === 0) return cut
  if (place.node(1).isTextblock) return { ...cut, text: place.parentOffset }
  const row = place.index(1)
  if (place.depth < 3) return { ...cut, rows: row }
  const { children } = place.node(2)
  const starts = children.map((_, index) => place.posAtIndex(index, 2) + 1)
  const cells = children.map(({ content }, index) => {
    const own = places.map(one => one - starts[index]!).filter(one => one >= 0 && one <= content.size)
    return own.length > 0 ? own : [index < place.index(2) ? content.size : 0]
  })
  return { ...cut, rows: row, inner: { row, cells } }
}

/** Something of the cell is still to come. */
export function isOpen(cell: Node, places: CellPlaces): boolean {
  return places.length > 1 || places[0]! < cell.content.size
}

/** Pages only go forward. */
export function areFurther(cells: CellOffsets, before: CellOffsets | undefined): boolean {
  return cells.some((places, index) => places.join() !== (before?.[index] ?? [0]).join())
}

/** The middle of a row that breaks may lie between two pages, so its texts begin at the top. */
export function alignTop(row: HTMLTableRowElement): void {
  for (const cell of row.cells) cell.style.verticalAlign = 'top'
}

/** Paragraphs that began on an earlier page have neither number nor first line. */
export function continueCells(row: HTMLTableRowElement, node: Node, offsets: CellOffsets): void {
  alignTop(row)
  node.children.forEach((cell, index) => {
    const { index: block, text, inner } = cutOf(cell, offsets[index] ?? [0])
    const element = row.cells[index]?.firstElementChild?.firstElementChild
    if (inner && element instanceof HTMLTableElement) continueCells(element.rows[0]!, cell.child(block).child(inner.row), inner.cells)
    if (text === undefined || !(element instanceof HTMLElement)) return
    element.style.textIndent = '0'
    element.style.marginTop = '0'
    delete element.dataset.list
    delete element.dataset.marker
  })
}

/** Which list items of the row are still to come. */
export function listItemsLeft(row: Node, offsets: CellOffsets): boolean[] {
  return row.children.flatMap((cell, index) => {
    const { index: first, rows = 0, inner } = cutOf(cell, offsets[index] ?? [0])
    return cell.children.flatMap((block, at) => {
      if (at !== first || block.isTextblock) return itemsOf(block, at >= first)
      return block.children.flatMap((one, place) => (place === inner?.row ? listItemsLeft(one, inner.cells) : itemsOf(one, place >= rows)))
    })
  })
}

function itemsOf(node: Node, isLeft: boolean): boolean[] {
  return listsIn(node).map(() => isLeft)
}

/** Where the cells of a row go on after the page, each element showing what is left of its cell from `before` on. */
export function cellsOnNext(cells: readonly (Element | undefined)[], row: Node, before: CellOffsets, next: NextPage): CellOffsets {
  return row.children.map((cell, index) => cellOnNext(cells[index], cell, before[index]!, next))
}

function cellOnNext(element: Element | undefined, cell: Node, before: CellPlaces, next: NextPage): CellPlaces {
  const begun = cutOf(cell, before)
  let { at } = begun
  for (let index = begun.index; index < cell.childCount; index++) {
    const isFirst = index === begun.index
    const block = cell.child(index)
    const child = element?.children[index - begun.index]
    // What was left out for its length.
    if (element && !child) return isFirst ? before : [at]
    if (child instanceof HTMLElement && next.hasSomeOf(child)) {
      if (next.hasAllOf(child)) return isFirst ? before : [at]
      const places = block.isTextblock
        ? textOnNext(child, isFirst ? begun.text : 0, next)
        : tableOnNext(child as HTMLTableElement, block, isFirst ? begun : undefined, next)
      if (places) return places.map(place => at + 1 + place)
      // A table whose first row is too high goes to the next page, unless it begins this one.
      if (!isFirst) return [at]
    }
    at += block.nodeSize
  }
  return [cell.content.size]
}

function textOnNext(element: HTMLElement, before = 0, next: NextPage): CellPlaces | undefined {
  const place = placeOnNext(element, next)
  return place && [before + place.at]
}

/** Of a table inside a cell. One row stays where the table begins the page, however high it is, unless it can go on on the next one. */
function tableOnNext(element: HTMLTableElement, table: Node, begun: Cut | undefined, next: NextPage): CellPlaces | undefined {
  const rows = [...element.rows]
  const over = rows.findIndex(one => next.hasSomeOf(one))
  const first = begun?.rows ?? 0
  const startOf = (row: number): number => table.resolve(0).posAtIndex(row)
  let done = over
  if (over >= 0 && breaksInCell(table.child(first + over)) && !isCrossed(table, first + over) && !next.hasAllOf(rows[over]!)) {
    const row = table.child(first + over)
    const before = over === 0 && begun?.inner ? begun.inner.cells : row.children.map(() => [0])
    const cells = cellsOnNext(
      Array.from(rows[over]!.cells, cell => cell.firstElementChild ?? undefined),
      row,
      before,
      next,
    )
    if (areFurther(cells, before)) {
      if (cells.some((places, index) => isOpen(row.child(index), places)))
        return placesInRow(row, cells).map(at => startOf(first + over) + 1 + at)
      done = over + 1
    }
  }
  const row = Math.max(begun ? 1 : 0, done)
  return row > 0 && first + row < table.childCount ? [startOf(first + row)] : undefined
}

function placesInRow(row: Node, cells: CellOffsets): CellPlaces {
  return cells.flatMap((places, index) => places.map(place => row.resolve(0).posAtIndex(index) + 1 + place))
}
