// One rule of the page as the file writes it.

import { element, filledElement, type Attributes } from '../../../office-graphics/markup'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { WorkbookCfState } from '../../contract'
import { toArgb, withFutureFunctionMarkers } from '../../package'
import { textOf } from '../record-text'
import { readColor } from './colors'
import { CfEditError } from './errors'
import type { HighlightStyle } from './highlight-style'

export type PageRule = WorkbookCfState['rules'][number]['rule']

/** A rule without its place among the others. */
export interface CfRule {
  /**
   * The type, attributes and content end up in one cfRule element; applyCfRules adds the priority,
   * the format index and stopIfTrue, which depend on the whole list.
   */
  type: string
  attributes?: Attributes
  /**
   * Finished XML for the inside of the rule, with its text already escaped. Rules such as top10
   * have none.
   */
  content?: string
  /** The format of the cells that a highlight rule finds. */
  style?: HighlightStyle
}

/**
 * The names stand on two lines, so they are split at runs of whitespace; a split at single spaces
 * would leave a line break inside one name.
 */
const OOXML_ICON_SETS = new Set(
  `3Arrows 3ArrowsGray 3Flags 3TrafficLights1 3TrafficLights2 3Signs 3Symbols 3Symbols2
  4Arrows 4ArrowsGray 4RedToBlack 4Rating 4TrafficLights 5Arrows 5ArrowsGray 5Quarters 5Rating`.split(/\s+/),
)
/** Their first icon stands for the lowest values; that of all others for the highest. */
const WORST_FIRST_ICON_SETS = ['4Rating', '5Rating']

/**
 * Only what differs from the format's defaults is written, which are above the average and without
 * the average itself. The empty object for greaterThan is therefore a valid entry and passes the
 * check in highlightRule.
 */
const AVERAGES: Record<string, Attributes> = {
  greaterThan: {},
  greaterThanOrEqual: { equalAverage: 1 },
  lessThan: { aboveAverage: 0 },
  lessThanOrEqual: { aboveAverage: 0, equalAverage: 1 },
}

/** `anchor` is the first cell of the rule, from which its formulas count. */
export function readPageRule(rule: PageRule, anchor: string): CfRule {
  switch (rule.type) {
    case 'highlightCell':
      // A highlight has a style even when the page sends none, so applyCfRules gives it a dxfId in
      // any case. The other kinds have no style and get no dxfId.
      return { ...highlightRule(rule, anchor), style: (rule.style ?? {}) as HighlightStyle }
    case 'colorScale':
      return colorScaleRule(rule)
    case 'dataBar':
      return dataBarRule(rule)
    case 'iconSet':
      return iconSetRule(rule)
  }
  // A "stored" rule would end here too; applyCfRules deals with those before it calls this
  // function.
  throw new CfEditError(`Unsupported conditional-formatting rule type "${textOf(rule.type)}".`)
}

function highlightRule(rule: PageRule, anchor: string): CfRule {
  const { subType, value } = rule
  const operator = typeof rule.operator === 'string' ? rule.operator : undefined
  switch (subType) {
    case 'number':
      return numberRule(operator, value)
    case 'text':
      return textRule(operator, typeof value === 'string' ? value : '', anchor)
    case 'duplicateValues':
    case 'uniqueValues':
      return { type: subType }
    case 'rank': {
      if (!Number.isFinite(value)) throw new CfEditError('A top/bottom rule needs a rank value.')
      // A flag that is off becomes undefined and its attribute is left out: rank 3 with isBottom
      // true and isPercent false gives bottom="1" rank="3".
      const attributes = { percent: flag(rule.isPercent), bottom: flag(rule.isBottom), rank: value as number }
      return { type: 'top10', attributes }
    }
    case 'average': {
      // A missing operator is looked up as the empty text, which has no entry, and so is refused
      // like an unknown one.
      const attributes = AVERAGES[operator ?? '']
      if (!attributes) throw new CfEditError(`Average rule operator "${operator ?? ''}" cannot be saved.`)
      return { type: 'aboveAverage', attributes }
    }
    case 'formula':
      if (typeof value !== 'string' || value === '') throw new CfEditError('A formula rule needs a formula.')
      return { type: 'expression', content: formulas(value) }
    case 'timePeriod':
      throw new CfEditError('Date-occurring rules cannot be saved yet.')
  }
  throw new CfEditError(`Unsupported highlight rule "${textOf(subType)}".`)
}

