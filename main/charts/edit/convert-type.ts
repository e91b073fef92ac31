// A chart that becomes one of another type. Its series stay, as far as the new plot can hold what they say.

import {
  ElementFinder,
  addChildren,
  editChild,
  editFirst,
  element,
  firstTagAttr,
  setAttrs,
  withoutElements,
} from '../../office-graphics/markup'
import { applySplices } from '../../office-graphics/xml'
import type { ChartEdit, EditableType } from './chart-edit'
import { LINE_WIDTH_EMU, PLOT_OF, axisIdsXml, axisXml, chartSettings, isRound, plotEndXml, plotStartXml, withUsualPrefix } from '../parts'
import { ChartEditError, childNamed, childrenNamed, putSetting, withoutChildren } from './elements'
import { editOnlyPlot, plotNames, withoutUnfitPositions } from './plots'
import { FILLS } from './points'
import { LABELS_ORDER, SERIES_ORDER, SHAPE_ORDER } from './schema-orders'

type ChartType = NonNullable<ChartEdit['chartType']>

const CONVERTIBLE = ['c:barChart', 'c:lineChart', 'c:areaChart', 'c:pieChart', 'c:doughnutChart']
const REFUSALS = {
  none: 'This chart type cannot be converted.',
  several: 'Combo charts cannot be converted.',
  other: (plot: string) => `Converting a ${plot} is not supported.`,
}
const HAS_AXES = new Set(['c:barChart', 'c:lineChart', 'c:areaChart'])
const AXES = ['c:catAx', 'c:valAx', 'c:dateAx', 'c:serAx']
const CATEGORY_AXIS = 900_000_001
const VALUE_AXIS = 900_000_002

const LINE_FILLS = ['a:solidFill', 'a:gradFill', 'a:pattFill']
const NO_MARKER = `<c:marker>${chartSettings({ symbol: 'none' })}</c:marker>`

/** What a series and its points say of one look only. */
const LOOK = ['c:invertIfNegative', 'c:marker', 'c:smooth', 'c:shape', 'c:explosion']

/** What only series on axes have. Their own colour is among it: it would paint all slices alike. */
const OF_AXES = ['c:spPr', 'c:pictureOptions', 'c:trendline', 'c:errBars']

/** What the chart can be turned out of. Nothing for kinds that stay what they are, and for several in one chart. */
export function convertibleType(chartXml: string): EditableType | undefined {
  const xml = withUsualPrefix(chartXml)
  const plots = plotNames(xml)
  const [plot] = plots
  if (plots.length !== 1 || !plot || !CONVERTIBLE.includes(plot)) return undefined
  if (plot === 'c:barChart') return firstTagAttr(xml, 'c:barDir', 'val') === 'bar' ? 'bar' : 'column'
  return plot.slice('c:'.length, -'Chart'.length) as EditableType
}

export function convertChartType(chartXml: string, type: ChartType): string {
  const converted = editOnlyPlot(chartXml, CONVERTIBLE, REFUSALS, (plotXml, plot) => {
    if (plot !== PLOT_OF[type]) return convertedPlot(plotXml, plot, type)
    return editFirst(plotXml, 'c:barDir', direction => setAttrs(direction, { val: type === 'bar' ? 'bar' : 'col' }))
  })
  return isRound(type) ? withoutElements(converted, AXES) : converted
}

/** With its axes behind it, where the old plot had none. */
function convertedPlot(plotXml: string, plot: string, type: ChartType): string {
  const target = PLOT_OF[type]
  const grouping = firstTagAttr(plotXml, 'c:grouping', 'val')
  const series = childrenNamed(plotXml, 'c:ser').map(one => fittingSeries(one, plot, target, grouping))
  if (series.length === 0) throw new ChartEditError('This chart has no series to convert.')
  const labels = editChild(childNamed(plotXml, 'c:dLbls') ?? '', LABELS_ORDER, 'c:dLblPos', () => undefined)
  const start = plotStartXml(type, grouping) + series.join('') + labels + plotEndXml(type, grouping)
  if (isRound(type)) return `<${target}>${start}</${target}>`

  const hadAxes = HAS_AXES.has(plot)
  const axisIds = hadAxes ? childrenNamed(plotXml, 'c:axId').join('') : axisIdsXml(CATEGORY_AXIS, VALUE_AXIS)
  if (axisIds === '') throw new ChartEditError('This chart has no axes to convert.')
  return `<${target}>${start}${axisIds}</${target}>${hadAxes ? '' : newAxesXml(type)}`
}

/** Without what the schema or the look of the new plot has no place for. */
function fittingSeries(series: string, plot: string, target: string, grouping: string | undefined): string {
  const painted = (plot === 'c:lineChart') === (target === 'c:lineChart') ? series : repainted(series, target === 'c:lineChart')
  const plain = withoutUnfitPositions(withoutElements(painted, LOOK), target, grouping)
  if (target !== 'c:lineChart') return HAS_AXES.has(target) ? plain : withoutChildren(plain, OF_AXES)
  const unmarked = editChild(withoutChildren(plain, ['c:pictureOptions']), SERIES_ORDER, 'c:marker', () => NO_MARKER)
  return putSetting(unmarked, SERIES_ORDER, 'smooth', 0)
}

/** What filled an area colours the line, and the reverse. Areas mostly have no line, and lines none around what they become. */
function repainted(series: string, becomesLine: boolean): string {
  const shapes = new ElementFinder(series)
  const places = [...shapes.all('c:spPr')].filter(({ from }) => !isInLabels(shapes, from))
  return applySplices(
    series,
    places.map(({ from, to }) => ({ from, to, insert: becomesLine ? asLine(series.slice(from, to)) : asArea(series.slice(from, to)) })),
  )
}

function asLine(shape: string): string {
  const fill = LINE_FILLS.map(name => childNamed(shape, name)).find(Boolean) ?? ''
  const line = element('a:ln', { w: LINE_WIDTH_EMU, cap: 'rnd' }, `${fill}<a:round/>`)
  return addChildren(withoutChildren(shape, [...FILLS, 'a:ln']), SHAPE_ORDER, 'a:ln', line)
}

function asArea(shape: string): string {
  const line = childNamed(shape, 'a:ln') ?? ''
  const fill = line && LINE_FILLS.map(name => childNamed(line, name)).find(Boolean)
  const bare = withoutChildren(shape, [...FILLS, 'a:ln'])
  return fill ? addChildren(bare, SHAPE_ORDER, 'a:solidFill', fill) : bare
}

function isInLabels(finder: ElementFinder, at: number): boolean {
  return ['c:dLbls', 'c:marker', 'c:trendline', 'c:errBars'].some(name =>
    [...finder.all(name)].some(({ from, to }) => from < at && at < to),
  )
}

function newAxesXml(type: ChartType): string {
  const [category, value] = type === 'bar' ? (['l', 'b'] as const) : (['b', 'l'] as const)
  return (
    axisXml({ name: 'catAx', id: CATEGORY_AXIS, crossing: VALUE_AXIS, side: category }) +
    axisXml({ name: 'valAx', id: VALUE_AXIS, crossing: CATEGORY_AXIS, side: value, look: '<c:majorGridlines/>' })
  )
}
