import type { DataValidationRecord } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import { constantOf } from './rules/conditions'

export const VALIDATION: Feature<readonly DataValidationRecord[]> = {
  inFile: ({ dataValidations }) => dataValidations,
  follow: (rules, follower) =>
    rules.flatMap(rule => {
      const ranges = follower.areas(rule.ranges)
      const formulas = rule.formulas.map(formula => follower.ruleFormula(formula, rule.ranges))
      return ranges.length > 0 ? { ...rule, ranges, formulas } : []
    }),
  save: (rules, _, sheetId, { dvStates }) =>
    void dvStates.push({ sheetId, rules: rules.map(rule => ({ ranges: rule.ranges, rule: toPageRule(rule) })) }),
}

const ERROR_STYLES = ['information', 'stop', 'warning']

/** In a file a literal list stands in quotes, and everything else is a formula. */
function toPageRule(record: DataValidationRecord): Record<string, unknown> {
  const [formula1, formula2] = record.formulas.map(formula => {
    const text = constantOf(formula)
    return typeof text === 'string' ? text : `=${formula}`
  })
  const { ruleType, suppressDropdown, errorStyle = 'stop' } = record
  return { ...record, type: ruleType, formula1, formula2, showDropDown: !suppressDropdown, errorStyle: ERROR_STYLES.indexOf(errorStyle) }
}
