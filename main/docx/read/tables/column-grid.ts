// The columns of a table: as its grid says, as its cells say, and one grid that fits rows whose cells do not line up.

import { attrsOf, childrenThroughSdt, findChild, findChildren, integerOf, type XNode } from '../../../office-graphics/xml'
import type { TableCellModel } from '../../model'

/** Two cell edges that lie as close as this are one. */
const GRID_SNAP_TOL = 20
const MAX_GRID_COLUMNS = 96
/** Far more than any application allows. A span decides how much is done for a cell, and a file may claim any. */
const MAX_SPAN = 1000

export interface RowEdges {
  /** Columns that the row skips before and after its cells. */
  before: number
  after: number
  wBefore?: number
  wAfter?: number
}

/** A row while the table is read. */
export interface ReadRow {
  cells: TableCellModel[]
  /** In twips, nothing where the cell does not say. */
  widths: (number | undefined)[]
}

/** Nothing for a width that is no positive number of twips. */
export function dxaWidthOf(element: XNode | undefined): number | undefined {
  const { 'w:type': type = 'dxa', 'w:w': width } = attrsOf(element ?? {})
  const twips = Number(width)
  return type === 'dxa' && twips > 0 && Number.isFinite(twips) ? twips : undefined
}

/** Some writers leave several widths in a cell; the last one counts. */
export function cellWidthOf(cell: XNode): number | undefined {
  return dxaWidthOf(findChildren(findChild(cell, 'w:tcPr') ?? {}, 'w:tcW').at(-1))
}

export function spanOf(element: XNode | undefined): number {
  return Math.min(MAX_SPAN, Math.max(0, integerOf(attrsOf(element ?? {})['w:val']) ?? 0))
}

/** The widths of the table's grid; nothing when they add up to nothing. */
export function gridWidthsOf(table: XNode): number[] | undefined {
  const widths = findChildren(findChild(table, 'w:tblGrid') ?? {}, 'w:gridCol').map(column => Number(attrsOf(column)['w:w']) || 0)
  return sum(widths) > 0 ? widths : undefined
}

export function rowGridEdges(row: XNode): RowEdges {
  const properties = findChild(row, 'w:trPr') ?? {}
  return {
    before: spanOf(findChild(properties, 'w:gridBefore')),
    after: spanOf(findChild(properties, 'w:gridAfter')),
    wBefore: dxaWidthOf(findChild(properties, 'w:wBefore')),
    wAfter: dxaWidthOf(findChild(properties, 'w:wAfter')),
  }
}

/** Column widths by the cells that cover one column each; nothing unless every column has such a cell. */
export function tcwColumnWidths(table: XNode): number[] | undefined {
  const widths = new Map<number, number>()
  let count = 0
  for (const row of childrenThroughSdt(table, 'w:tr')) {
    const { before, after } = rowGridEdges(row)
    let column = before
    for (const cell of childrenThroughSdt(row, 'w:tc')) {
      const span = Math.max(1, spanOf(findChild(findChild(cell, 'w:tcPr') ?? {}, 'w:gridSpan')))
      const width = cellWidthOf(cell)
      if (span === 1 && width) widths.set(column, Math.max(widths.get(column) ?? 0, width))
      column += span
    }
    count = Math.max(count, column + after)
  }
  return count > 0 && widths.size === count ? Array.from({ length: count }, (_, column) => widths.get(column)!) : undefined
}

/**
 * Gives the widths of one grid for all rows and sets the spans of their cells to it. Nothing, and no change, when the rows fit
 * the table's grid already or when no sensible grid fits them.
 */
export function reconcileGridColumns(rows: readonly ReadRow[], gridWidths: readonly number[] | undefined): number[] | undefined {
  const spanSums = rows.map(({ cells }) => sum(cells.map(cell => cell.colSpan ?? 1)))
  const expected = gridWidths?.length ?? largest(spanSums)
  if (spanSums.every(spans => spans === expected)) return undefined
  const edgesOfRows: number[][] = []
  for (const row of rows) {
    const edges = edgesOf(row, gridWidths ?? [])
    if (!edges) return undefined
    edgesOfRows.push(edges)
  }

  const columnEdges: number[] = []
  const columnOf = new Map<number, number>()
  for (const edge of edgesOfRows.flat().toSorted((a, b) => a - b)) {
    const last = columnEdges.at(-1)
    if (last === undefined || edge - last > GRID_SNAP_TOL) columnEdges.push(edge)
    columnOf.set(edge, columnEdges.length - 1)
  }
  if (columnEdges.length > MAX_GRID_COLUMNS) return undefined
  const spansOfRows = edgesOfRows.map(edges => edges.map((edge, index) => columnOf.get(edge)! - (columnOf.get(edges[index - 1]!) ?? -1)))
  if (spansOfRows.flat().some(span => span < 1)) return undefined

  rows.forEach(({ cells }, row) =>
    cells.forEach((cell, index) => {
      const span = spansOfRows[row]![index]!
      if (span > 1) cell.colSpan = span
      else delete cell.colSpan
    }),
  )
  return columnEdges.map((edge, index) => edge - (columnEdges[index - 1] ?? 0))
}

export function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}

export function largest(numbers: readonly number[]): number {
  return numbers.reduce((most, number) => Math.max(most, number), 0)
}

/** Where the row's cells end. A cell without a width is as wide as the columns that it covers. */
function edgesOf({ cells, widths }: ReadRow, gridWidths: readonly number[]): number[] | undefined {
  const edges: number[] = []
  let column = 0
  let edge = 0
  for (const [index, { colSpan = 1 }] of cells.entries()) {
    const width = widths[index] ?? sum(gridWidths.slice(column, column + colSpan))
    if (width <= 0) return undefined
    edge += width
    edges.push(edge)
    column += colSpan
  }
  return edges
}
