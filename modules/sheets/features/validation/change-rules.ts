// Changes of a sheet's validation. A cell has one rule, so a new one takes its cells from all others.

import type { CellArea, DataValidationRecord } from '../../../../main/xlsx/contract'
import { overlaps } from '../../editing/guard'
import { withRanges } from '../rule-ranges'

type Rules = readonly DataValidationRecord[]

/** `old` is the rule that becomes `next`; missing for a new one. */
export function withRule(rules: Rules, old: DataValidationRecord | undefined, next: DataValidationRecord): Rules {
  return [
    ...withoutRule(
      rules.filter(rule => rule !== old),
      next.ranges,
    ),
    next,
  ]
}

export function withoutRule(rules: Rules, cells: readonly CellArea[]): Rules {
  return rules.flatMap(rule => {
    const ranges = cells.reduce<CellArea[]>((left, area) => left.flatMap(range => without(range, area)), rule.ranges)
    return ranges.length > 0 ? withRanges(rule, ranges) : []
  })
}

/** What is left above, beside and below. */
function without(range: CellArea, area: CellArea): CellArea[] {
  if (!overlaps(range, area)) return [range]
  const [startRow, endRow] = [Math.max(range.startRow, area.startRow), Math.min(range.endRow, area.endRow)]
  const pieces = [
    { ...range, endRow: area.startRow - 1 },
    { ...range, startRow, endRow, endColumn: area.startColumn - 1 },
    { ...range, startRow, endRow, startColumn: area.endColumn + 1 },
    { ...range, startRow: area.endRow + 1 },
  ]
  return pieces.filter(piece => piece.startRow <= piece.endRow && piece.startColumn <= piece.endColumn)
}
