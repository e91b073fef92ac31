// The lines between the rows of a table take room, each as much as the widest of its parts, and the texts of all cells keep clear of it.
// The browser gives every cell room for its own lines only, and whole pixels at that: the difference goes above and below its text.

import type { Node } from 'prosemirror-model'
import { TableMap } from 'prosemirror-tables'
import type { BorderLine } from '../../../../main/docx'
import { round } from '../../look/css'
import { type CellFields, drawnPx, lineWidthPx, type TableFields } from '../../look/table-css'
import { oncePerNode } from '../../model/once-per-node'
import { isCrossed } from './table-rows'

export interface RowLines {
  abovePx: number
  belowPx: number
  css: string
  /** The lines of cells whose own ones are others than those of the most, by their place in the row. */
  cells: ReadonlyMap<number, string>
}

/** Above and below a cell, in pixels. */
interface CellLines {
  above: number
  below: number
  /** Index after the last row that it reaches into. */
  end: number
  /** Lines that its place among the row's elements does not tell, where merged cells stand beside it or it reaches down. */
  edges: string
}

const NO_LINE: BorderLine = { style: 'none' }
const NO_LINES = { top: NO_LINE, bottom: NO_LINE }

/** For each row of a table (see document.css). Where there is room between the cells, each has lines of its own. */
export const rowLines = oncePerNode((table): readonly RowLines[] => {
  if ((table.attrs.model as TableFields).cellSpacingTwips) return table.children.map((row, index) => ownLines(table, row, index))
  const rows = linesOfCells(table)
  const widest = [
    ...rows.map(cells => Math.max(0, ...cells.map(({ above }) => above))),
    Math.max(0, ...(rows.at(-1) ?? []).map(({ below }) => below)),
  ]
  return rows.map((cells, row): RowLines => {
    // Each row has half of the lines above and below it.
    const missing = (line: number, own: number): string => `${round((line - drawnPx(own)) / 2)}px`
    const rooms = cells.map(
      ({ above, below, end }) =>
        `--room-above:${missing(widest[row]!, above)};--room-below:${missing(widest[Math.min(end, rows.length)]!, below)}`,
    )
    const most = mostFrequent(rooms)
    const others = rooms.flatMap((room, cell) => {
      const css = (room === most ? '' : `${room};`) + cells[cell]!.edges
      return css ? [[cell, css] as const] : []
    })
    const [abovePx, belowPx] = [widest[row]!, widest[row + 1]!]
    // What a merged cell needs beyond its rows, the last of them gives: the browser takes it from those without a height.
    const height = isCrossed(table, row + 1) && !table.child(row).attrs.heightTwips ? 'height:1px;' : ''
    return { abovePx, belowPx, css: `${height}--lines:${round((abovePx + belowPx) / 2)}px;${most}`, cells: new Map(others) }
  })
})

/** Where there is room between the cells, of which the browser gives whole dots of the screen, too. */
function ownLines(table: Node, row: Node, index: number): RowLines {
  const { cellSpacingTwips = 0, borders = {} } = table.attrs.model as TableFields
  const gapPx = (2 * cellSpacingTwips) / 15
  const missingGap = gapPx - Math.floor(gapPx * devicePixelRatio) / devicePixelRatio
  const missing = (line: BorderLine | undefined): number => lineWidthPx(line) - drawnPx(lineWidthPx(line))
  const rooms = row.children.map(({ attrs }) => {
    const own = attrs.isGap ? NO_LINES : (attrs.model as CellFields).borders
    const top = missing(own?.top ?? (index === 0 ? borders.top : borders.insideH))
    const bottom = missing(own?.bottom ?? (index + attrs.rowspan >= table.childCount ? borders.bottom : borders.insideH))
    return `--room-above:${round(top + missingGap)}px;--room-below:${round(bottom)}px`
  })
  const most = mostFrequent(rooms)
  const others = rooms.flatMap((room, cell) => (room === most ? [] : [[cell, `${room};`] as const]))
  return { abovePx: 0, belowPx: 0, css: most, cells: new Map(others) }
}

/** The lines at the sides of a table that has these rows. */
export function sideLines({ attrs }: Node, rows: readonly Node[]): string {
  const { borders = {}, cellSpacingTwips } = attrs.model as TableFields
  if (cellSpacingTwips) return ''
  const half = (side: 'left' | 'right'): number => {
    const lines = rows.map(row => {
      const cell = side === 'left' ? row.firstChild : row.lastChild
      return cell && !cell.attrs.isGap ? lineWidthPx((cell.attrs.model as CellFields).borders?.[side] ?? borders[side]) : 0
    })
    return drawnPx(Math.max(0, ...lines)) / 2
  }
  return `--side:${half('left')}px;--sides:${half('left') + half('right')}px`
}

/** Neighbours share their line: the wider one of both is drawn. */
function linesOfCells(table: Node): CellLines[][] {
  const { borders = {} } = table.attrs.model as TableFields
  const { width } = TableMap.get(table)
  const rows: CellLines[][] = []
  /** By column, the last cell down to the present row. */
  const last: { lines: CellLines; bottom: number }[] = []
  table.forEach((row, _, index) => {
    const cells: CellLines[] = []
    let column = 0
    for (const { attrs } of row.children) {
      while ((last[column]?.lines.end ?? 0) > index) column++
      const end = index + attrs.rowspan
      const own = attrs.isGap ? NO_LINES : (attrs.model as CellFields).borders
      const top = lineWidthPx(own?.top ?? (index === 0 ? borders.top : borders.insideH))
      const bottom = lineWidthPx(own?.bottom ?? (end >= table.childCount ? borders.bottom : borders.insideH))
      const sides: NonNullable<CellFields['borders']> = attrs.isGap ? { left: NO_LINE, right: NO_LINE } : (own ?? {})
      const isFirst = cells.length === 0
      const isLast = cells.length === row.childCount - 1
      const edges = [
        isFirst && column > 0 && !sides.left && 'border-left:var(--inside-v);',
        isLast && column + attrs.colspan < width && !sides.right && 'border-right:var(--inside-v);',
        end > index + 1 && end >= table.childCount && !own?.bottom && 'border-bottom:var(--bottom);',
      ]
      const lines = { above: top, below: bottom, end, edges: edges.filter(Boolean).join('') }
      for (const next = column + attrs.colspan; column < next; column++) {
        const neighbour = last[column]
        const shared = Math.max(top, neighbour?.bottom ?? 0)
        lines.above = Math.max(lines.above, shared)
        if (neighbour) neighbour.lines.below = Math.max(neighbour.lines.below, shared)
        last[column] = { lines, bottom }
      }
      cells.push(lines)
    }
    rows.push(cells)
  })
  return rows
}

function mostFrequent(texts: readonly string[]): string {
  const counts = new Map<string, number>()
  for (const text of texts) counts.set(text, (counts.get(text) ?? 0) + 1)
  return [...counts].toSorted(([, a], [, b]) => b - a)[0]?.[0] ?? ''
}
