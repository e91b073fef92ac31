// A rule in the form in which the page sends it to be saved.

import { TEXT_RULES } from './conditions'
import type { FormatRule } from './format-rule'

type SavedRule = Record<string, unknown>

const STATE_RULES = ['containsBlanks', 'notContainsBlanks', 'containsErrors', 'notContainsErrors']

export function toPageRule(rule: FormatRule): SavedRule {
  const { ruleType, operator, formulas, cfvos, colors } = rule
  if (ruleType === 'colorScale') {
    return { type: 'colorScale', config: cfvos.map((bound, index) => ({ index, color: colors[index], value: threshold(bound) })) }
  }
  if (ruleType === 'dataBar') {
    const [min, max] = cfvos.map(threshold)
    return { type: 'dataBar', isShowValue: rule.showValue, config: { min, max, positiveColor: colors[0] } }
  }
  if (ruleType === 'iconSet') return { type: 'iconSet', isShowValue: rule.showValue, config: iconThresholds(rule) }
  return { type: 'highlightCell', style: savedLook(rule), ...highlight(rule, operator, formulas) }
}

function highlight({ ruleType, text, rank, percent, bottom }: FormatRule, operator: string | undefined, formulas: string[]): SavedRule {
  if (ruleType === 'cellIs') return { subType: 'number', operator, value: formulas.map(formula => `=${formula}`) }
  if (TEXT_RULES.has(ruleType)) return { subType: 'text', operator: ruleType, value: text }
  if (STATE_RULES.includes(ruleType)) return { subType: 'text', operator: ruleType }
  if (ruleType === 'top10') return { subType: 'rank', value: rank, isPercent: percent, isBottom: bottom }
  if (ruleType === 'aboveAverage') return { subType: 'average', operator: operator ?? (bottom ? 'lessThan' : 'greaterThan') }
  // Dates are told by a formula as well, which any program understands.
  if (ruleType === 'expression' || ruleType === 'timePeriod') return { subType: 'formula', value: `=${formulas[0] ?? ''}` }
  return { subType: ruleType }
}

/** The highest comes first, with its own number among the icons. */
function iconThresholds({ cfvos, iconSetName, iconReverse }: FormatRule): SavedRule[] {
  const isWorstFirst = iconSetName === '4Rating' || iconSetName === '5Rating'
  return cfvos
    .map((bound, at) => ({
      iconType: iconSetName,
      iconId: isWorstFirst === iconReverse ? cfvos.length - 1 - at : at,
      operator: bound.gte === false ? 'greaterThan' : 'greaterThanOrEqual',
      value: threshold(bound),
    }))
    .toReversed()
}

function threshold({ kind, value }: FormatRule['cfvos'][number]): SavedRule {
  return { type: kind, value: kind === 'formula' ? value : Number(value ?? 0) }
}

function savedLook({ look = {}, dxfIndex }: FormatRule): SavedRule {
  const { bold, italic, underline, strikethrough, fontColor, fillColor } = look
  return {
    ...(dxfIndex !== undefined && { from: dxfIndex }),
    ...(bold && { bl: 1 }),
    ...(italic && { it: 1 }),
    ...(underline && { ul: { s: 1 } }),
    ...(strikethrough && { st: { s: 1 } }),
    ...(fontColor && { cl: { rgb: fontColor } }),
    ...(fillColor && { bg: { rgb: fillColor } }),
  }
}
