// Whether a rule holds for a cell, and what it gives. What a rule must know of all its cells comes as `facts`.

import type { CellScalar } from '../../../../../main/xlsx/contract'
import type { FormatRule } from './format-rule'

/**
 * Gathered once for all cells of a rule. `holds` relies on `numbers` being sorted and on the keys
 * of `counts` being made by keyOf.
 */
export interface Facts {
  /** Ascending. */
  numbers: readonly number[]
  /** How often each value is there, texts in small letters. */
  counts: ReadonlyMap<CellScalar, number>
  /** The values of thresholds that are formulas, by their place. */
  thresholds: readonly (number | undefined)[]
}

export const TEXT_RULES: ReadonlySet<string> = new Set(['containsText', 'notContainsText', 'beginsWith', 'endsWith'])

/** Undefined when only the calculation can tell. */
export function holds(rule: FormatRule, value: CellScalar, facts: Facts | undefined): boolean | undefined {
  const { ruleType, operator, formulas, text = '', rank = 10 } = rule
  if (ruleType === 'cellIs') {
    const operands = formulas.map(constantOf)
    // One operand that is not a constant is enough to leave the answer to the calculation.
    return operands.includes(undefined) ? undefined : compares(operator, value, operands as CellScalar[])
  }
  // A rule with a formula but no text cannot be judged here, since an empty text would be found in
  // every cell.
  if (TEXT_RULES.has(ruleType)) return text === '' && formulas.length > 0 ? undefined : textHolds(ruleType, value, text)
  if (ruleType === 'containsBlanks') return String(value ?? '').trim() === ''
  if (ruleType === 'notContainsBlanks') return String(value ?? '').trim() !== ''
  if (ruleType === 'containsErrors') return isError(value)
  if (ruleType === 'notContainsErrors') return !isError(value)
  if (ruleType === 'expression' || ruleType === 'timePeriod') return undefined
  // The rules above need the cell alone; those below compare it with the others and hold for
  // nothing without facts.
  if (!facts) return false
  const { numbers, counts } = facts
  if (ruleType === 'duplicateValues') return value !== null && value !== '' && (counts.get(keyOf(value)) ?? 0) > 1
  if (ruleType === 'uniqueValues') return value !== null && value !== '' && counts.get(keyOf(value)) === 1
  if (typeof value !== 'number' || numbers.length === 0) return false
  if (ruleType === 'top10') {
    // 10 percent of 25 numbers is 2.5 and becomes 2, but at least one number always counts.
    const count = Math.max(1, rule.percent ? Math.floor((numbers.length * rank) / 100) : rank)
    // Compares with the value at the edge, so ties with it are included: of 1, 2, 3, 3 the top 1
    // marks both 3s.
    return rule.bottom ? value <= numbers[Math.min(count, numbers.length) - 1]! : value >= numbers[Math.max(0, numbers.length - count)]!
  }
  if (ruleType === 'aboveAverage') {
    const average = numbers.reduce((sum, number) => sum + number, 0) / numbers.length
    return rule.bottom ? value < average : value > average
  }
  return false
}

/** Where a value lies among the thresholds of a scale. */
export function thresholdsOf({ cfvos }: FormatRule, { numbers, thresholds }: Facts): number[] {
  // Without any numbers both ends are 0.
  const [least = 0, most = 0] = [numbers[0], numbers.at(-1)]
  return cfvos.map(({ kind, value }, at) => {
    const number = Number(value ?? 0)
    // The automatic minimum is never above 0, and the automatic maximum below never under it.
    if (kind === 'min' || kind === 'autoMin') return kind === 'autoMin' ? Math.min(0, least) : least
    if (kind === 'max' || kind === 'autoMax') return kind === 'autoMax' ? Math.max(0, most) : most
    // From 20 to 60, a percent of 25 lies at 20 + 40 * 25 / 100 = 30, however the numbers are
    // spread between.
    if (kind === 'percent') return least + ((most - least) * number) / 100
    if (kind === 'percentile') return percentile(numbers, number / 100)
    return thresholds[at] ?? (Number.isFinite(number) ? number : 0)
  })
}

/** A constant of a formula. Undefined for anything that has to be calculated. */
export function constantOf(formula: string): CellScalar | undefined {
  // The whole formula must be one quoted text; a doubled quote inside stands for a single one.
  const text = /^"((?:[^"]|"")*)"$/.exec(formula)
  if (text) return text[1]!.replaceAll('""', '"')
  if (/^(?:TRUE|FALSE)$/i.test(formula)) return /^t/i.test(formula)
  return /^-?[\d.]+(?:E[-+]?\d+)?$/i.test(formula) ? Number(formula) : undefined
}

/**
 * Texts that differ only in case share a key, while the number 1 and the text "1" stay apart.
 */
export function keyOf(value: CellScalar): CellScalar {
  return typeof value === 'string' ? value.toLowerCase() : value
}

export function compares(operator: string | undefined, value: CellScalar, [first = null, second = null]: CellScalar[]): boolean {
  // An empty cell counts as nothing when it is compared with a number, but is never formatted for being small.
  if (value === null) return operator === 'notEqual' && first !== null && first !== ''
  // Negative, zero or positive, as for a sort. A number comes before any text or truth value,
  // whatever its size.
  const order = (other: CellScalar): number => {
    if (typeof value === 'number' && typeof other === 'number') return value - other
    if (typeof value !== typeof other) return typeof value === 'number' ? -1 : 1
    return String(value).toLowerCase().localeCompare(String(other).toLowerCase())
  }
  switch (operator) {
    case 'equal':
      return order(first) === 0
    case 'notEqual':
      return order(first) !== 0
    case 'greaterThan':
      return order(first) > 0
    case 'greaterThanOrEqual':
      return order(first) >= 0
    case 'lessThan':
      return order(first) < 0
    case 'lessThanOrEqual':
      return order(first) <= 0
    case 'between':
    case 'notBetween': {
      // The signs differ when the value lies between the bounds, whichever comes first: 5 against
      // 10 and 1 gives -5 * 4. A value on a bound gives 0 and counts as between.
      const isBetween = order(first) * order(second) <= 0
      return isBetween === (operator === 'between')
    }
    default:
      return false
  }
}

function textHolds(ruleType: string, value: CellScalar, text: string): boolean {
  const [inCell, wanted] = [String(value ?? '').toLowerCase(), text.toLowerCase()]
  if (ruleType === 'beginsWith') return inCell.startsWith(wanted)
  if (ruleType === 'endsWith') return inCell.endsWith(wanted)
  // Serves both rules: for notContainsText the right side is false, so the cell must lack the
  // text.
  return inCell.includes(wanted) === (ruleType === 'containsText')
}

export function isError(value: CellScalar): boolean {
  return typeof value === 'string' && /^#(?:N\/A|[A-Z0-9/]+[!?])$/.test(value)
}

function percentile(numbers: readonly number[], share: number): number {
  // A place between two numbers is allowed: for 10, 20, 40 a share of 0.75 gives 1.5, and the
  // result is 20 + 20 * 0.5 = 30. Shares outside 0 to 1 are taken as the nearest end.
  const at = (numbers.length - 1) * Math.min(1, Math.max(0, share))
  const [below, above] = [numbers[Math.floor(at)] ?? 0, numbers[Math.ceil(at)] ?? 0]
  return below + (above - below) * (at % 1)
}
