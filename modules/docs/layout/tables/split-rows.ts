// Rows of tables that go on over several pages. Each cell breaks at a place of its own: offsets count from the start of its content.

import { Fragment, type Node } from 'prosemirror-model'
import { breaksInCell } from '../../look/table-css'
import type { NextPage } from '../sheet-columns'
import { placeOnNext } from '../text-places'

export type CellOffsets = readonly number[]

/** What is left of a row from these places on, or of each cell its next `letters`. Each part of the row is as high as the file wants. */
export function restOfRow(row: Node, offsets: CellOffsets, letters = Infinity): Node {
  const restOf = (cell: Node, index: number): Node => cell.copy(wholeBlocks(cell.content.cut(offsets[index] ?? 0), letters))
  return row.copy(Fragment.from(row.children.map(restOf)))
}

function wholeBlocks(content: Fragment, letters: number): Fragment {
  let size = 0
  for (let index = 0; index < content.childCount && size < letters; index++) size += content.child(index).nodeSize
  return content.cut(0, size)
}

/** The middle of a row that breaks may lie between two pages, so its texts begin at the top. */
export function alignTop(row: HTMLTableRowElement): void {
  for (const cell of row.cells) cell.style.verticalAlign = 'top'
}

/** Paragraphs that began on an earlier page have neither number nor first line. */
export function continueCells(row: HTMLTableRowElement, node: Node, offsets: CellOffsets): void {
  alignTop(row)
  node.children.forEach((cell, index) => {
    if (!isInText(cell, offsets[index] ?? 0)) return
    const paragraph = row.cells[index]?.firstElementChild?.querySelector('p')
    if (!(paragraph instanceof HTMLElement)) return
    paragraph.style.textIndent = '0'
    paragraph.style.marginTop = '0'
    delete paragraph.dataset.list
    delete paragraph.dataset.marker
  })
}

/** Which list items of the row are still to come. */
export function listItemsLeft(row: Node, offsets: CellOffsets): boolean[] {
  const items: boolean[] = []
  row.children.forEach((cell, index) =>
    cell.descendants((node, at) => {
      if (node.attrs.list) items.push(at + node.nodeSize > (offsets[index] ?? 0))
      return !node.isTextblock
    }),
  )
  return items
}

/** Where the cells of a row go on after the page, each element showing what is left of its cell from `before` on. */
export function cellsOnNext(cells: readonly (Element | undefined)[], row: Node, before: CellOffsets, next: NextPage): CellOffsets {
  return row.children.map((cell, index) => {
    const start = before[index]!
    let at = start - cell.resolve(start).depth
    for (const [child, block] of cell.content.cut(start).content.entries()) {
      const element = cells[index]?.children[child]
      // What was left out for its length.
      if (cells[index] && !element) return Math.max(at, start)
      if (element instanceof HTMLElement && next.hasSomeOf(element)) {
        if (next.hasAllOf(element)) return Math.max(at, start)
        const offset = block.isTextblock ? placeOnNext(element, next)?.at : innerRowOnNext(element, block, at <= start, next)
        if (offset !== undefined) return at + 1 + offset
        // A table whose first row is too high goes to the next page, unless it begins this one.
        if (at > start) return at
      }
      at += block.nodeSize
    }
    return cell.content.size
  })
}

/** Of a table inside a cell. One row stays where the table begins the page, however high it is, unless it can go on on the next one. */
function innerRowOnNext(element: HTMLElement, table: Node, isFirst: boolean, next: NextPage): number | undefined {
  const rows = [...(element as HTMLTableElement).rows]
  const over = rows.findIndex(one => next.hasSomeOf(one))
  const inside = over < 0 ? undefined : insideRowOnNext(rows[over]!, table.child(over), next)
  if (inside !== undefined && inside < table.child(over).content.size) return table.resolve(0).posAtIndex(over) + 1 + inside
  const row = Math.max(isFirst ? 1 : 0, inside === undefined ? over : over + 1)
  return row > 0 && row < table.childCount ? table.resolve(0).posAtIndex(row) : undefined
}

function insideRowOnNext(element: HTMLTableRowElement, row: Node, next: NextPage): number | undefined {
  if (!breaksInCell(row) || next.hasAllOf(element)) return undefined
  const [place] = cellsOnNext([element.cells[0]!.firstElementChild ?? undefined], row, [0], next)
  if (place === 0) return undefined
  return place! < row.firstChild!.content.size ? 1 + place! : row.content.size
}

function isInText(cell: Node, offset: number): boolean {
  return offset > 0 && offset < cell.content.size && cell.resolve(offset).parent.isTextblock
}
