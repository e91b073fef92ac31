// The axes of a chart.

import { presentOrNone } from '../../../common'
import { at, attr, childrenOf, findChild, findChildren, flagAttr, has, intAttr, isSet, valOf, type XNode } from '../../office-graphics/xml'
import { readDash } from '../../office-graphics/paints'
import type { ChartKind } from '../kinds'
import type { ChartAxisModel } from '../model'
import { colorIn, type ChartTheme } from './colors'
import { formatOf } from './points'
import { defaultRunProperties, edgePlace, isGarbage, titleLook, titleText } from './texts'

/**
 * Reads the axis elements of a plot area into models for the categories, the first and second
 * value axes, and the axis of points beside columns. The second value axis is chosen beforehand by
 * secondaryAxisOf and handed to readAxes, which finds the others itself. Axes and plots are
 * matched by the ids that both carry. An axis element goes through parseAxis, and value axes also
 * through valueAxis, which may borrow the number format of a series. A setting left undefined
 * means that the file gives none, or one that is usual or unreadable.
 */
const QUARTER_TURN = 5_400_000
const ENDS = ['min', 'max'] as const
const UNITS = new Map([
  ['hundreds', 1e2],
  ['thousands', 1e3],
  ['tenThousands', 1e4],
  ['hundredThousands', 1e5],
  ['millions', 1e6],
  ['tenMillions', 1e7],
  ['hundredMillions', 1e8],
  ['billions', 1e9],
  ['trillions', 1e12],
])
const AUTOMATIC_GRID = '#E6E6E6'

export interface ChartAxes {
  catAxis?: ChartAxisModel
  valAxis?: ChartAxisModel
  valAxis2?: ChartAxisModel
  pointAxis?: ChartAxisModel
}

export interface Plot {
  kind: ChartKind
  node: XNode
  isStock?: boolean
}

/** The axis of the values in other plots than the main one. One that is deleted leaves them to the first. */
export function secondaryAxisOf(plotArea: XNode, main: XNode): XNode | undefined {
  const pointAxis = pointAxisOf(plotArea, main)
  // The axis of the points has a field of its own in the result, so it must not be taken for the
  // second value axis as well.
  return otherValueAxes(plotArea, main).find(axis => axis !== pointAxis && !isSet(axis, 'c:delete'))
}

/** Points beside columns may have an axis of their own in the direction of the categories. */
function pointAxisOf(plotArea: XNode, main: XNode): XNode | undefined {
  if (!has(plotArea, 'c:scatterChart')) return undefined
  // Looks for an axis that runs the way the categories do: across for columns, upright for bars
  // that lie on their side.
  return otherValueAxes(plotArea, main).find(axis => isAcross(axis) !== (valOf(main, 'c:barDir') === 'bar'))
}

function otherValueAxes(plotArea: XNode, main: XNode): XNode[] {
  return findChildren(plotArea, 'c:valAx').filter(axis => !isAxisOf(main, axis))
}

function isAcross(axis: XNode): boolean {
  return ['b', 't'].includes(valOf(axis, 'c:axPos') ?? '')
}

function isAxisOf(plot: XNode, axis: XNode): boolean {
  // A plot lists the ids of its axes, and an axis states its own, so this comparison is the only
  // link between them.
  return findChildren(plot, 'c:axId').some(id => attr(id, 'val') === valOf(axis, 'c:axId'))
}

export function readAxes(plotArea: XNode, { kind, node }: Plot, secondary: XNode | undefined, theme: ChartTheme | undefined): ChartAxes {
  const values = findChildren(plotArea, 'c:valAx')
  const series = at(node, 'c:ser')
  // Both axes of a scatter chart hold values. With fewer than two such axes the chart is read like
  // the other kinds below.
  if (kind === 'scatter' && values.length >= 2) {
    // If no axis says that it runs across, the first is taken; the upright one is then simply the
    // first that remains, so the two never coincide.
    const across = values.find(isAcross) ?? values[0]
    const upright = values.find(axis => axis !== across)
    return { catAxis: valueAxis(across, at(series, 'c:xVal'), theme), valAxis: valueAxis(upright, at(series, 'c:yVal'), theme) }
  }
  const labels = [...findChildren(plotArea, 'c:catAx'), ...findChildren(plotArea, 'c:dateAx')]
  // A visible axis wins over a deleted one, and a category axis over a date axis where both are
  // visible. If all are deleted the first still counts, so that its settings are kept along with
  // its being hidden.
  const shown = labels.find(axis => !isSet(axis, 'c:delete')) ?? labels[0]
  const isDate = shown !== undefined && 'c:dateAx' in shown
  const catAxis = parseAxis(shown, theme)
  // The date flag is added after parsing, so a date axis gives a model even when it has no
  // settings. The main value axis is the one that the plot names, or else the first in the plot
  // area.
  return {
    catAxis: isDate ? { ...catAxis, isDate } : catAxis,
    valAxis: valueAxis(values.find(axis => isAxisOf(node, axis)) ?? values[0], at(series, 'c:val'), theme),
    valAxis2: valueAxis(secondary, at(seriesAt(plotArea, secondary), 'c:val'), theme),
    pointAxis: parseAxis(pointAxisOf(plotArea, node), theme),
  }
}

