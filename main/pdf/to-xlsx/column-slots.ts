// The columns of a sheet: positions on its pages at which something begins.

import type { IrPage, IrTable, Rect } from '../layout'
import { partedText, repeatsHead } from '../rebuild'
import { tablesOf } from './page-groups'

const SAME_PT = 1.5

export interface PlacedTable {
  /** The edges of the table's columns, one more than there are. */
  edges: readonly number[]
  /** The table runs on from the page before, and stands where it began. */
  isContinued: boolean
  /** The table's head stands there already. */
  hasHeadAgain: boolean
}
export type TableBounds = ReadonlyMap<IrTable, PlacedTable>

/** By a position on the page, the column of the sheet. */
export type ColumnSlots = ReadonlyMap<number, number>

export function boundsOfTables(pages: readonly IrPage[]): TableBounds {
  const bounds = new Map<IrTable, PlacedTable>()
  let edges: readonly number[] = []
  let first: IrTable | undefined
  for (const [index, page] of pages.entries()) {
    for (const [at, table] of tablesOf(page).entries()) {
      const isContinued = index > 0 && at === 0
      if (!isContinued) {
        edges = edgesOf(table)
        first = table
      }
      bounds.set(table, { edges, isContinued, hasHeadAgain: isContinued && repeatsHead(first!, table) })
    }
  }
  return bounds
}

/** What begins nearly at one place shares a column, but for the edges of one table: no two of its cells may have one place. */
export function planColumnSlots(pages: readonly IrPage[], bounds: TableBounds): ColumnSlots {
  const all = pages.flatMap(({ blocks, footnotes = [] }) => [
    // Rules have no lines.
    ...blocks.filter(block => block.kind === 'text').filter(({ lines }) => lines.length > 0),
    ...footnotes.flatMap(note => note.blocks),
  ])
  const texts = all.flatMap(partedText)
  // Long texts end with the page's content, so that is where a column ends as well.
  const right = Math.max(...texts.map(({ box }) => box.x1), ...[...bounds.values()].map(({ edges }) => edges.at(-1)!))
  const positions = [
    ...texts.map(({ box }) => ({ x: box.x0, edges: undefined })),
    ...(texts.length > 0 ? [{ x: right, edges: undefined }] : []),
    ...[...bounds.values()].flatMap(({ edges }) => edges.map(x => ({ x, edges }))),
  ].toSorted((a, b) => a.x - b.x)
  const slots = new Map<number, number>()
  let column = -1
  let from = -Infinity
  let tables = new Set<readonly number[]>()
  for (const { x, edges } of positions) {
    if (!slots.has(x)) {
      if (x - from > SAME_PT || (edges && tables.has(edges))) {
        column++
        from = x
        tables = new Set()
      }
      slots.set(x, column)
    }
    if (edges) tables.add(edges)
  }
  return slots
}

/** The last column that a text reaches into. */
export function lastColumnUnder({ x0, x1 }: Rect, slots: ColumnSlots): number {
  const beyond = [...slots].filter(([x]) => x >= x1 - SAME_PT).map(([, column]) => column)
  return Math.max(slots.get(x0)!, Math.min(...beyond) - 1)
}

/** From where each column begins to where the next does; the last has none. */
export function slotWidthsPt(slots: ColumnSlots): number[] {
  const starts: number[] = []
  for (const [x, column] of slots) starts[column] ??= x
  return starts.slice(1).map((start, index) => start - starts[index]!)
}

function edgesOf({ box, colWidthsPt }: IrTable): number[] {
  const edges = [box.x0]
  for (const width of colWidthsPt) edges.push(edges.at(-1)! + width)
  return edges
}
