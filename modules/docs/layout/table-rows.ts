// Tables that go on over several pages: which rows a page may begin with, and the rows of one page as a table of their own.

import { Fragment, type Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import { restOfRow, type CellOffsets } from './split-rows'

const MANY_ROWS = 60
/** Some pages of text. */
const MUCH_TEXT = 30_000
/** More than fits on a page, as a rule. */
const ROWS_OF_A_PAGE = 40
const TEXT_OF_A_PAGE = 6000

const crossed = new WeakMap<Node, ReadonlySet<number>>()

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

/** Rows that the document keeps whole, and those with merged cells, only break when they are higher than a page. */
export function mayBreak(table: Node, row: number): boolean {
  return !table.child(row).attrs.cantSplit && !isCrossed(table, row) && !isCrossed(table, row + 1)
}

/**
 * The rows below the repeated ones. Cells that reach into the first row from above are there with what is left of them, and so are those
 * of a row that began on an earlier page.
 */
export function tablePart(table: Node, from: number, to: number, cells?: CellOffsets): { table: Node; repeated: number } {
  const repeated = Math.min(from, headerRows(table))
  const rows = table.children.slice(from, to)
  if (rows[0] && cells) rows[0] = restOfRow(rows[0], cells)
  else if (rows[0] && crossedRows(table).has(from)) rows[0] = withCellsFromAbove(table, from)
  return { table: table.copy(Fragment.from([...table.children.slice(0, repeated), ...rows])), repeated }
}

function crossedRows(table: Node): ReadonlySet<number> {
  const known = crossed.get(table)
  if (known) return known
  const rows = new Set<number>()
  table.forEach((row, _, index) =>
    row.forEach(({ attrs }) => {
      for (let below = 1; below < attrs.rowspan; below++) rows.add(index + below)
    }),
  )
  crossed.set(table, rows)
  return rows
}

function withCellsFromAbove(table: Node, row: number): Node {
  const map = TableMap.get(table)
  const cells: Node[] = []
  for (let column = 0; column < map.width;) {
    const at = map.map[row * map.width + column]!
    const { top, right, bottom } = map.findCell(at)
    const cell = table.nodeAt(at)!
    const rest = cell.type.create({ ...cell.attrs, rowspan: bottom - row }, cell.type.schema.node('paragraph'))
    cells.push(top < row ? rest : cell)
    column = right
  }
  return table.child(row).copy(Fragment.from(cells))
}