/** The first one. */
function seriesAt(plotArea: XNode, axis: XNode | undefined): XNode {
  // Without an axis, or without a plot that uses it, this is an empty node, so callers can look
  // further into it unchecked.
  return childrenOf(plotArea).flatMap(plot => (axis && isAxisOf(plot, axis) ? findChildren(plot, 'c:ser') : []))[0] ?? {}
}

/** Numbers at an axis are written as those of its series, unless the axis has a format of its own. */
function valueAxis(axis: XNode | undefined, numbers: XNode, theme: ChartTheme | undefined): ChartAxisModel | undefined {
  const parsed = parseAxis(axis, theme)
  const own = axis && findChild(axis, 'c:numFmt')
  // An axis linked to its source counts as having no format of its own, even if it states one. The
  // format of the series then replaces the stated one below; if the series has none, the stated
  // one stays.
  const numFmt = axis && (!own || flagAttr(own, 'sourceLinked') === true) ? formatOf(numbers) : undefined
  return numFmt === undefined ? parsed : { ...parsed, numFmt }
}

/** Nothing for an axis that says nothing. */
function parseAxis(axis: XNode | undefined, theme: ChartTheme | undefined): ChartAxisModel | undefined {
  if (!axis) return undefined
  const color = (holder: XNode): string | undefined => colorIn(findChild(holder, 'a:solidFill'), theme)
  const labels = defaultRunProperties(axis)
  // Sizes come in hundredths of a point, so 1200 becomes 12.
  const labelSize = intAttr(labels, 'sz')
  // Angles come in 60,000ths of a degree: -2,700,000 becomes -45. No turn at all, or more than a
  // quarter turn either way, leaves the rotation out.
  const turn = intAttr(at(axis, 'c:txPr', 'a:bodyPr'), 'rot') ?? 0
  const format = attr(at(axis, 'c:numFmt'), 'formatCode')
  // A crossing given as a number wins over "min" or "max". Skips of 1 are dropped since they leave
  // nothing out, and a logarithm needs a base above 1. Major ticks of the kind "out" and minor
  // ticks of the kind "none" are not listed, so they read as undefined.
  return presentOrNone<ChartAxisModel>({
    hidden: isSet(axis, 'c:delete') || undefined,
    min: decimal(valOf(at(axis, 'c:scaling'), 'c:min')),
    max: decimal(valOf(at(axis, 'c:scaling'), 'c:max')),
    reversed: valOf(at(axis, 'c:scaling'), 'c:orientation') === 'maxMin' || undefined,
    tickLblHidden: valOf(axis, 'c:tickLblPos') === 'none' || undefined,
    tickLblLow: valOf(axis, 'c:tickLblPos') === 'low' || undefined,
    tickLblHigh: valOf(axis, 'c:tickLblPos') === 'high' || undefined,
    crosses: decimal(valOf(axis, 'c:crossesAt')) ?? ENDS.find(end => end === valOf(axis, 'c:crosses')),
    logBase: above(1, decimal(valOf(at(axis, 'c:scaling'), 'c:logBase'))),
    labelColor: color(labels),
    labelSizePt: labelSize === undefined ? undefined : labelSize / 100,
    labelBold: flagAttr(labels, 'b') || undefined,
    tickLblGarbage: isGarbage(labels) || undefined,
    labelRotDeg: turn !== 0 && Math.abs(turn) <= QUARTER_TURN ? turn / 60_000 : undefined,
    numFmt: format && format !== 'General' ? format : undefined,
    lineColor: color(at(axis, 'c:spPr', 'a:ln')),
    lineHidden: has(at(axis, 'c:spPr', 'a:ln'), 'a:noFill') || undefined,
    ...gridOf(axis, color),
    majorUnit: above(0, decimal(valOf(axis, 'c:majorUnit'))),
    minorUnit: above(0, decimal(valOf(axis, 'c:minorUnit'))),
    ticks: (['in', 'cross', 'none'] as const).find(kind => kind === valOf(axis, 'c:majorTickMark')),
    minorTicks: (['in', 'out', 'cross'] as const).find(kind => kind === valOf(axis, 'c:minorTickMark')),
    ...unitOf(at(axis, 'c:dispUnits')),
    tickLblSkip: above(1, intAttr(at(axis, 'c:tickLblSkip'), 'val')),
    tickMarkSkip: above(1, intAttr(at(axis, 'c:tickMarkSkip'), 'val')),
    standsOnCategory: valOf(axis, 'c:crossBetween') === 'midCat' || undefined,
    ...titleOf(at(axis, 'c:title'), color),
  })
}

