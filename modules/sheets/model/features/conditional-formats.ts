/*
 * Reads the conditional formats of a sheet, moves them along with its cells and tells a save about
 * them. A rule that still means the same as one in the file is only named by its priority there,
 * and the others go through `toPageRule`. Which is which depends on the text that `meaningOf`
 * makes of a rule.
 */
import type { CellArea, CellStyle } from '../../../../main/xlsx/contract'
import type { Feature } from '../feature'
import { KEPT_LOOKS, type FormatRule, type HighlightLook } from './rules/format-rule'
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
      // Formulas are followed from the old ranges, even when some of those are gone.
      const formulas = rule.formulas.map(formula => follower.ruleFormula(formula, rule.ranges))
      return ranges.length > 0 ? { ...rule, ranges, formulas } : []
    }),
  save(rules, was, sheetId, { cfStates }) {
    // Some programs give all their rules the same priority: then only the cells tell one from the other.
    const areNamed = new Set(was.map(({ priority }) => priority)).size === was.length
    // With distinct priorities, only the first cell of the first range counts. A rule whose range
    // has merely grown stays a stored one, and its new ranges are told beside it.
    const nameOf = (rule: FormatRule): string => meaningOf(areNamed ? { ...rule, ranges: rule.ranges.slice(0, 1).map(firstCell) } : rule)
    const inFile = new Map(was.map(rule => [nameOf(rule), [] as number[]]))
    // Several rules can mean the same, so each key holds a list. `shift` below hands out each
    // priority just once.
    for (const rule of was) inFile.get(nameOf(rule))!.push(rule.priority)
    const inOrder = rules.toSorted((a, b) => a.priority - b.priority)
    cfStates.push({
      sheetId,
      rules: inOrder.map(rule => {
        const priority = inFile.get(nameOf(rule))?.shift()
        const saved = priority === undefined ? toPageRule(rule) : { type: 'stored', priority }
        return { ranges: rule.ranges, stopIfTrue: rule.stopIfTrue ?? false, rule: saved }
      }),
    })
  },
}

/** From here its formulas count. */
function firstCell({ startRow, startColumn }: CellArea): CellArea {
  return { startRow, startColumn, endRow: startRow, endColumn: startColumn }
}

/** The same for rules that differ at most in their place among the others. */
function meaningOf(rule: FormatRule): string {
  // The text depends on the order of the fields, so copies of a rule must keep it to be
  // recognised.
  return JSON.stringify({ ...rule, priority: 0, stopIfTrue: false })
}

function lookOf(style: CellStyle): HighlightLook {
  const { bold, italic, underline, strikethrough, fontColor, fillColor } = style
  const kept = Object.fromEntries(KEPT_LOOKS.flatMap(name => (style[name] === undefined ? [] : [[name, style[name]]])))
  return { bold, italic, underline, strikethrough, fontColor, fillColor, ...kept }
}
