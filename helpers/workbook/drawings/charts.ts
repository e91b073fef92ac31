// Chart parts: the plots, their series with the values that the part keeps, the axes and what stands around.

import { readAnyChart } from '../../../main/charts/read'
import type { ChartAxisInfo, ChartInfo } from '../../../main/xlsx/contract'
import {
  allText,
  child,
  children,
  descendants,
  flagOf,
  isOn,
  numberAttribute,
  numberOf,
  readElement,
  valueOf,
  type Element,
} from '../package'
import type { Theme } from '../styles'
import { readSeries } from './chart-series'
import { solidFill } from './colors'

/**
 * Places that are missing here fall back to the right in readChart, while a place of labels that
 * is missing below is left out of the result.
 */
const LEGEND_PLACES = new Map<string, ChartInfo['legend']>(Object.entries({ r: 'right', tr: 'right', b: 'bottom', t: 'top', l: 'left' }))
const LABEL_PLACES = new Map<string, ChartInfo['dataLabelPosition']>(
  Object.entries({ ctr: 'center', inEnd: 'inside-end', outEnd: 'outside-end' }),
)
const GROUPINGS = ['clustered', 'stacked', 'percentStacked', 'standard'] as const
/**
 * These have no axes to speak of, so readChart leaves out axis titles and gridlines for them, and
 * only they can show percentages as labels.
 */
const ROUND = ['pie', 'doughnut', 'ofPie', 'pie3D']

/** Plots are named as in the part, without "Chart": "bar", "line", "pie", "doughnut", "scatter", "waterfall" and so on. */
export function readChart(xml: string, theme: Theme): ChartInfo | undefined {
  // Plots are read in the order of the file, and the first one decides what holds for the whole
  // chart: its grouping, labels, hole, scatter style and line markers. Bar direction and gap width
  // come from the first plot that has them. Without any plot the part is taken for one of the
  // newer kinds.
  const space = readElement(xml)
  const chart = child(space, 'chart')
  const area = child(chart, 'plotArea')
  const plots = area?.children.filter(({ name }) => name.endsWith('Chart')) ?? []
  if (plots.length === 0) return readExtendedChart(xml, area, theme)

  const palette = { colors: theme.colors }
  const first = plots[0]!
  const chartTypes = plots.map(({ name }) => name.slice(0, -'Chart'.length))
  const isRound = ROUND.includes(chartTypes[0]!)
  const axes = readAxes(area)
  // A plot names its axes by their ids, so its series belong to the second axis if the id of the
  // second upright one is among them. The check for undefined matters: otherwise an axis reference
  // without a value would equal a second axis that does not exist.
  const secondAxis = valueOf(uprightAxes(area)[1], 'axId')
  const series = plots.flatMap((plot, at) => {
    const isOnSecondAxis = secondAxis !== undefined && children(plot, 'axId').some(({ attributes }) => attributes['val'] === secondAxis)
    const place = { ...(at > 0 && { plot: at }), ...(isOnSecondAxis && { isOnSecondAxis }) }
    // The place is spread last and only where it differs from the usual: series of the first plot
    // carry no plot number, those of the second carry 1.
    return children(plot, 'ser').map(one => ({ ...readSeries(one, palette), ...place }))
  })
  const [category, value] = axisPair(area)
  const titleElement = child(chart, 'title')
  // A title that nobody typed is the name of the only series.
  const title = titleOf(titleElement) || (titleElement && series.length === 1 ? series[0]!.name : '')
  // Searching the known words, instead of casting the text, leaves unknown groupings out and gives
  // the result its narrow type.
  const grouping = GROUPINGS.find(one => one === valueOf(first, 'grouping'))
  const barDirection = plots.map(plot => valueOf(plot, 'barDir')).find(Boolean)
  const legend = child(chart, 'legend')
  const [min, max] = ['min', 'max'].map(name => numberOf(valueOf(value, 'scaling', name)))
  // Zero is a real size here, as for bars without gaps, so these are compared with undefined and
  // never tested for truth.
  const sizes = {
    gapWidthPct: plots.map(plot => numberOf(valueOf(plot, 'gapWidth'))).find(width => width !== undefined),
    holeSizePct: numberOf(valueOf(first, 'holeSize')),
  }
  const categoryFormat = formatOf(category)
  const scatterStyle = valueOf(first, 'scatterStyle')
  // Optional members are spread in only when they have something to say, so their keys are absent
  // and not undefined. A missing legend is "none", but a legend without a position stands on the
  // right, and a missing plotVisOnly counts as on.
  return {
    chartTypes,
    ...(barDirection && { barDirection }),
    title,
    series,
    legend: legend ? (LEGEND_PLACES.get(valueOf(legend, 'legendPos') ?? 'r') ?? 'right') : 'none',
    ...(!isRound && { axisTitles: { category: titleOf(child(category, 'title')) || null, value: titleOf(child(value, 'title')) || null } }),
    ...readLabels(first, chartTypes[0]!),
    ...(flagOf(valueOf(chart, 'plotVisOnly') ?? '1') ? {} : { showsHidden: true }),
    ...(grouping && { grouping }),
    ...(!isRound && { gridlines: child(value, 'majorGridlines') !== undefined }),
    ...((min !== undefined || max !== undefined) && {
      valueAxis: { ...(min !== undefined && { min }), ...(max !== undefined && { max }) },
    }),
    ...(categoryFormat && { categoryAxisFormat: categoryFormat }),
    ...Object.fromEntries(Object.entries(sizes).filter(([, size]) => size !== undefined)),
    ...axes,
    ...(scatterStyle && { scatterStyle }),
    ...(chartTypes[0] === 'line' && { lineMarkers: isOn(first, 'marker') }),
    ...readTitleStyle(titleElement, theme),
  }
}

