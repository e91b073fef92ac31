// A chart that becomes one of another type. Its series stay, as far as the new plot can hold what they say.

import {
  ElementFinder,
  addChildren,
  editChild,
  editFirst,
  element,
  firstElement,
  firstTagAttr,
  rawAttr,
  readRoot,
  setAttrs,
  withoutElements,
  type MarkupElement,
} from '../../office-graphics/markup'
import { applySplices } from '../../office-graphics/xml'
import { CHARTS, CHART_TYPES, EDITABLE_TYPES, isEditable, isRound, type ChartType, type EditableType } from '../kinds'
import {
  LINE_WIDTH_EMU,
  SECOND_AXES,
  aboveXml,
  axisIdsXml,
  axisXml,
  chartSettings,
  plotXml,
  secondLineXml,
  withUsualPrefix,
} from '../parts'
import { withAxisFormats } from './axis-formats'
import { ChartEditError, childNamed, childrenNamed, putSetting, withoutChildren } from './elements'
import { editOnlyPlot, plotNames, withoutUnfitPositions } from './plots'
import { FILLS } from './points'
import { LABELS_ORDER, PLOT_ORDER, SERIES_ORDER, SHAPE_ORDER } from './schema-orders'

/** The type of a chart with one plot. */
type PlainType = Exclude<EditableType, 'combo'>

/**
 * Both bar and column stand here under their one shared element name. For a type with several
 * plots, only the first counts.
 */
const CONVERTIBLE = EDITABLE_TYPES.map(type => CHARTS[type].plots[0])
const REFUSALS = {
  none: 'This chart type cannot be converted.',
  several: 'Combo charts cannot be converted.',
  other: (plot: string) => `Converting a ${plot} is not supported.`,
}
/**
 * Taken from the kinds that are not round, so a new editable kind with axes joins without a change
 * here. Plots outside this set can neither be merged into one nor lend their axes.
 */
const HAS_AXES = new Set(EDITABLE_TYPES.filter(type => !isRound(type)).map(type => CHARTS[type].plots[0]))
const AXES = ['c:catAx', 'c:valAx', 'c:dateAx', 'c:serAx']
/**
 * These two ids serve only where the old plot had no axes. The plot and the axes made for it must
 * bear the same pair, or the plot would point at nothing.
 */
const CATEGORY_AXIS = 900_000_001
const VALUE_AXIS = 900_000_002

/**
 * The order counts: where a shape holds several of these, the first in this list is taken.
 */
const LINE_FILLS = ['a:solidFill', 'a:gradFill', 'a:pattFill']
const NO_MARKER = `<c:marker>${chartSettings({ symbol: 'none' })}</c:marker>`

/** What a series and its points say of one look only. */
const LOOK = ['c:invertIfNegative', 'c:marker', 'c:smooth', 'c:shape', 'c:explosion']

/** What only series on axes have. Their own colour is among it: it would paint all slices alike. */
const OF_AXES = ['c:spPr', 'c:pictureOptions', 'c:trendline', 'c:errBars']

/** Nothing for what only other programs make. */
export function chartTypeOf(chartXml: string): ChartType | undefined {
  // The lookups below compare names with the prefix written out, so the text has to be brought to
  // that prefix first.
  const xml = withUsualPrefix(chartXml)
  const [plot, ...others] = plotNames(xml)
  if (!plot) return undefined
  // Several plots make a combo only if each has axes: columns and a line do, a pie beside columns
  // gives undefined.
  if (others.length > 0) return [plot, ...others].every(name => HAS_AXES.has(name)) ? 'combo' : undefined
  // Bar and column charts are the same element, so the direction alone tells them apart. Anything
  // but "bar", a missing direction included, counts as column.
  if (plot === 'c:barChart') return firstTagAttr(xml, 'c:barDir', 'val') === 'bar' ? 'bar' : 'column'
  return CHART_TYPES.find(type => CHARTS[type].plots[0] === plot)
}

/** What the chart can be turned out of. Nothing for kinds that stay what they are. */
export function convertibleType(chartXml: string): EditableType | undefined {
  const type = chartTypeOf(chartXml)
  return type && isEditable(type) ? type : undefined
}

export function convertChartType(chartXml: string, type: EditableType): string {
  // The second argument is the chart before the change, since the converted text may have lost the
  // axes or plots it started with.
  return withAxisFormats(converted(chartXml, type), chartXml)
}

