import type { CellArea, WorkbookTableAdd, WorksheetTable } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import type { Follower } from '../steps'
import { columnFollower, conditionsNow, type FilterConditions } from './filters'

export interface SheetTable extends WorksheetTable {
  /** The description of a table that no save has written yet. */
  added?: Pick<WorkbookTableAdd, 'name' | 'columnNames' | 'style' | 'bandedRows'>
  /** One of the file has taken in more rows, was moved, or has named a new column. */
  hasNewRange?: true
  /** The conditions of its filter, once the user has changed it. */
  conditions?: FilterConditions
}

export const TABLES: Feature<readonly SheetTable[]> = {
  inFile: ({ record }) => record.tables,
  follow: (tables, follower) =>
    tables.flatMap(table => {
      const range = follower.area(table.range)
      if (!range) return []
      const { columns, added, conditions, filterColumns } = table
      const name = table.name === undefined ? undefined : follower.table(table.name)
      const names = columns && columnsNow(columns, table.range, range, follower)
      const filteredNow = columnFollower(table.range, range, follower)
      const totals = totalsOf(table)
      return {
        ...table,
        ...(totals && !follower.area(totals) && { totalsRowCount: 0 }),
        ...(name !== undefined && { name }),
        range,
        columns: names,
        ...(added && { added: { ...added, ...(name !== undefined && { name }), ...(names && { columnNames: names }) } }),
        ...(conditions && { conditions: conditionsNow(conditions, filteredNow) }),
        ...(filterColumns && { filterColumns: filteredNow(filterColumns) }),
      }
    }),
  save(tables, _, sheetId, { tableAdditions, tableRanges }) {
    for (const { added, hasNewRange, range, name } of tables) {
      if (added) tableAdditions.push({ sheetId, area: range, ...added })
      else if (hasNewRange && name !== undefined) tableRanges.push({ name, area: range })
    }
  },
}

/** New ones have no name yet: a save takes that of the header cell. */
function columnsNow(names: readonly string[], before: CellArea, now: CellArea, { area }: Follower): string[] {
  const moved = Array.from({ length: now.endColumn - now.startColumn + 1 }, () => '')
  for (const [at, name] of names.entries()) {
    const column = before.startColumn + at
    const place = area({ ...before, startColumn: column, endColumn: column })
    if (place) moved[place.startColumn - now.startColumn] = name
  }
  return moved
}

export function totalsOf({ range, totalsRowCount = 0 }: WorksheetTable): CellArea | undefined {
  return totalsRowCount > 0 ? { ...range, startRow: range.endRow - totalsRowCount + 1 } : undefined
}

/** Totals are never hidden. */
export function filteredRange({ range, totalsRowCount = 0 }: SheetTable): CellArea {
  return { ...range, endRow: range.endRow - totalsRowCount }
}