function numberRule(operator: string | undefined, value: unknown): CfRule {
  if (!operator) throw new CfEditError('A number rule needs an operator.')
  // One value and a list of values take the same path: 5 becomes [5], and [1, 2.5] stays as it is
  // and gives two formula elements, as "between" needs.
  const bounds = [value].flat()
  // A bound is a finite number or a text with "=" and at least one more character. A number given
  // as text, such as "5", is refused.
  if (!bounds.every(bound => Number.isFinite(bound) || /^=./.test(textOf(bound))))
    throw new CfEditError('A number rule needs finite values.')
  return { type: 'cellIs', attributes: { operator }, content: formulas(...bounds.map(String)) }
}

/**
 * The formula tests the anchor cell, and a spreadsheet shifts that relative address for the other
 * cells of the rule. Quotes are doubled, as formula strings need: a "b" becomes "a ""b""". The
 * text attribute takes the plain text.
 */
function textRule(operator: string | undefined, text: string, anchor: string): CfRule {
  const quoted = `"${text.replaceAll('"', '""')}"`
  switch (operator) {
    case 'containsText':
      return { type: operator, attributes: { operator, text }, content: formulas(`NOT(ISERROR(SEARCH(${quoted},${anchor})))`) }
    case 'notContainsText':
      // The format spells this one in two ways: the type is notContainsText, the operator
      // notContains.
      return { type: operator, attributes: { operator: 'notContains', text }, content: formulas(`ISERROR(SEARCH(${quoted},${anchor}))`) }
    case 'beginsWith':
      return { type: operator, attributes: { operator, text }, content: formulas(`LEFT(${anchor},LEN(${quoted}))=${quoted}`) }
    case 'endsWith':
      return { type: operator, attributes: { operator, text }, content: formulas(`RIGHT(${anchor},LEN(${quoted}))=${quoted}`) }
    // Comparing a whole cell is a cellIs rule, whose formula is just the quoted text. It needs no
    // anchor.
    case 'equal':
    case 'notEqual':
      return { type: 'cellIs', attributes: { operator }, content: formulas(quoted) }
    case 'containsBlanks':
      return { type: operator, content: formulas(`LEN(TRIM(${anchor}))=0`) }
    case 'notContainsBlanks':
      return { type: operator, content: formulas(`LEN(TRIM(${anchor}))>0`) }
    case 'containsErrors':
      return { type: operator, content: formulas(`ISERROR(${anchor})`) }
    case 'notContainsErrors':
      return { type: operator, content: formulas(`NOT(ISERROR(${anchor}))`) }
    default:
      throw new CfEditError(`Unsupported text operator "${operator ?? ''}".`)
  }
}

function colorScaleRule({ config }: PageRule): CfRule {
  // The index decides the order, not the place in the list, and a stop without one counts as 0.
  // Sorting a copy leaves the page's list as it was.
  const stops = listOf(config).toSorted((a, b) => Number(a.index ?? 0) - Number(b.index ?? 0))
  if (stops.length < 2) throw new CfEditError('A color scale needs at least two stops.')
  const colors = stops.map(({ color }) => colorElement(color, '#FFFFFF', 'color scale'))
  // The format wants all bounds first and then all colours, and pairs them by position. Both lists
  // must therefore come from the same sorted stops.
  const bounds = stops.map(({ value }) => serializeCfvo(value))
  return { type: 'colorScale', content: element('colorScale', {}, [...bounds, ...colors].join('')) }
}

function dataBarRule({ config, isShowValue }: PageRule): CfRule {
  if (typeof config !== 'object' || config === null) throw new CfEditError('A data bar rule has no configuration.')
  const { min, max, positiveColor } = config as Record<string, unknown>
  const content = serializeCfvo(min) + serializeCfvo(max) + colorElement(positiveColor, '#638EC6', 'data bar')
  // The value is shown by default, so the attribute is written only when the page says false
  // outright.
  return { type: 'dataBar', content: element('dataBar', { showValue: isShowValue === false ? 0 : undefined }, content) }
}

