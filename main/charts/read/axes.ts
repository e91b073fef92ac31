// The axes of a chart.

import { presentOrNone } from '../../../common'
import { at, attr, findChild, findChildren, flagAttr, has, intAttr, isSet, valOf, type XNode } from '../../office-graphics/xml'
import type { ChartAxisModel, ChartKind } from '../model'
import { colorIn, type ChartTheme } from './colors'
import { collectText, defaultRunProperties, isGarbage, titleLook } from './texts'

const QUARTER_TURN = 5_400_000
const AUTOMATIC_GRID = '#E6E6E6'

export interface ChartAxes {
  catAxis?: ChartAxisModel
  valAxis?: ChartAxisModel
  valAxis2?: ChartAxisModel
}

/** The second value axis stands on the right, where a chart has several plots. */
export function secondaryAxisOf(plotArea: XNode): XNode | undefined {
  return findChildren(plotArea, 'c:valAx').find(axis => valOf(axis, 'c:axPos') === 'r' && !isSet(axis, 'c:delete'))
}

export function readAxes(plotArea: XNode, kind: ChartKind, secondary: XNode | undefined, theme: ChartTheme | undefined): ChartAxes {
  const values = findChildren(plotArea, 'c:valAx')
  if (kind === 'scatter' && values.length >= 2) {
    const across = values.find(axis => valOf(axis, 'c:axPos') === 'b') ?? values[0]
    const upright = values.find(axis => axis !== across)
    return { catAxis: parseAxis(across, theme), valAxis: parseAxis(upright, theme) }
  }
  const labels = [...findChildren(plotArea, 'c:catAx'), ...findChildren(plotArea, 'c:dateAx')]
  const shown = labels.find(axis => !isSet(axis, 'c:delete')) ?? labels[0]
  const isDate = shown !== undefined && 'c:dateAx' in shown
  const catAxis = parseAxis(shown, theme)
  return {
    catAxis: isDate ? { ...catAxis, isDate } : catAxis,
    valAxis: parseAxis(values.find(axis => valOf(axis, 'c:axPos') === 'l') ?? values[0], theme),
    valAxis2: parseAxis(secondary, theme),
  }
}

/** Nothing for an axis that says nothing. */
function parseAxis(axis: XNode | undefined, theme: ChartTheme | undefined): ChartAxisModel | undefined {
  if (!axis) return undefined
  const color = (holder: XNode): string | undefined => colorIn(findChild(holder, 'a:solidFill'), theme)
  const labels = defaultRunProperties(axis)
  const labelSize = intAttr(labels, 'sz')
  const turn = intAttr(at(axis, 'c:txPr', 'a:bodyPr'), 'rot') ?? 0
  const format = attr(at(axis, 'c:numFmt'), 'formatCode')
  return presentOrNone<ChartAxisModel>({
    hidden: isSet(axis, 'c:delete') || undefined,
    min: decimal(valOf(at(axis, 'c:scaling'), 'c:min')),
    max: decimal(valOf(at(axis, 'c:scaling'), 'c:max')),
    reversed: valOf(at(axis, 'c:scaling'), 'c:orientation') === 'maxMin' || undefined,
    tickLblHidden: valOf(axis, 'c:tickLblPos') === 'none' || undefined,
    tickLblLow: valOf(axis, 'c:tickLblPos') === 'low' || undefined,
    labelColor: color(labels),
    labelSizePt: labelSize === undefined ? undefined : labelSize / 100,
    labelBold: flagAttr(labels, 'b') || undefined,
    tickLblGarbage: isGarbage(labels) || undefined,
    labelRotDeg: turn !== 0 && Math.abs(turn) <= QUARTER_TURN ? turn / 60_000 : undefined,
    numFmt: format && format !== 'General' ? format : undefined,
    lineColor: color(at(axis, 'c:spPr', 'a:ln')),
    ...gridOf(axis, color),
    majorUnit: above(0, decimal(valOf(axis, 'c:majorUnit'))),
    minorUnit: above(0, decimal(valOf(axis, 'c:minorUnit'))),
    tickLblSkip: above(1, intAttr(at(axis, 'c:tickLblSkip'), 'val')),
    tickMarkSkip: above(1, intAttr(at(axis, 'c:tickMarkSkip'), 'val')),
    standsOnCategory: valOf(axis, 'c:crossBetween') === 'midCat' || undefined,
    ...titleOf(at(axis, 'c:title'), color),
  })
}

function gridOf(axis: XNode, color: (holder: XNode) => string | undefined): ChartAxisModel {
  const grid: ChartAxisModel = {}
  // Being there is all that gridlines need to say.
  if (has(axis, 'c:majorGridlines')) {
    const line = at(axis, 'c:majorGridlines', 'c:spPr', 'a:ln')
    const own = color(line)
    const dash = valOf(line, 'a:prstDash')
    Object.assign(grid, own ? { gridColor: own } : { gridColor: AUTOMATIC_GRID, gridColorAuto: true })
    if (dash && dash !== 'solid') Object.assign(grid, { gridDash: true, gridDashVal: dash })
    grid.gridWidthEmu = above(0, intAttr(line, 'w'))
  }
  if (has(axis, 'c:minorGridlines')) {
    const line = at(axis, 'c:minorGridlines', 'c:spPr', 'a:ln')
    const own = color(line)
    Object.assign(grid, own ? { minorGridColor: own, minorGridWidthEmu: above(0, intAttr(line, 'w')) } : { minorGridAuto: true })
  }
  return grid
}

function titleOf(title: XNode, color: (holder: XNode) => string | undefined): ChartAxisModel {
  const text = collectText(title)
  if (!text) return {}
  const { sizePt, bold, italic, properties } = titleLook(title)
  return {
    title: text,
    titleOverlay: isSet(title, 'c:overlay') || undefined,
    titleSizePt: sizePt,
    titleBold: bold || undefined,
    titleItalic: italic ? true : undefined,
    titleColor: properties && color(properties),
  }
}

export function above(limit: number, value: number | undefined): number | undefined {
  return value !== undefined && value > limit ? value : undefined
}

/** The whole text is the number. */
export function decimal(text: string | undefined): number | undefined {
  const value = text?.trim() ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : undefined
}