/** The newer kinds of chart keep their data apart; of them only what a preview shows is read. */
function readExtendedChart(xml: string, area: Element | undefined, theme: Theme): ChartInfo | undefined {
  const model = readAnyChart(xml, theme)
  if (!model) return undefined
  // One chart may have several layouts, one for each series. If no series names any, the kind that
  // the model found has to do.
  const layouts = children(child(area, 'plotAreaRegion'), 'series').flatMap(({ attributes }) => attributes['layoutId'] ?? [])
  return {
    chartTypes: layouts.length > 0 ? layouts : [model.kind],
    title: model.title ?? '',
    series: model.series.map(({ name = '', values }) => ({ name, categories: model.categories, values: values.map(value => value ?? 0) })),
  }
}

/** The axis of the first plot's categories, and that of its values. On scatter charts both hold values; the one that lies is x. */
function axisPair(area: Element | undefined): [category: Element | undefined, value: Element | undefined] {
  const axes = area?.children.filter(({ name }) => ['catAx', 'dateAx', 'valAx', 'serAx'].includes(name)) ?? []
  const category = axes.find(({ name }) => name === 'catAx' || name === 'dateAx')
  const values = axes.filter(({ name }) => name === 'valAx')
  // With a category axis its name decides and not where it stands, because bars that lie have
  // their categories upright. Only without one does the position tell x from y.
  return category ? [category, values[0]] : [values.find(axis => !isUpright(axis)), values.find(isUpright)]
}

/**
 * Here the position decides and not the role: for bars that lie, xAxis is the axis of the values
 * and yAxis that of the categories.
 */
function readAxes(area: Element | undefined): Pick<ChartInfo, 'xAxis' | 'yAxis' | 'secondaryYAxis'> {
  const lying = axesOf(area).find(axis => !isUpright(axis))
  const [first, second] = uprightAxes(area)
  return {
    ...(lying && { xAxis: readAxis(lying) }),
    ...(first && { yAxis: readAxis(first) }),
    ...(second && { secondaryYAxis: readAxis(second) }),
  }
}

function axesOf(area: Element | undefined): Element[] {
  return area?.children.filter(({ name }) => ['catAx', 'dateAx', 'valAx'].includes(name)) ?? []
}

/**
 * The order of the file tells the first from the second. Both readChart and readAxes ask here, so
 * a series marked for the second axis and secondaryYAxis mean the same one.
 */
function uprightAxes(area: Element | undefined): Element[] {
  return axesOf(area).filter(isUpright)
}

/**
 * An axis without a position counts as lying.
 */
function isUpright(axis: Element): boolean {
  return ['l', 'r'].includes(valueOf(axis, 'axPos') ?? '')
}

