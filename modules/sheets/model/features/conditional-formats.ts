import type { CellStyle } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import type { FormatRule, HighlightLook } from './rules/format-rule'
import { toPageRule } from './rules/saved-rule'

export const CONDITIONAL_FORMATS: Feature<readonly FormatRule[]> = {
  inFile: ({ conditionalRules, highlightStyles }) =>
    conditionalRules.map(rule => {
      const style = rule.dxfIndex === undefined ? undefined : highlightStyles[rule.dxfIndex]
      return style ? { ...rule, look: lookOf(style) } : rule
    }),
  follow: (rules, follower) =>
    rules.flatMap(rule => {
      const ranges = follower.areas(rule.ranges)
      const formulas = rule.formulas.map(formula => follower.ruleFormula(formula, rule.ranges))
      return ranges.length > 0 ? { ...rule, ranges, formulas } : []
    }),
  save(rules, was, sheetId, { cfStates }) {
    const inFile = new Map(was.map(rule => [meaningOf(rule), [] as number[]]))
    for (const rule of was) inFile.get(meaningOf(rule))!.push(rule.priority)
    const inOrder = rules.toSorted((a, b) => a.priority - b.priority)
    cfStates.push({
      sheetId,
      rules: inOrder.map(rule => {
        const priority = inFile.get(meaningOf(rule))?.shift()
        const saved = priority === undefined ? toPageRule(rule) : { type: 'stored', priority }
        return { ranges: rule.ranges, stopIfTrue: rule.stopIfTrue ?? false, rule: saved }
      }),
    })
  },
}

/** The same for rules that differ at most in their place among the others. */
function meaningOf(rule: FormatRule): string {
  return JSON.stringify({ ...rule, priority: 0, stopIfTrue: false })
}

function lookOf({ bold, italic, underline, strikethrough, fontColor, fillColor }: CellStyle): HighlightLook {
  return { bold, italic, underline, strikethrough, fontColor, fillColor }
}
