// The columns of a sheet: positions on its pages at which something begins.

import type { IrPage, IrTable, Rect } from '../layout'
import { partedText, repeatsHead } from '../rebuild'
import { tablesOf } from './page-groups'

const SAME_PT = 1.5
/** A text that begins or ends so near beside a table stands over it: cells keep their words off their edges. */
const BESIDE_PT = 12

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

/**
 * What begins nearly at one place shares a column, but for the edges of one table: no two of its cells may have one place. What stands above a
 * table and below it takes its columns, texts as well as single rows: cells that are merged because of a title can neither be sorted nor
 * filtered.
 */
export function planColumnSlots(pages: readonly IrPage[], bounds: TableBounds): ColumnSlots {
  const texts = pages
    .flatMap(({ blocks, footnotes = [] }) => [
      // Rules have no lines.
      ...blocks.filter(block => block.kind === 'text').filter(({ lines }) => lines.length > 0),
      ...footnotes.flatMap(note => note.blocks),
    ])
    .flatMap(partedText)
    .map(({ box }) => box)
  const tables = [...new Set([...bounds.values()].map(({ edges }) => edges))]
  const long = [...new Set([...bounds].flatMap(([{ rows }, { edges }]) => (rows.length > 1 ? [edges] : [])))]
  const longStarts = startsOf(slotsOf(texts, long))
  const fits = (edges: readonly number[]): boolean => new Set(edges.map(x => slotAt(x, longStarts))).size === edges.length
  const slots = slotsOf(
    texts,
    tables.filter(edges => long.includes(edges) || !fits(edges)),
  )
  const starts = startsOf(slots)
  for (const x of [...tables.flat(), ...texts.map(({ x0 }) => x0)]) if (!slots.has(x)) slots.set(x, slotAt(x, starts))
  return slots
}

function slotAt(x: number, starts: readonly number[]): number {
  return Math.max(
    0,
    starts.findLastIndex(start => start <= x + SAME_PT),
  )
}

/** Of tables, and of texts beside them. */
function slotsOf(texts: readonly Rect[], tables: readonly (readonly number[])[]): Map<number, number> {
  const [left, end] = [Math.min(...tables.map(edges => edges[0]!)) - BESIDE_PT, Math.max(...tables.map(edges => edges.at(-1)!))]
  const besideTables = texts.map(({ x0 }) => x0).filter(x => x < left || x >= end)
  // Long texts end with the page's content, so that is where a column ends as well.
  const right = Math.max(...texts.map(({ x1 }) => x1))
  const positions = [
    ...[...besideTables, ...(texts.length > 0 && right > end + BESIDE_PT ? [right] : [])].map(x => ({ x, edges: undefined })),
    ...tables.flatMap(edges => edges.map(x => ({ x, edges }))),
  ].toSorted((a, b) => a.x - b.x)
  const slots = new Map<number, number>()
  let column = -1
  let from = -Infinity
  let found = new Set<readonly number[]>()
  for (const { x, edges } of positions) {
    if (!slots.has(x)) {
      if (x - from > SAME_PT || (edges && found.has(edges))) {
        column++
        from = x
        found = new Set()
      }
      slots.set(x, column)
    }
    if (edges) found.add(edges)
  }
  return slots
}

/** The last column that a text reaches into. */
export function lastColumnUnder({ x0, x1 }: Rect, slots: ColumnSlots): number {
  const starts = startsOf(slots)
  const beyond = starts.findIndex(start => start >= x1 - SAME_PT)
  return Math.max(slots.get(x0)!, (beyond < 0 ? starts.length - 1 : beyond) - 1)
}

/** From where each column begins to where the next does; the last has none. */
export function slotWidthsPt(slots: ColumnSlots): number[] {
  const starts = startsOf(slots)
  return starts.slice(1).map((start, index) => start - starts[index]!)
}

/** Texts inside of a column come behind its edges. */
function startsOf(slots: ColumnSlots): number[] {
  const starts: number[] = []
  for (const [x, column] of slots) starts[column] ??= x
  return starts
}

function edgesOf({ box, colWidthsPt }: IrTable): number[] {
  const edges = [box.x0]
  for (const width of colWidthsPt) edges.push(edges.at(-1)! + width)
  return edges
}
