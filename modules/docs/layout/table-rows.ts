// Tables that go on over several pages: which rows a page may begin with, and the rows of one page as a table of their own.

import { Fragment, type Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'

/** More rows than this are shown one by one, as pages come near (see block-views.ts). */
export const MANY_ROWS = 60

const crossed = new WeakMap<Node, ReadonlySet<number>>()

/** Rows at the top of the table that it repeats on every page. */
export function headerRows(table: Node): number {
  const count = table.children.findIndex(row => !row.attrs.isHeader)
  return Math.max(0, count)
}

/** The last row up to `wanted` that no merged cell reaches into from above; `wanted` itself when there is none after `first`. */
export function rowToBegin(table: Node, wanted: number, first: number): number {
  const rows = crossedRows(table)
  for (let row = wanted; row > first; row--) if (!rows.has(row)) return row
  return wanted
}

/** The rows below the repeated ones. Cells that reach into the first row from above are there with what is left of them. */
export function tablePart(table: Node, from: number, to: number): { table: Node; repeated: number } {
  const repeated = from > 0 ? Math.min(from, headerRows(table)) : 0
  const rows = table.children.slice(from, to)
  if (rows[0] && crossedRows(table).has(from)) rows[0] = withCellsFromAbove(table, from)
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
