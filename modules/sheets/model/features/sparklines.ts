import type { WorksheetSparklineGroup } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

export interface SparklineGroup extends WorksheetSparklineGroup {
  /** No save has written it yet. */
  isNew?: true
}

export const SPARKLINES: Feature<readonly SparklineGroup[]> = {
  inFile: ({ record }) => record.sparklines,
  follow: (groups, follower) =>
    groups.map(group => ({
      ...group,
      cells: group.cells.map(({ cell, sourceRef }) => ({ cell: follower.formula(cell), sourceRef: follower.formula(sourceRef) })),
    })),
  save(groups, _, sheetId, { sparklineAdditions }) {
    for (const { isNew, type, color, cells } of groups)
      if (isNew) sparklineAdditions.push({ sheetId, type, cells, ...(color && { color }) })
  },
}
