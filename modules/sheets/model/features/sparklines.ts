import type { WorksheetSparklineGroup } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

export interface SparklineGroup extends WorksheetSparklineGroup {
  /** No save has written it yet. */
  isNew?: true
}

export const SPARKLINES: Feature<readonly SparklineGroup[]> = {
  inFile: ({ record }) => record.sparklines,
  follow: (groups, follower) =>
    groups.flatMap(group => {
      const now = group.cells.map(({ cell, sourceRef }) => ({ cell: follower.marked(cell), sourceRef: follower.marked(sourceRef) }))
      const cells = now.filter(({ cell, sourceRef }) => !`${cell} ${sourceRef}`.includes('#REF!'))
      return cells.length > 0 ? { ...group, cells } : []
    }),
  save(groups, was, sheetId, { sparklineAdditions, sparklineRemovals }) {
    const kept = new Set(groups.filter(({ isNew }) => !isNew).flatMap(cellsOf))
    const gone = was.flatMap(cellsOf).filter(cell => !kept.has(cell))
    if (gone.length > 0) sparklineRemovals.push({ sheetId, cells: gone })
    for (const { isNew, type, color, cells } of groups)
      if (isNew) sparklineAdditions.push({ sheetId, type, cells, ...(color && { color }) })
  },
}

function cellsOf({ cells }: SparklineGroup): string[] {
  return cells.map(({ cell }) => cell)
}
