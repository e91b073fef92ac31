import type { WorkbookPivotAdd, WorkbookSaveRequest, WorksheetPivotTable } from '../../../../main/xlsx/contract'
import type { Feature } from '../../model/feature'

export interface SheetPivot {
  /** The pivot table of the file; missing for a new one. */
  record?: WorksheetPivotTable
  /** Of a new pivot table. */
  added?: Omit<WorkbookPivotAdd, 'sheetId'>
  /** Of one whose output was computed anew. */
  update?: Omit<WorkbookSaveRequest['pivotRefreshUpdates'][number], 'sheetId'>
}

export const PIVOT_TABLES: Feature<readonly SheetPivot[]> = {
  inFile: ({ record }) => record.pivotTables.map(pivot => ({ record: pivot })),
  follow: (pivots, follower) =>
    pivots.map(pivot =>
      pivot.record ? { ...pivot, record: { ...pivot.record, outputRef: follower.formula(pivot.record.outputRef) } } : pivot,
    ),
  save(pivots, _, sheetId, { pivotAdditions, pivotRefreshUpdates }) {
    for (const { added, update } of pivots) {
      if (added) pivotAdditions.push({ sheetId, ...added })
      if (update) pivotRefreshUpdates.push({ sheetId, ...update })
    }
  },
}
