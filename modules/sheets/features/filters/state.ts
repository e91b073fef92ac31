import type { CellArea, FilterColumnState } from '../../../../main/xlsx/contract'
import type { Feature } from '../../model/feature'

export interface SheetFilter {
  /** The header row comes first. */
  range: CellArea
  /** Missing for a filter of the file, whose conditions nobody tells: its hidden rows stay until the first new condition. */
  conditions?: FilterConditions
}

export interface FilterConditions {
  columns: readonly FilterColumnState[]
  /** By the ids of rows. */
  hiddenRows: ReadonlySet<number>
}

export const FILTER: Feature<SheetFilter | null> = {
  inFile: ({ autoFilter }) => autoFilter && { range: autoFilter },
  follow(filter, follower) {
    const range = filter && follower.area(filter.range)
    return range ? { ...filter, range } : null
  },
  // The rows come from `save-request`, which knows where they are now.
  save: () => undefined,
}
