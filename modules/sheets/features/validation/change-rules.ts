// Changes of a sheet's validation. A cell has one rule, so a new one takes its cells from all others.

import type { CellArea, DataValidationRecord } from '../../../../main/xlsx/contract'
import { partsOutside } from '../../../../main/xlsx/package'
import { withRanges } from '../../editing/rule-ranges'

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
    const ranges = cells.reduce<CellArea[]>((left, area) => left.flatMap(range => partsOutside(range, area)), rule.ranges)
    return ranges.length > 0 ? withRanges(rule, ranges) : []
  })
}
