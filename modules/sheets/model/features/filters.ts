import type { CellArea, FilterColumnState } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import type { Follower } from '../steps'

export interface SheetFilter {
  /** The header row comes first. */
  range: CellArea
  /** Missing for a filter of the file: its hidden rows stay until the first new condition. */
  conditions?: FilterConditions
  /** What the file tells of its conditions. */
  storedColumns?: readonly FilterColumnState[]
}

export interface FilterConditions {
  columns: readonly FilterColumnState[]
  /** By the ids of rows. */
  hiddenRows: ReadonlySet<number>
  /** The ones that stay hidden as long as there are columns of which only the file knows what they show. */
  keptRows?: ReadonlySet<number>
}

export const FILTER: Feature<SheetFilter | null> = {
  inFile: ({ autoFilter, filterColumns }) => autoFilter && { range: autoFilter, ...(filterColumns && { storedColumns: filterColumns }) },
  follow(filter, follower) {
    const range = filter && follower.area(filter.range)
    if (!range) return null
    const { conditions, storedColumns } = filter
    const columnsNow = columnFollower(filter.range, range, follower)
    return {
      range,
      ...(conditions && { conditions: conditionsNow(conditions, columnsNow) }),
      ...(storedColumns && { storedColumns: columnsNow(storedColumns) }),
    }
  },
  // The rows come from `save-request`, which knows where they are now.
  save: () => undefined,
}

type ColumnFollower = (columns: readonly FilterColumnState[]) => FilterColumnState[]

/** Conditions count their columns from the first of the range. */
export function columnFollower(before: CellArea, now: CellArea, { area }: Follower): ColumnFollower {
  return columns =>
    columns.flatMap(column => {
      const at = before.startColumn + column.colId
      const place = area({ ...before, startColumn: at, endColumn: at })
      const isInside = place && place.startColumn >= now.startColumn && place.endColumn <= now.endColumn
      return isInside ? { ...column, colId: place.startColumn - now.startColumn } : []
    })
}

/** Without its last column, a filter shows all rows. */
export function conditionsNow(conditions: FilterConditions, columnsNow: ColumnFollower): FilterConditions {
  const columns = columnsNow(conditions.columns)
  return columns.length > 0 ? { ...conditions, columns } : { columns, hiddenRows: new Set() }
}
