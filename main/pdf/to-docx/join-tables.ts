// A table that goes on over pages is one table, whose head stands on each of them by itself.

import type { IrPage, IrTable } from '../layout'
import { columnStarts, haveSameColumns, isHead, repeatsHead, spansOf } from '../rebuild'

/** What pages after the first hold of a table. */
export interface TableRest {
  parts: IrTable[]
  hasHead: boolean
}

/** Takes the later parts of tables from pages that only go on. Changes the pages. */
export function joinTables(pages: readonly IrPage[]): ReadonlyMap<IrTable, TableRest> {
  const rests = new Map<IrTable, TableRest>()
  let open: IrTable | undefined
  for (const page of pages) {
    const [next] = page.blocks
    const rest = open && rests.get(open)
    const isRest = page.flowsFromPrev && open && next?.kind === 'table' && goesOn(open, next, rest)
    if (isRest) {
      const hasHead = repeatsHead(open!, next)
      rests.set(open!, { parts: [...(rest?.parts ?? []), hasHead ? withoutHead(next) : next], hasHead })
      takeFrom(page, next)
    }
    const last = page.blocks.at(-1)
    if (last || !isRest) open = last?.kind === 'table' ? last : undefined
  }
  for (const [table, { parts }] of rests) alignColumns([table, ...parts])
  return rests
}

function goesOn(table: IrTable, next: IrTable, rest: TableRest | undefined): boolean {
  if (table.sepRule || next.sepRule || !haveSameColumns(table, next)) return false
  const hasHead = repeatsHead(table, next)
  return rest ? hasHead === rest.hasHead : hasHead || !isHead(next.rows[0])
}

function withoutHead(table: IrTable): IrTable {
  const [head, ...rows] = table.rows
  const y1 = Math.min(...head!.map(cell => cell.box.y0))
  return { ...table, rows, box: { ...table.box, y1 } }
}

function takeFrom(page: IrPage, table: IrTable): void {
  page.blocks = page.blocks.filter(block => block !== table)
  for (const column of page.sections!.flatMap(section => section.columns)) column.blocks = column.blocks.filter(block => block !== table)
}

/** Without rules the columns of each page are as wide as what is in them there. */
function alignColumns(parts: readonly IrTable[]): void {
  const [first] = parts
  if (first!.confidence === undefined) return
  const spans = parts.map(spansOf)
  const ends = first!.colWidthsPt.map((_, column) => Math.max(...spans.map(part => part[column]?.x1 ?? -Infinity)))
  const starts = first!.colWidthsPt.map((_, column) => Math.min(...spans.map(part => part[column]?.x0 ?? Infinity)))
  const x0 = Math.min(...parts.map(({ box }) => box.x0))
  const x1 = Math.max(...parts.map(({ box }) => box.x1))
  const edges = [x0, ...starts.slice(1).map((start, index) => (ends[index]! + start) / 2), x1]
  // A column without text, or texts that reach over each other.
  if (!edges.every((edge, index) => Number.isFinite(edge) && (index === 0 || edge > edges[index - 1]!))) return
  for (const part of parts) {
    part.colWidthsPt = edges.slice(1).map((edge, index) => edge - edges[index]!)
    part.box = { ...part.box, x0, x1 }
    for (const row of part.rows) {
      const columns = columnStarts(row)
      for (const [index, cell] of row.entries()) {
        const start = columns[index]!
        cell.box = { ...cell.box, x0: edges[start]!, x1: edges[start + Math.max(1, cell.gridSpan)]! }
      }
    }
  }
}
