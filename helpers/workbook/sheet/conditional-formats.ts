// Conditional formatting rules. Data bars keep some of their looks in the worksheet's extension list, under an id that the rule names.

import type { ConditionalRule } from '../../../main/xlsx/contract'
import { allText, child, children, descendants, flagAttribute, indexOf, type Element } from '../package'
import { colorOf, type Palette } from '../styles'
import { readAreas } from './areas'

/** Rules that stand in the extension list alone are not shown: the editor of rules could not keep them apart. */
export function readConditionalRules(frame: Element | undefined, palette: Palette): ConditionalRule[] {
  // Keyed by the id that `twinId` reads from the plain rule. Of two extension rules with one id,
  // the later replaces the earlier.
  const twins = new Map(extendedRules(frame).map(rule => [rule.attributes['id'], rule]))
  return children(frame, 'conditionalFormatting').flatMap(format => {
    const ranges = readAreas(format.attributes['sqref'])
    // A format without a readable range gives no rules: nothing could ever overlap them.
    return ranges.length === 0 ? [] : children(format, 'cfRule').map(rule => readRule(rule, ranges, twins, palette))
  })
}

/** Whether some rules are not shown. */
export function hasHiddenRules(frame: Element | undefined): boolean {
  const named = new Set(children(frame, 'conditionalFormatting').flatMap(format => children(format, 'cfRule').map(twinId)))
  return extendedRules(frame).some(({ attributes }) => !named.has(attributes['id']))
}

function extendedRules(frame: Element | undefined): Element[] {
  // Searched at any depth below the list, because its rules stand inside wrapping elements. Names
  // come without prefix, so the extension's own namespace does not matter.
  return descendants(child(frame, 'extLst'), 'cfRule')
}

/** The id by which a rule names what the extension list adds to it. */
function twinId(rule: Element): string | undefined {
  // Here the id is the text of an element, while the twin carries it as an attribute. Only the
  // text is trimmed; otherwise both must be equal letter by letter.
  const id = descendants(child(rule, 'extLst'), 'id')[0]
  return id && allText(id).trim()
}

function readRule(
  rule: Element,
  ranges: ConditionalRule['ranges'],
  twins: ReadonlyMap<string | undefined, Element>,
  palette: Palette,
): ConditionalRule {
  const { type = '', operator, timePeriod, text, dxfId, rank } = rule.attributes
  // What the scale holds fills `cfvos`, `colors` and the icon settings. For other kinds of rules
  // it is undefined, which leaves empty lists, `iconReverse` false and `showValue` true.
  const scale = child(rule, 'colorScale') ?? child(rule, 'dataBar') ?? child(rule, 'iconSet')
  const id = twinId(rule)
  const twin = id === undefined ? undefined : child(twins.get(id), 'dataBar')
  const negativeColor = colorOf(child(twin, 'negativeFillColor'), palette)
  // Index 0 is a valid format, so these are compared with undefined below and not tested for
  // truth.
  const [dxfIndex, rankNumber] = [indexOf(dxfId), indexOf(rank)]
  // Rules about dates name a period instead of an operator; both travel in the same field.
  const comparison = operator ?? timePeriod
  // `bottom` serves two kinds of rules: `bottom="1"` sets it for a ranking, and `aboveAverage="0"`
  // sets it for an average. A missing `aboveAverage` counts as true and so leaves it false.
  return {
    ranges,
    ruleType: type,
    ...(comparison && { operator: comparison }),
    formulas: children(rule, 'formula').map(allText),
    ...(text !== undefined && { text }),
    ...(dxfIndex !== undefined && { dxfIndex }),
    priority: indexOf(rule.attributes['priority']) ?? 0,
    ...(rankNumber !== undefined && { rank: rankNumber }),
    percent: flagAttribute(rule, 'percent'),
    bottom: flagAttribute(rule, 'bottom') || !flagAttribute(rule, 'aboveAverage', true),
    cfvos: children(scale, 'cfvo').map(({ attributes: { type: kind = 'num', val, gte } }) => ({
      kind,
      ...(val !== undefined && { value: val }),
      ...(gte !== undefined && { gte: gte !== '0' && gte !== 'false' }),
    })),
    colors: children(scale, 'color').flatMap(color => colorOf(color, palette) ?? []),
    ...(scale?.name === 'iconSet' && { iconSetName: scale.attributes['iconSet'] ?? '3TrafficLights1' }),
    iconReverse: flagAttribute(scale, 'reverse'),
    showValue: flagAttribute(scale, 'showValue', true),
    ...(flagAttribute(rule, 'stopIfTrue') && { stopIfTrue: true }),
    ...(negativeColor && { negativeColor }),
    ...(twin && {
      negativeSameAsPositive: flagAttribute(twin, 'negativeBarColorSameAsPositive'),
      gradient: flagAttribute(twin, 'gradient', true),
    }),
  }
}
