// Tables that go on over several pages: which rows a page may begin with, and the rows of one page as a table of their own.

import { Fragment, type Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { oncePerNode } from '../../model/once-per-node'

/** Of each cell in a row where it goes on. */
export type CellOffsets = readonly CellPlaces[]

/** From the start of the cell's content. Within a row of a table inside the cell each of its cells has a place, so there are several. */
export type CellPlaces = readonly number[]

const MANY_ROWS = 60
/** Some pages of text. */
const MUCH_TEXT = 30_000
/** More than fits on a page, as a rule. */
const ROWS_OF_A_PAGE = 40
const TEXT_OF_A_PAGE = 6000

/** The rows of such a table are shown one by one, as pages come near (see block-views.ts). */
export function isLong(table: Node): boolean {
  return table.childCount > MANY_ROWS || table.content.size > MUCH_TEXT
}

/** How many rows to begin with when a page is to be filled from this one on. */
export function rowsOfPage(table: Node, from: number): number {
  let size = 0
  let row = from
  while (row < table.childCount && row - from < ROWS_OF_A_PAGE && size < TEXT_OF_A_PAGE) size += table.child(row++).nodeSize
  return Math.max(1, row - from)
}

/** Rows at the top of the table that it repeats on every page. */
export function headerRows(table: Node): number {
  const count = table.children.findIndex(row => !row.attrs.isHeader)
  return Math.max(0, count)
}

/** The row may not go on on the next page. */
export function staysWhole({ attrs: { cantSplit, isExactHeight } }: Node): boolean {
  return cantSplit || isExactHeight
}

/** A merged cell reaches into the row from above. */
export function isCrossed(table: Node, row: number): boolean {
  return crossedRows(table).has(row)
}

/** Merged cells that reach into a row from above: their places in the table, and how many columns they take of the row. */
export function cellsFromAbove(table: Node, row: number): { at: number; columns: number }[] {
  if (!isCrossed(table, row)) return []
  const map = TableMap.get(table)
  const cells = new Set(map.map.slice(row * map.width, (row + 1) * map.width))
  return [...cells].flatMap(at => {
    const { left, top, right } = map.findCell(at)
    return top < row ? [{ at, columns: right - left }] : []
  })
}

/** One of those that stand in a row, from the left: also merged ones that reach into it from above. */
export interface RowCell {
  cell: Node
  /** Where its content begins, from the start of the table's. */
  at: number
  /** Where it is among the cells of the table. */
  row: number
  index: number
}

export function cellsIn(table: Node, row: number): RowCell[] {
  const map = TableMap.get(table)
  const places = new Set(map.map.slice(row * map.width, (row + 1) * map.width))
  return [...places].flatMap(at => {
    const place = table.resolve(at)
    // Rows may have fewer columns than the table.
    return at === 0 ? [] : [{ cell: place.nodeAfter!, at: at + 1, row: place.index(0), index: place.index(1) }]
  })
}

/** The row with all of them. */
export function fullRow(table: Node, row: number): Node {
  if (!isCrossed(table, row)) return table.child(row)
  const cells = cellsIn(table, row).map(({ cell, row: top }) => {
    if (top === row) return cell
    const { rowspan, model } = cell.attrs
    // The cell's line stands above the row where it began.
    const borders = { ...model.borders, top: { style: 'none' } }
    return cell.type.create({ ...cell.attrs, rowspan: top + rowspan - row, model: { ...model, borders } }, cell.content)
  })
  return table.child(row).copy(Fragment.from(cells))
}

/** What of its cells stands above a row that begins a page: merged ones have all of their text there, unless it goes on. */
export function offsetsAbove(table: Node, row: number): CellOffsets {
  return cellsIn(table, row).map(({ cell, row: top }) => [top < row ? cell.content.size : 0])
}

/** More than so many letters are left of a cell of the row that goes on. One with cells that reach further down is none by itself. */
export function isLongRow(table: Node, row: number, cells: CellOffsets, letters: number): boolean {
  const { children } = fullRow(table, row)
  const isAlone = children.every(({ attrs }) => attrs.rowspan === 1)
  return isAlone && children.some((cell, index) => cell.content.size - (cells[index]?.[0] ?? 0) > letters)
}

/** What the cells in a row hold, in a table that shows its rows from `from` on. */
export function cellElements(rows: readonly HTMLTableRowElement[], table: Node, from: number, row: number): (Element | undefined)[] {
  const first = cellsIn(table, from)
  return cellsIn(table, row).map(({ at, row: top, index }) => {
    const cell = top > from ? rows[top - from]?.cells[index] : rows[0]?.cells[first.findIndex(one => one.at === at)]
    return cell?.firstElementChild ?? undefined
  })
}

const crossedRows = oncePerNode((table): ReadonlySet<number> => {
  const rows = new Set<number>()
  table.forEach((row, _, index) =>
    row.forEach(({ attrs }) => {
      for (let below = 1; below < attrs.rowspan; below++) rows.add(index + below)
    }),
  )
  return rows
})