function converted(chartXml: string, type: EditableType): string {
  // A chart that is a combo already comes back untouched. Any other becomes columns first, and its
  // last series is then taken out as the line.
  if (type === 'combo') return convertibleType(chartXml) === 'combo' ? chartXml : withLine(converted(chartXml, 'column'))
  const [target] = CHARTS[type].plots
  // Merging comes first, because the edit behind it works on a single plot. Plots that could not
  // be merged are still several here.
  const plain = editOnlyPlot(inOnePlot(chartXml, target), CONVERTIBLE, REFUSALS, (oldXml, plot) => {
    // From bar to column or back the element stays, with its series, labels and axis ids, and only
    // its direction is rewritten.
    if (plot !== target) return convertedPlot(oldXml, plot, type)
    return editFirst(oldXml, 'c:barDir', direction => setAttrs(direction, { val: type === 'bar' ? 'bar' : 'col' }))
  })
  // Round plots refer to no axes, so those that served the old plot would be left over in the plot
  // area.
  return isRound(type) ? withoutElements(plain, AXES) : plain
}

/** The last series becomes a line with axes of its own. */
function withLine(chartXml: string): string {
  return editFirst(chartXml, 'c:plotArea', area => {
    const plot = firstElement(area, 'c:barChart') ?? ''
    const columns = [...new ElementFinder(area).all('c:ser')]
    const last = columns.at(-1)
    // The last axis marks where the second pair goes, so that all axes stay together behind the
    // plots.
    const axis = readRoot(area)?.children.findLast(({ name }) => AXES.includes(name))
    // With a single series nothing would remain as columns once the line is taken out.
    if (columns.length < 2 || !last || !axis) throw new ChartEditError('Columns and a line take two series.')
    const line = fittingSeries(area.slice(last.from, last.to), 'c:barChart', 'c:lineChart', undefined)
    const plotTo = area.indexOf(plot) + plot.length
    // All three positions refer to the area as it was, so the changes are applied in one go; one
    // after another, the first would shift the rest.
    return applySplices(area, [
      { from: last.from, to: last.to, insert: '' },
      { from: plotTo, to: plotTo, insert: secondLineXml(line + fittingLabels(plot, 'c:lineChart')) },
      { from: axis.to, to: axis.to, insert: SECOND_AXES },
    ])
  })
}

/** Combined charts, such as columns and a line, keep the axes of their first plot. */
function inOnePlot(chartXml: string, target: string): string {
  return editFirst(chartXml, 'c:plotArea', area => {
    const children = readRoot(area)?.children ?? []
    const textOf = ({ from, to }: MarkupElement): string => area.slice(from, to)
    const plots = children.filter(({ name }) => name.endsWith('Chart'))
    const [first, ...others] = plots
    // A single plot needs no merging, and a mix with a plot that has no axes is handed back as it
    // is.
    if (!first || others.length === 0 || !plots.every(({ name }) => HAS_AXES.has(name))) return area
    // A plot that already has the wanted type is the better frame, since its series need no
    // fitting. The axes still come from the first plot, whichever is kept.
    const kept = plots.find(({ name }) => name === target) ?? first
    const grouping = firstTagAttr(textOf(kept), 'c:grouping', 'val')
    const series = plots.flatMap(plot =>
      childrenNamed(textOf(plot), 'c:ser').map(one => (plot.name === kept.name ? one : fittingSeries(one, plot.name, kept.name, grouping))),
    )
    const axes = childrenNamed(textOf(first), 'c:axId')
    // An axis is left over when its own id is not among those the first plot names. With columns
    // on 1 and 2 and a line on 3 and 4, axes 3 and 4 go.
    const isLeft = (axis: MarkupElement): boolean =>
      AXES.includes(axis.name) && !axes.some(id => rawAttr(id, 'val') === firstTagAttr(textOf(axis), 'c:axId', 'val'))
    // Series and axis ids are taken out and put back at their places in the schema order, while
    // the other settings of the kept plot stay.
    const bare = withoutChildren(textOf(kept), ['c:ser', 'c:axId'])
    const plot = addChildren(addChildren(bare, PLOT_ORDER, 'c:ser', series.join('')), PLOT_ORDER, 'c:axId', axes.join(''))
    // Every old plot is cut, the kept one too. The merged plot is written where the first one
    // stood, which keeps it ahead of the axes.
    const gone = children.filter(child => plots.includes(child) || isLeft(child))
    return applySplices(
      area,
      gone.map(({ from, to }) => ({ from, to, insert: from === first.from ? plot : '' })),
    )
  })
}

