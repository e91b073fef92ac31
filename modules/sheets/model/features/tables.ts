import type { CellArea, WorkbookTableAdd, WorksheetTable } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import type { Follower } from '../steps'
import { columnFollower, conditionsNow, type FilterConditions } from './filters'

export interface SheetTable extends WorksheetTable {
  /** The description of a table that no save has written yet. */
  added?: Pick<WorkbookTableAdd, 'name' | 'columnNames' | 'style' | 'bandedRows'>
  /** One of the file has taken in more rows, or has named a new column. */
  hasNewRange?: true
  /** One of the file that was moved: the sheet that has it there, and which of its columns each was. */
  moved?: { homeId: string; columns: readonly (number | null)[] }
  /** The conditions of its filter, once the user has changed it. */
  conditions?: FilterConditions
}

export const TABLES: Feature<readonly SheetTable[]> = {
  inFile: ({ record }) => record.tables,
  follow: (tables, follower) =>
    tables.flatMap(table => {
      const range = follower.area(table.range)
      if (!range) return []
      const { columns, added, conditions, filterColumns, moved } = table
      const name = table.name === undefined ? undefined : follower.table(table.name)
      const names = columns && columnsNow(columns, '', table.range, range, follower)
      const filteredNow = columnFollower(table.range, range, follower)
      const totals = totalsOf(table)
      return {
        ...table,
        ...(totals && !follower.area(totals) && { totalsRowCount: 0 }),
        ...(name !== undefined && { name }),
        range,
        columns: names,
        ...(moved && { moved: { ...moved, columns: columnsNow(moved.columns, null, table.range, range, follower) } }),
        ...(added && { added: { ...added, ...(name !== undefined && { name }), ...(names && { columnNames: names }) } }),
        ...(conditions && { conditions: conditionsNow(conditions, filteredNow) }),
        ...(filterColumns && { filterColumns: filteredNow(filterColumns) }),
      }
    }),
  save(tables, was, sheetId, { tableAdditions, tableRanges, tableMoves, tableRemovals }) {
    for (const table of tables) {
      const { added, hasNewRange, moved, range, name } = table
      if (added) tableAdditions.push({ sheetId, area: range, ...added })
      else if (moved && name !== undefined) {
        const columns = Array.from({ length: range.endColumn - range.startColumn + 1 }, (_, at) => moved.columns[at] ?? null)
        tableMoves.push({ sheetId, name, area: range, columns, hasTotals: totalsOf(table) !== undefined })
      } else if (hasNewRange && name !== undefined) tableRanges.push({ name, area: range })
    }
    // Those that stand on another sheet by now are told there, too.
    tableRemovals.push(...was.flatMap(({ name }) => (name === undefined || tables.some(table => table.name === name) ? [] : name)))
  },
}

/** On a copy of its sheet. What the file has on another one is new there. */
export function copiedTable(table: SheetTable, homeId: string, copyId: string): SheetTable {
  const { moved, name, columns, range, showRowStripes } = table
  if (!moved || name === undefined) return table
  if (moved.homeId === homeId) return { ...table, moved: { ...moved, homeId: copyId } }
  const { moved: _, hasNewRange: __, ...rest } = table
  const totals = totalsOf(table)
  return {
    ...rest,
    range: totals ? { ...range, endRow: totals.startRow - 1 } : range,
    totalsRowCount: 0,
    added: { name, columnNames: [...(columns ?? [])], bandedRows: showRowStripes },
  }
}

/** What is told of each column. `ofNew`: they have no name yet, for one, which a save takes from the header cell. */
function columnsNow<T>(told: readonly T[], ofNew: T, before: CellArea, now: CellArea, { area }: Follower): T[] {
  const moved = Array.from({ length: now.endColumn - now.startColumn + 1 }, () => ofNew)
  for (const [at, one] of told.entries()) {
    const column = before.startColumn + at
    const place = area({ ...before, startColumn: column, endColumn: column })
    if (place) moved[place.startColumn - now.startColumn] = one
  }
  return moved
}

/** The table as it is somewhere else, whole. `inFile` are those of its sheet there, after `follower`. */
export function movedTable(
  table: SheetTable,
  range: CellArea,
  homeId: string,
  inFile: readonly SheetTable[],
  follower: Follower,
): SheetTable {
  const { added, moved } = table
  const was = inFile.find(({ name }) => name !== undefined && follower.table(name) === table.name)
  if (added || moved || !was) return { ...table, range }
  const columns = Array.from({ length: was.range.endColumn - was.range.startColumn + 1 }, (_, at) => at)
  return { ...table, range, moved: { homeId, columns: columnsNow<number | null>(columns, null, was.range, table.range, follower) } }
}

export function totalsOf({ range, totalsRowCount = 0 }: WorksheetTable): CellArea | undefined {
  return totalsRowCount > 0 ? { ...range, startRow: range.endRow - totalsRowCount + 1 } : undefined
}

/** Totals are never hidden. */
export function filteredRange({ range, totalsRowCount = 0 }: SheetTable): CellArea {
  return { ...range, endRow: range.endRow - totalsRowCount }
}