function readAxis(axis: Element): ChartAxisInfo {
  const scaling = child(axis, 'scaling')
  // These stay texts until the result is built, where one that is no number loses its key while a
  // limit of 0 is kept.
  const numbers = { min: valueOf(scaling, 'min'), max: valueOf(scaling, 'max'), majorUnit: valueOf(axis, 'majorUnit') }
  const title = titleOf(child(axis, 'title'))
  const numFmt = formatOf(axis)
  return {
    ...(title && { title }),
    ...Object.fromEntries(
      Object.entries(numbers).flatMap(([name, text]) => (numberOf(text) === undefined ? [] : [[name, numberOf(text)]])),
    ),
    ...(numFmt && { numFmt }),
    majorGridlines: child(axis, 'majorGridlines') !== undefined,
    hidden: isOn(axis, 'delete'),
    reversed: valueOf(scaling, 'orientation') === 'maxMin',
  }
}

/**
 * A format that is linked to its source counts as none, as does "General", so that a code is
 * passed on only where the chart sets its own.
 */
function formatOf(element: Element | undefined): string | undefined {
  const format = child(element, 'numFmt')
  const code = format?.attributes['formatCode']
  return code && code !== 'General' && !flagOf(format?.attributes['sourceLinked']) ? code : undefined
}

/** Labels of the whole plot, else those of its first series. */
function readLabels(plot: Element, type: string): Pick<ChartInfo, 'dataLabels' | 'dataLabelPosition' | 'dataLabelFormat'> {
  const labels = child(plot, 'dLbls') ?? child(plot, 'ser', 'dLbls')
  if (!labels || isOn(labels, 'delete')) return { dataLabels: 'none' }
  // A switch that is missing counts as off, so its presence is checked before its value.
  const [value, percent, category] = ['showVal', 'showPercent', 'showCatName'].map(
    name => child(labels, name) !== undefined && isOn(labels, name),
  )
  // A pie with percent and category gives "category-percent", and with the value too
  // "category-value-percent"; value and percent without the category give just "percent".
  // Elsewhere percent and category are ignored: a bar chart that switches on only these shows
  // "none".
  const shown =
    ROUND.includes(type) && percent
      ? category
        ? value
          ? 'category-value-percent'
          : 'category-percent'
        : 'percent'
      : value
        ? 'value'
        : 'none'
  const place = LABEL_PLACES.get(valueOf(labels, 'dLblPos') ?? '')
  const format = formatOf(labels)
  return { dataLabels: shown, ...(place && { dataLabelPosition: place }), ...(format && { dataLabelFormat: format }) }
}

/**
 * A typed title gives one line for each paragraph, its runs joined without a gap. Otherwise the
 * cached text of the referenced cells is taken. Without either the result is empty, which callers
 * treat as no title.
 */
function titleOf(title: Element | undefined): string {
  const rich = child(title, 'tx', 'rich')
  if (!rich)
    return descendants(child(title, 'tx', 'strRef', 'strCache'), 'v')
      .map(allText)
      .join('')
  return children(rich, 'p')
    .map(paragraph => descendants(paragraph, 't').map(allText).join(''))
    .join('\n')
}

function readTitleStyle(title: Element | undefined, theme: Theme): Pick<ChartInfo, 'titleStyle'> {
  const paragraph = child(title, 'tx', 'rich', 'p') ?? child(title, 'txPr', 'p')
  // The first run's own look wins as a whole over the defaults of the paragraph; the two are not
  // merged. If the run sets only bold, a size among the defaults is not read.
  const look = child(paragraph, 'r', 'rPr') ?? child(paragraph, 'pPr', 'defRPr')
  if (!look) return {}
  const size = numberAttribute(look, 'sz')
  const color = solidFill(look, { colors: theme.colors })
  const bold = look.attributes['b']
  // Sizes are kept in hundredths of a point, so 1200 becomes 12. Bold that is switched off is
  // still reported, unlike bold that is not mentioned.
  const style = {
    ...(size !== undefined && { size: size / 100 }),
    ...(bold !== undefined && { bold: flagOf(bold) }),
    ...(color && { color }),
  }
  return Object.keys(style).length > 0 ? { titleStyle: style } : {}
}
