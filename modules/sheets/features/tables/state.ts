import type { CellArea, WorkbookTableAdd, WorksheetTable } from '../../../../main/xlsx/contract'
import type { Feature } from '../../model/feature'
import type { FilterConditions } from '../filters/state'

export interface SheetTable extends WorksheetTable {
  /** Of a table that no save has written yet. */
  added?: Pick<WorkbookTableAdd, 'name' | 'columnNames' | 'style' | 'bandedRows'>
  /** Of its filter, once the user has changed it. */
  conditions?: FilterConditions
}

export const TABLES: Feature<readonly SheetTable[]> = {
  inFile: ({ record }) => record.tables,
  follow: (tables, follower) =>
    tables.flatMap(table => {
      const range = follower.area(table.range)
      return range ? { ...table, range } : []
    }),
  save(tables, _, sheetId, { tableAdditions }) {
    for (const { added, range } of tables) if (added) tableAdditions.push({ sheetId, area: range, ...added })
  },
}

/** Totals are never hidden. */
export function filteredRange({ range, totalsRowCount = 0 }: SheetTable): CellArea {
  return { ...range, endRow: range.endRow - totalsRowCount }
}
