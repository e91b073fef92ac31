// The cells that a rule holds for. Its formulas count from the first of them, so they follow when that is another one.

import type { CellArea } from '../../../main/xlsx/contract'
import { movedFormula } from '../formula/references'
import type { Place } from '../model/steps'

export interface Rule {
  ranges: CellArea[]
  formulas: string[]
}

export function withRanges<Kind extends Rule>(rule: Kind, ranges: CellArea[]): Kind {
  const [from, to] = [firstCell(rule.ranges), firstCell(ranges)]
  return { ...rule, ranges, formulas: rule.formulas.map(formula => movedFormula(formula, from, to)) }
}

export function firstCell(ranges: readonly CellArea[]): Place {
  return { row: Math.min(...ranges.map(({ startRow }) => startRow)), column: Math.min(...ranges.map(({ startColumn }) => startColumn)) }
}