/** With its axes behind it, where the old plot had none. */
function convertedPlot(oldXml: string, plot: string, type: PlainType): string {
  const [target] = CHARTS[type].plots
  const grouping = firstTagAttr(oldXml, 'c:grouping', 'val')
  const all = childrenNamed(oldXml, 'c:ser').map(one => fittingSeries(one, plot, target, grouping))
  if (all.length === 0) throw new ChartEditError('This chart has no series to convert.')
  const series = all.join('') + fittingLabels(oldXml, target)
  if (isRound(type)) return plotXml({ type, series })

  const hadAxes = HAS_AXES.has(plot)
  // Reusing the old ids keeps the axes in the plot area attached to the new plot, so they need not
  // be rebuilt.
  const axes = hadAxes ? childrenNamed(oldXml, 'c:axId').join('') : axisIdsXml(CATEGORY_AXIS, VALUE_AXIS)
  if (axes === '') throw new ChartEditError('This chart has no axes to convert.')
  return plotXml({ type, grouping, series, axes }) + (hadAxes ? '' : newAxesXml(type))
}

/** The labels of the whole plot. */
function fittingLabels(plot: string, target: string): string {
  // The position is replaced by the one for the new plot, or taken out where there is none. Other
  // settings of the labels stay.
  return editChild(childNamed(plot, 'c:dLbls') ?? '', LABELS_ORDER, 'c:dLblPos', () => aboveXml(target) || undefined)
}

/** Without what the schema or the look of the new plot has no place for. */
function fittingSeries(series: string, plot: string, target: string, grouping: string | undefined): string {
  // Colours move only when exactly one side is a line. From columns to a pie, or from line to
  // line, the series is left as painted.
  const painted = (plot === 'c:lineChart') === (target === 'c:lineChart') ? series : repainted(series, target === 'c:lineChart')
  const plain = withoutUnfitPositions(withoutElements(painted, LOOK), target, grouping)
  // For round plots the colour of the series goes, but only as its direct child: points keep
  // colours of their own.
  if (target !== 'c:lineChart') return HAS_AXES.has(target) ? plain : withoutChildren(plain, OF_AXES)
  // Markers were cut with the rest of the look, so one that says "none" is put in, and smoothing
  // is set to 0 instead of being left unsaid.
  const unmarked = editChild(withoutChildren(plain, ['c:pictureOptions']), SERIES_ORDER, 'c:marker', () => NO_MARKER)
  return putSetting(unmarked, SERIES_ORDER, 'smooth', 0)
}

/** What filled an area colours the line, and the reverse. Areas mostly have no line, and lines none around what they become. */
function repainted(series: string, becomesLine: boolean): string {
  const shapes = new ElementFinder(series)
  // Takes in the shapes of single points as well as that of the series. Shapes of labels, markers,
  // trendlines and error bars are skipped, as their fill is not that of the area or line.
  const places = [...shapes.all('c:spPr')].filter(({ from }) => !isInLabels(shapes, from))
  return applySplices(
    series,
    places.map(({ from, to }) => ({ from, to, insert: becomesLine ? asLine(series.slice(from, to)) : asArea(series.slice(from, to)) })),
  )
}

function asLine(shape: string): string {
  // A shape with none of these fills gives an empty text, and the line then has a width but names
  // no colour.
  const fill = LINE_FILLS.map(name => childNamed(shape, name)).find(Boolean) ?? ''
  const line = element('a:ln', { w: LINE_WIDTH_EMU, cap: 'rnd' }, `${fill}<a:round/>`)
  return addChildren(withoutChildren(shape, [...FILLS, 'a:ln']), SHAPE_ORDER, 'a:ln', line)
}

function asArea(shape: string): string {
  const line = childNamed(shape, 'a:ln') ?? ''
  const fill = line && LINE_FILLS.map(name => childNamed(line, name)).find(Boolean)
  const bare = withoutChildren(shape, [...FILLS, 'a:ln'])
  // The name only tells where in the schema order the fill goes; a gradient or pattern is put at
  // the same place.
  return fill ? addChildren(bare, SHAPE_ORDER, 'a:solidFill', fill) : bare
}

function isInLabels(finder: ElementFinder, at: number): boolean {
  return ['c:dLbls', 'c:marker', 'c:trendline', 'c:errBars'].some(name =>
    [...finder.all(name)].some(({ from, to }) => from < at && at < to),
  )
}

function newAxesXml(type: PlainType): string {
  // Bars lie on their side, so their categories stand at the left and their values at the bottom;
  // for other types it is the reverse.
  const [category, value] = type === 'bar' ? (['l', 'b'] as const) : (['b', 'l'] as const)
  return (
    axisXml({ name: 'catAx', id: CATEGORY_AXIS, crossing: VALUE_AXIS, side: category }) +
    axisXml({ name: 'valAx', id: VALUE_AXIS, crossing: CATEGORY_AXIS, side: value, look: '<c:majorGridlines/>' })
  )
}