/** The page lists the highest threshold first, the file the lowest. */
function iconSetRule({ config, isShowValue }: PageRule): CfRule {
  // From here on the lowest threshold is at index 0. The list is a reversed copy, so the page's
  // own stays untouched.
  const thresholds = listOf(config).toReversed()
  if (thresholds.length < 2) throw new CfEditError('An icon set needs at least two thresholds.')
  const iconSet = textOf(thresholds[0]!.iconType)
  if (thresholds.some(({ iconType }) => iconType !== thresholds[0]!.iconType)) {
    throw new CfEditError('Mixed icon sets are extended-format-only and cannot be saved.')
  }
  if (!OOXML_ICON_SETS.has(iconSet)) throw new CfEditError(`The "${iconSet}" icon set cannot be saved to xlsx.`)
  // The page's icon ids, read from the lowest threshold up, must run straight up or straight down.
  // For three icons worstFirst is "0,1,2" and bestFirst "2,1,0". 3Arrows has bestFirst as its
  // natural order, so "0,1,2" is written with reverse="1"; for 4Rating and 5Rating the upward
  // order is the natural one. Any other order, such as "0,2,1", is refused, since the iconSet
  // element can only turn the whole set round.
  const worstFirst = thresholds.map((_, at) => String(at)).join()
  const bestFirst = thresholds.map((_, at) => String(thresholds.length - 1 - at)).join()
  const [natural, reversed] = WORST_FIRST_ICON_SETS.includes(iconSet) ? [worstFirst, bestFirst] : [bestFirst, worstFirst]
  const icons = thresholds.map(({ iconId }) => textOf(iconId)).join()
  if (icons !== natural && icons !== reversed) {
    throw new CfEditError('Custom icon orderings are extended-format-only and cannot be saved.')
  }
  // The lowest icon has no lower limit, so its bound is written as 0 percent whatever the page
  // sent. For the others "at or above" is the format's default, and gte="0" is added only for a
  // strict "greater than".
  const bounds = thresholds.map(({ operator, value }, at) =>
    at === 0 ? '<cfvo type="percent" val="0"/>' : serializeCfvo(value, { gte: operator === 'greaterThan' ? 0 : undefined }),
  )
  const attributes = { iconSet, showValue: isShowValue === false ? 0 : undefined, reverse: icons === reversed ? 1 : undefined }
  return { type: 'iconSet', content: element('iconSet', attributes, bounds.join('')) }
}

/** Where a colour, bar or icon begins. */
function serializeCfvo(threshold: unknown, attributes: Attributes = {}): string {
  // A missing threshold becomes an empty object, has no type and is refused at the end.
  const { type, value } = (threshold ?? {}) as Record<string, unknown>
  switch (type) {
    case 'min':
    case 'max':
      return element('cfvo', { type, ...attributes })
    case 'num':
    case 'percent':
    case 'percentile':
      // Numbers may come as text, so "5" is taken as 5, and a missing value counts as 0. Text that
      // is no number gives NaN and is refused.
      if (!Number.isFinite(Number(value ?? 0))) throw new CfEditError('A threshold needs a finite value.')
      return element('cfvo', { type, val: Number(value ?? 0), ...attributes })
    case 'formula':
      return element('cfvo', { type, val: withFutureFunctionMarkers(textOf(value) || '0'), ...attributes })
  }
  throw new CfEditError(`Unsupported threshold type "${textOf(type)}".`)
}

/**
 * A leading "=" belongs to the page's notation and is not stored in the file. Escaping comes last,
 * on the finished formula: =IFS(B2>1,TRUE) becomes _xlfn.IFS(B2&gt;1,TRUE).
 */
function formulas(...texts: string[]): string {
  return texts.map(text => filledElement('formula', escapeXmlText(withFutureFunctionMarkers(text.replace(/^=/, ''))))).join('')
}

function colorElement(color: unknown, fallback: string, kind: string): string {
  return element('color', { rgb: toArgb(readColor(color, fallback, kind)) })
}

/**
 * Anything but a list counts as empty, so the callers' checks for at least two entries refuse it
 * with their own message.
 */
function listOf(config: unknown): Record<string, unknown>[] {
  return Array.isArray(config) ? config : []
}

/**
 * Undefined rather than 0, because an undefined attribute is not written.
 */
function flag(isOn: unknown): 1 | undefined {
  return isOn === true ? 1 : undefined
}
