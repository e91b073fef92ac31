// The conditions and scales that a user chooses from, and the rules that they make.

import type { SheetsKey } from '../../strings'
import type { FormatRule, HighlightLook } from '../../model/features/rules/format-rule'

/**
 * The fields that a row may set. The four left out come from the caller of ruleOfKind instead, so
 * no row can decide them.
 */
type RuleParts = Partial<Omit<FormatRule, 'ranges' | 'priority' | 'stopIfTrue' | 'look'>>

/**
 * A row serves in both directions: kindOfRule matches a rule against `is` alone, while ruleOfKind
 * builds a rule from `is` and `has` together. What the user can alter later belongs in `has`,
 * since a changed value in `is` would stop the rule from being recognised.
 */
interface RuleKindRow {
  text: SheetsKey
  /** What tells the kind, with what a new rule has besides. */
  is: RuleParts
  has?: RuleParts
  /** How many values are compared with. */
  operands?: number
}

/**
 * For a rule with two operands the formulas begin as ['0', '0'], for one with a single operand as
 * ['0'].
 */
const compared = (operator: string, text: SheetsKey, operands = 1): RuleKindRow => ({
  text,
  operands,
  is: { ruleType: 'cellIs', operator },
  has: { formulas: Array<string>(operands).fill('0') },
})
const written = (ruleType: string, text: SheetsKey): RuleKindRow => ({ text, is: { ruleType }, has: { text: '' } })
const plain = (ruleType: string, text: SheetsKey): RuleKindRow => ({ text, is: { ruleType } })

/**
 * The order of the keys is the order in which kindOfRule tries them, and the first match wins. Two
 * rows may share a ruleType if another field in `is` parts them, as `bottom` does for top and
 * bottom. The call of iconBounds works above its definition because function declarations are
 * hoisted; the arrow functions above must stay above.
 */
export const RULE_KINDS = {
  greaterThan: compared('greaterThan', 'conditionGreater'),
  greaterThanOrEqual: compared('greaterThanOrEqual', 'conditionGreaterEqual'),
  lessThan: compared('lessThan', 'conditionLess'),
  lessThanOrEqual: compared('lessThanOrEqual', 'conditionLessEqual'),
  equal: compared('equal', 'conditionEqual'),
  notEqual: compared('notEqual', 'conditionNotEqual'),
  between: compared('between', 'conditionBetween', 2),
  notBetween: compared('notBetween', 'conditionNotBetween', 2),
  containsText: written('containsText', 'conditionContains'),
  notContainsText: written('notContainsText', 'conditionNotContains'),
  beginsWith: written('beginsWith', 'conditionBegins'),
  endsWith: written('endsWith', 'conditionEnds'),
  containsBlanks: plain('containsBlanks', 'conditionBlank'),
  notContainsBlanks: plain('notContainsBlanks', 'conditionFilled'),
  containsErrors: plain('containsErrors', 'conditionError'),
  notContainsErrors: plain('notContainsErrors', 'conditionNoError'),
  duplicateValues: plain('duplicateValues', 'conditionTwice'),
  uniqueValues: plain('uniqueValues', 'conditionOnce'),
  top: { text: 'conditionTop', is: { ruleType: 'top10', bottom: false }, has: { rank: 10 } },
  bottom: { text: 'conditionBottom', is: { ruleType: 'top10', bottom: true }, has: { rank: 10 } },
  aboveAverage: { text: 'conditionAbove', is: { ruleType: 'aboveAverage', bottom: false } },
  belowAverage: { text: 'conditionBelow', is: { ruleType: 'aboveAverage', bottom: true } },
  expression: { text: 'conditionFormula', is: { ruleType: 'expression' }, has: { formulas: ['TRUE'] } },
  colorScale: {
    text: 'colourScale',
    is: { ruleType: 'colorScale' },
    has: { cfvos: [{ kind: 'min' }, { kind: 'max' }], colors: ['#ffffff', '#63be7b'] },
  },
  dataBar: { text: 'dataBars', is: { ruleType: 'dataBar' }, has: { cfvos: [{ kind: 'min' }, { kind: 'max' }], colors: ['#638ec6'] } },
  iconSet: {
    text: 'iconSet',
    is: { ruleType: 'iconSet' },
    has: { iconSetName: '3TrafficLights1', cfvos: iconBounds(3) },
  },
} satisfies Record<string, RuleKindRow>

export type RuleKind = keyof typeof RULE_KINDS

/**
 * Rules of these kinds get no highlight look from ruleOfKind, as they bring colours or icons of
 * their own.
 */
export const SCALES: readonly RuleKind[] = ['colorScale', 'dataBar', 'iconSet']
const NOTABLE: HighlightLook = { fillColor: '#ffc7ce', fontColor: '#9c0006' }

export function rowOf(kind: RuleKind): RuleKindRow {
  return RULE_KINDS[kind]
}

/** Undefined for what only other programs make. */
export function kindOfRule(rule: FormatRule): RuleKind | undefined {
  // Values are compared with ===, so `is` can hold plain strings and booleans but no arrays or
  // objects. A top10 rule with `bottom: true` fails on the row `top` and is found at `bottom`.
  return (Object.keys(RULE_KINDS) as RuleKind[]).find(kind =>
    Object.entries(rowOf(kind).is).every(([name, value]) => rule[name as keyof FormatRule] === value),
  )
}

/**
 * Builds a whole rule from the row and what is passed of an earlier one. Its text, rank, bounds
 * and colours are not taken over, so these begin anew when the kind changes.
 */
export function ruleOfKind(
  kind: RuleKind,
  { ranges, priority, stopIfTrue, look, formulas }: Partial<FormatRule> & Pick<FormatRule, 'ranges'>,
): FormatRule {
  const { is, has = {}, operands = 0 } = rowOf(kind)
  // Operands survive a change of condition. From ['5'] to `between` gives ['5', '5'], as the
  // missing second falls back to the first; from ['1', '9'] to `equal` gives ['1']. Kinds without
  // operands keep nothing here, so `expression` starts with TRUE.
  const kept =
    operands > 0 && formulas?.length ? { formulas: Array.from({ length: operands }, (_, at) => formulas[at] ?? formulas[0]!) } : {}
  // Later spreads win: the blanks first, then the row, then the kept operands. Arrays from the row
  // are shared with the table and not copied, so they must be replaced and not altered in place.
  return {
    ranges,
    ruleType: '',
    formulas: [],
    priority: priority ?? 0,
    percent: false,
    bottom: false,
    cfvos: [],
    colors: [],
    iconReverse: false,
    showValue: true,
    ...is,
    ...has,
    ...kept,
    ...(stopIfTrue && { stopIfTrue }),
    ...(!SCALES.includes(kind) && { look: look ?? NOTABLE }),
  }
}

/** Some data bars have half of their looks in a form that no save can write anew. */
export function isFixed({ ruleType, gradient, negativeColor, negativeSameAsPositive }: FormatRule): boolean {
  return ruleType === 'dataBar' && [gradient, negativeColor, negativeSameAsPositive].some(one => one !== undefined)
}

/** Equal steps from the least to the greatest value. */
export function iconBounds(count: number): FormatRule['cfvos'] {
  // For 3 the values are 0, 33 and 67, for 4 they are 0, 25, 50 and 75. The first is 0 for
  // whatever count.
  return Array.from({ length: count }, (_, at) => ({ kind: 'percent', value: String(Math.round((at * 100) / count)) }))
}
