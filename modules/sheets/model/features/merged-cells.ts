/*
 * Keeps the merged areas of a sheet in step with its cells and saves only how they differ from the
 * file.
 */
import type { CellArea } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'

export const MERGED_CELLS: Feature<readonly CellArea[]> = {
  inFile: ({ merges }) => merges,
  // One cell alone is not merged with anything.
  follow: (areas, follower) => follower.areas(areas).filter(area => area.startRow < area.endRow || area.startColumn < area.endColumn),
  save(areas, was, sheetId, { structuralOps }) {
    const [now, before] = [new Set(areas.map(keyOf)), new Set(was.map(keyOf))]
    // Unmerging goes first: if A1:B1 has become A1:C1, the old area is taken apart before the new
    // one, which overlaps it, is merged.
    for (const range of was) if (!now.has(keyOf(range))) structuralOps.push({ kind: 'unmerge-cells', sheetId, range })
    for (const range of areas) if (!before.has(keyOf(range))) structuralOps.push({ kind: 'merge-cells', sheetId, range })
  },
}

function keyOf({ startRow, startColumn, endRow, endColumn }: CellArea): string {
  return `${startRow},${startColumn},${endRow},${endColumn}`
}