function unitOf(units: XNode): ChartAxisModel {
  // A built-in unit wins over a custom one, which must be above 0. Without a unit there is no
  // label either, even if the file has one.
  const unit = UNITS.get(valOf(units, 'c:builtInUnit') ?? '') ?? above(0, decimal(valOf(units, 'c:custUnit')))
  // Being there is all that its label needs to say.
  return { unit, unitLabel: unit && has(units, 'c:dispUnitsLbl') ? (titleText(at(units, 'c:dispUnitsLbl')) ?? '') : undefined }
}

function gridOf(axis: XNode, color: (holder: XNode) => string | undefined): ChartAxisModel {
  const grid: ChartAxisModel = {}
  // Being there is all that gridlines need to say, but for those that somebody has made invisible.
  const isDrawn = (name: string): boolean => has(axis, name) && !has(at(axis, name, 'c:spPr', 'a:ln'), 'a:noFill')
  if (isDrawn('c:majorGridlines')) {
    const line = at(axis, 'c:majorGridlines', 'c:spPr', 'a:ln')
    const own = color(line)
    const dash = readDash(line)
    // The flag tells the automatic grey from the same grey chosen in the file.
    Object.assign(grid, own ? { gridColor: own } : { gridColor: AUTOMATIC_GRID, gridColorAuto: true })
    if (dash && dash !== 'solid') Object.assign(grid, { gridDash: true, gridDashVal: dash })
    grid.gridWidthEmu = above(0, intAttr(line, 'w'))
  }
  if (isDrawn('c:minorGridlines')) {
    const line = at(axis, 'c:minorGridlines', 'c:spPr', 'a:ln')
    const own = color(line)
    // Minor gridlines keep their width only together with a colour of their own; otherwise just
    // the flag is set.
    Object.assign(grid, own ? { minorGridColor: own, minorGridWidthEmu: above(0, intAttr(line, 'w')) } : { minorGridAuto: true })
  }
  return grid
}

function titleOf(title: XNode, color: (holder: XNode) => string | undefined): ChartAxisModel {
  const text = titleText(title)
  // A title without text is dropped with its look and place. Line breaks in one with text become
  // spaces, so a title typed on two lines is kept as one.
  if (!text) return {}
  const { sizePt, bold, italic, properties } = titleLook(title)
  return {
    title: text.replaceAll('\n', ' '),
    titleOverlay: isSet(title, 'c:overlay') || undefined,
    titlePlace: edgePlace(title),
    titleIsLevel: [at(title, 'c:tx', 'c:rich'), at(title, 'c:txPr')].some(text => attr(at(text, 'a:bodyPr'), 'rot') === '0') || undefined,
    titleSizePt: sizePt,
    titleBold: bold,
    titleItalic: italic ? true : undefined,
    titleColor: properties && color(properties),
  }
}

/**
 * The limit itself is excluded: above(1, 1) gives nothing, above(1, 2) gives 2. A missing value
 * stays missing.
 */
export function above(limit: number, value: number | undefined): number | undefined {
  return value !== undefined && value > limit ? value : undefined
}

/** The whole text is the number. */
export function decimal(text: string | undefined): number | undefined {
  // Blank text is caught first because Number would turn it into 0. "1e3" gives 1000, while "12
  // pt" and "Infinity" give nothing.
  const value = text?.trim() ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : undefined
}
