// A chart part to what it shows. Only what the part itself keeps is read, never its workbook.

import { PositionRoom, isDateFormat, shadeOf, withUsualPrefix } from '../parts'
import { ACCENT_SLOTS } from '../../office-graphics/colors'
import { present } from '../../../common'
import {
  at,
  attr,
  childrenOf,
  findChild,
  findChildren,
  flagAttr,
  has,
  intAttr,
  isSet,
  rootOf,
  valOf,
  type XNode,
  textOf,
} from '../../office-graphics/xml'
import { CHARTS, type ChartKind } from '../kinds'
import type { ChartBorder, ChartDates, ChartSeriesModel, LegendLayout, ChartModel, TimeUnit } from '../model'
import { readFill, type Fill } from '../../office-graphics/paints'
import { lineLook } from './added-lines'
import { CLEAR, borderIn, fillColorIn, type ChartTheme } from './colors'
import { above, decimal, readAxes, secondaryAxisOf, type Plot } from './axes'
import { readLabels } from './labels'
import { formatOf, readNumPoints } from './points'
import { readSeries, referenceIn } from './series'
import { readUserShapes } from './user-shapes'
import { untypedTitle } from '../words'
import { chartText, defaultRunProperties, edgePlace, isGarbage, pointSize, textColor, titleLook, titleText } from './texts'

/**
 * Reads the XML of a chart part into one flat model. parseChartXml first finds the plots; the main
 * one decides the kind of chart and most plot settings, and the others add their series when they
 * share its axes. Labels are read before the series, because the series need them, and the series
 * before the title, because a lone series may lend its name. Smaller readers then each return a
 * part of the model, which are spread into one object, where a later part overrides an earlier
 * one. A chart without a known plot gives nothing.
 */
export interface ChartReading {
  /** Fills of a chart may be pictures, which only the reader of the slide can find. */
  resolveFill?: (spPr: XNode) => Fill | undefined
  /** Also tells the cells that series show, and keeps those whose values stand there alone. */
  withCells?: boolean
  /** The text of the part that holds what is drawn onto the chart. */
  userShapes?: string
}

const SURFACES = ['c:surface3DChart', 'c:surfaceChart']
const MADE = Object.values(CHARTS)

/** Plots that share a pair of axes. The first that is there gives the chart its kind. */
const CARTESIAN_KINDS = new Set<ChartKind>(['bar', 'area', ...MADE.flatMap(kind => (kind.standsOn === 'categories' ? kind.drawnAs : []))])
/**
 * Pairs a kind with the element names of the first chart type drawn as that kind. The order of the
 * kinds matters: bars come before areas, and areas before the rest, when the main plot is chosen.
 */
const CARTESIAN_PLOTS = [...CARTESIAN_KINDS].map(kind => [kind, MADE.find(({ drawnAs }) => drawnAs === kind)!.plots] as const)

/** Plots that stand alone; the first that is there counts. */
const OTHER_PLOTS = [
  ...MADE.filter(({ standsOn }) => standsOn !== 'categories').flatMap(({ drawnAs, plots }) => plots.map(name => [drawnAs, name] as const)),
  ...SURFACES.map(name => ['surface', name] as const),
]

const TIME_UNITS: readonly TimeUnit[] = ['days', 'months', 'years']
/**
 * One of these elements anywhere in the plot area is enough to give the chart depth.
 */
const SOLID = ['c:bar3DChart', 'c:area3DChart', 'c:line3DChart', 'c:pie3DChart', ...SURFACES]
const BLANKS = ['zero', 'span'] as const
/** The widths of lines whose series say nothing of theirs, in each look of a style; the usual one in the first. */
const LINE_WIDTHS_PT = [undefined, 3.75, 3.75, 5.25, 3.75, 3.75]
/** The size of titles in charts that name none at all. */
const TITLE_PT = 18

/** Nothing for a text that is no chart, has no values, or shows them in a way that is not drawn here. */
export function parseChartXml(
  xml: string,
  theme: ChartTheme | undefined,
  { resolveFill = plainFills(theme), withCells = false, userShapes }: ChartReading = {},
): ChartModel | undefined {
  // Prefixes are made uniform before parsing, since the lookups here name elements with the "c:"
  // prefix.
  const chartSpace = rootOf(withUsualPrefix(xml))
  // Another root leaves an empty chart, which has no plots and so ends at the check for the main
  // plot.
  const chart = 'c:chartSpace' in chartSpace ? at(chartSpace, 'c:chart') : {}
  const plotArea = at(chart, 'c:plotArea')
  const cartesian = cartesianPlots(plotArea)
  // Plots on shared axes come first. One that stands alone is looked for only when there are none
  // of them, so a pie beside columns is not read.
  const main = cartesian[0] ?? otherPlot(plotArea)
  if (!main) return undefined

  const hasSeveralPlots = cartesian.length > 1
  const plots = hasSeveralPlots ? cartesian : [main]
  // A second value axis is looked for only where a second plot could use it.
  const secondary = hasSeveralPlots ? secondaryAxisOf(plotArea, main.node) : undefined
  const secondaryAxisId = secondary && valOf(secondary, 'c:axId')
  const dataLabels = readLabels(
    plots.map(({ node }) => node),
    theme,
  )
  const { series, ...labels } = readSeries(plots, {
    theme,
    dataLabels,
    room: new PositionRoom(),
    secondaryAxisId,
    hasSeveralPlots,
    withCells,
    // Older programs name their language, and mean straight lines by saying nothing of them.
    areLinesCurved: !has(chartSpace, 'c:lang'),
    inPart: childrenOf(plotArea).flatMap(plot => findChildren(plot, 'c:ser')),
  })
  // A caller that asked for the cells gets the model even without series.
  if (series.length === 0 && !withCells) return undefined

  const palette = themePalette(theme)
  const text = chartText(chartSpace, theme)
  const axes = readAxes(plotArea, main, secondary, theme)
  const valuesFormat = formatOf(at(main.node, 'c:ser', main.kind === 'scatter' ? 'c:yVal' : 'c:val'))
  // The format of the first series stands in only if the chart shows labels and they state none.
  const dataLabelFmt = dataLabels.dataLabelFmt ?? (dataLabels.dataLabels && valuesFormat)
  const border = (spPr: XNode): ChartBorder | undefined => borderIn(spPr, theme)
  const chartSpPr = at(chartSpace, 'c:spPr')
  // Parts spread later win, so the label format worked out above must follow the data labels to
  // replace theirs. An area fill of "none" is dropped for the plot but kept for the whole chart.
  // Hidden cells count as shown only if the file has the setting and turns it off; a missing
  // setting does not.
  return present<ChartModel>({
    kind: main.kind,
    ...labels,
    series: inStyle(series, styleOf(chartSpace), palette).map(own => withOwnFormat(own, dataLabelFmt)),
    ...depthOf(chart, plotArea),
    ...plotSettings(main, plotArea, theme),
    showsHidden: (has(chart, 'c:plotVisOnly') && !isSet(chart, 'c:plotVisOnly')) || undefined,
    dataTable: dataTableOf(findChild(plotArea, 'c:dTable')),
    blanks: BLANKS.find(way => way === valOf(chart, 'c:dispBlanksAs')),
    ...legendOf(findChild(chart, 'c:legend'), theme),
    plotLayout: innerLayout(plotArea),
    plotFill: painted(resolveFill(at(plotArea, 'c:spPr'))),
    plotBorder: border(at(plotArea, 'c:spPr')),
    bgFill: resolveFill(chartSpPr),
    border: border(chartSpPr),
    isBorderless: has(at(chartSpPr, 'a:ln'), 'a:noFill') || undefined,
    themePalette: palette,
    ...text,
    ...titleOf(chart, series, text, theme),
    ...dataLabels,
    dataLabelFmt,
    ...axes,
    dates: axes.catAxis?.isDate ? datesOf(plotArea, main) : undefined,
    userShapes: readUserShapes(chartSpace, userShapes, theme),
  })
}

/** Only where its labels have another than those of the chart. */
function withOwnFormat({ labelFormat, ...series }: ChartSeriesModel, format = ''): ChartSeriesModel {
  // With "0%" for the chart, a series with "0%" loses its format and one with "0.0" keeps it. A
  // chart without a format counts as having an empty one.
  return labelFormat === undefined || labelFormat === format ? series : { ...series, labelFormat }
}

/** Nothing where the categories are no days. */
function datesOf(plotArea: XNode, { node }: Plot): ChartDates | undefined {
  const axis = findChild(plotArea, 'c:dateAx') ?? {}
  const categories = at(node, 'c:ser', 'c:cat')
  // The format of the categories sits beside their numbers, either in the cache of a reference or
  // among numbers written out in the chart.
  const cache = findChild(at(categories, 'c:numRef'), 'c:numCache') ?? at(categories, 'c:numLit')
  const serials = readNumPoints(categories, new PositionRoom())
  const format = attr(at(axis, 'c:numFmt'), 'formatCode') ?? ''
  // The format of the axis goes before that of the categories, and the last entry is the fallback.
  // It must itself pass as a date format, because the first entry is later taken without a check.
  const formats = [format, textOf(at(cache, 'c:formatCode')), 'yyyy-mm-dd'].filter(isDateFormat)
  // A gap among the days rules out a date axis. So does an axis that is set automatically when
  // only the fallback is left, since nothing then shows that the numbers are days.
  if (serials.length === 0 || serials.includes(null) || (formats.length === 1 && isSet(axis, 'c:auto'))) return undefined
  const unitAt = (name: string): TimeUnit | undefined => TIME_UNITS.find(unit => unit === valOf(axis, name))
  // A step must be above 0. Without one its unit is ignored as well.
  const by = above(0, decimal(valOf(axis, 'c:majorUnit')))
  return present({
    serials: serials as number[],
    unit: unitAt('c:baseTimeUnit') ?? 'days',
    format: formats[0]!,
    step: by === undefined ? undefined : { by, unit: unitAt('c:majorTimeUnit') ?? 'days' },
  })
}

/** Without a format of its own, the first value axis writes numbers as the cells do. */
export function themePalette(theme: ChartTheme | undefined): string[] | undefined {
  // Documents have them without "#".
  const accents = ACCENT_SLOTS.flatMap(slot => theme?.colors[slot]?.replace(/^#?/, '#') ?? [])
  // One missing accent drops the whole palette, because a shorter list would shift the accents
  // after it to wrong places.
  return accents.length === ACCENT_SLOTS.length ? accents : undefined
}

function cartesianPlots(plotArea: XNode): Plot[] {
  // The newer form hides the one in three dimensions.
  const plots = CARTESIAN_PLOTS.flatMap(([kind, names]): Plot[] => {
    // Only the first name that occurs counts, but all elements of that name are kept, so two bar
    // plots on different axes both stay.
    const found = names.map(name => findChildren(plotArea, name)).find(({ length }) => length > 0) ?? []
    return found.map(node => ({ kind, node }))
  })
  // Stock charts are read as lines and keep a mark. They come after the other plots and are the
  // main one only when alone or beside scatter plots.
  const stocks = findChildren(plotArea, 'c:stockChart').map((node): Plot => ({ kind: 'line', node, isStock: true }))
  const all = [...plots, ...stocks]
  // Scatter plots join only where there is something to join. Alone they are not returned here,
  // which leaves them to the search for plots that stand by themselves.
  return all.length === 0 ? [] : [...all, ...findChildren(plotArea, 'c:scatterChart').map((node): Plot => ({ kind: 'scatter', node }))]
}

function otherPlot(plotArea: XNode): Plot | undefined {
  // The order of the list decides, not the order in the file.
  for (const [kind, name] of OTHER_PLOTS) {
    const node = findChild(plotArea, name)
    if (node) return { kind, node }
  }
  return undefined
}

function depthOf(chart: XNode, plotArea: XNode): Partial<ChartModel> {
  // A flat chart gets none of these fields, even if it carries view settings.
  if (!childrenOf(plotArea).some(child => SOLID.some(name => name in child))) return {}
  const view = at(chart, 'c:view3D')
  const value = (name: string, holder = view): number | undefined => intAttr(at(holder, name), 'val')
  // One axis of series that is neither deleted nor without labels is enough.
  const serAxLabels = findChildren(plotArea, 'c:serAx').some(axis => !isSet(axis, 'c:delete') && valOf(axis, 'c:tickLblPos') !== 'none')
  // The angles come from the view of the chart, but the gap from the plot itself. Missing settings
  // are filled in with 15 and 20 degrees, right-angled axes and a gap of 150 percent.
  const common = (plot: XNode) => ({
    rotX: value('c:rotX') ?? 15,
    rotY: value('c:rotY') ?? 20,
    rAngAx: flagAttr(at(view, 'c:rAngAx'), 'val') ?? true,
    gapDepthPct: value('c:gapDepth', plot) ?? 150,
    serAxLabels,
  })
  const bars = findChild(plotArea, 'c:bar3DChart')
  const areas = ['c:area3DChart', ...SURFACES].map(name => findChild(plotArea, name)).find(Boolean)
  // The plain rotation is passed on without a default, so here a missing angle can still be told
  // from a stated 15.
  return {
    pseudo3D: true,
    rotXDeg: value('c:rotX'),
    bar3D: bars && { ...common(bars), depthPct: value('c:depthPercent') ?? 100 },
    area3D: areas && common(areas),
  }
}

function plotSettings({ kind, node }: Plot, plotArea: XNode, theme: ChartTheme | undefined): Partial<ChartModel> {
  const value = (name: string, holder = node): number | undefined => intAttr(at(holder, name), 'val')
  // Tells three cases apart: a missing element gives undefined, one with an unreadable number
  // gives 0, and otherwise the number counts.
  const ifGiven = (name: string): number | undefined => (valOf(node, name) === undefined ? undefined : (value(name) ?? 0))
  // Lines from high to low and bars between open and close may hang on an ordinary line plot, so
  // the first plot with either counts as stock, whichever plot is the main one.
  const stock = childrenOf(plotArea).find(plot => 'c:stockChart' in plot || has(plot, 'c:hiLowLines') || has(plot, 'c:upDownBars'))
  const bars = at(stock ?? {}, 'c:upDownBars')
  // Read from the up and down bars, not from the columns, whose gap is a separate setting further
  // down. A negative gap is dropped.
  const gap = value('c:gapWidth', bars)
  const barColor = (spPr: XNode): string | undefined => (has(spPr, 'a:noFill') ? CLEAR : fillColorIn(spPr, theme))
  const settings: Partial<ChartModel> = {
    scatterStyle: valOf(at(plotArea, 'c:scatterChart'), 'c:scatterStyle'),
    stock:
      stock &&
      present({
        hiLowLines: has(stock, 'c:hiLowLines') ? lineLook(at(stock, 'c:hiLowLines'), theme) : undefined,
        upDownBars: has(stock, 'c:upDownBars'),
        gapWidthPct: gap !== undefined && gap >= 0 ? gap : undefined,
        upColor: barColor(at(bars, 'c:upBars', 'c:spPr')),
        downColor: barColor(at(bars, 'c:downBars', 'c:spPr')),
      }),
  }
  if (kind === 'bar' || kind === 'area' || kind === 'line') settings.grouping = valOf(node, 'c:grouping')
  switch (kind) {
    case 'bar':
      // Only "bar" lies on its side; a missing or unknown direction means columns. The gap falls
      // back to 150, while a missing overlap stays undefined.
      return {
        ...settings,
        barDir: valOf(node, 'c:barDir') === 'bar' ? 'bar' : 'col',
        gapWidthPct: value('c:gapWidth') ?? 150,
        overlapPct: ifGiven('c:overlap'),
      }
    case 'pie':
      // A stated hole wins, even one of 0. Without one, a doughnut gets 50 and a pie 0. Varied
      // colours are noted only when switched off.
      return {
        ...settings,
        holePct: ifGiven('c:holeSize') ?? (has(plotArea, 'c:doughnutChart') ? 50 : 0),
        firstSliceAngDeg: ifGiven('c:firstSliceAng'),
        varyColors: flagAttr(at(node, 'c:varyColors'), 'val') === false ? false : undefined,
      }
    case 'scatter':
      return {
        ...settings,
        bubbleScale: above(0, value('c:bubbleScale')),
        bubbleSizeIsWidth: valOf(node, 'c:sizeRepresents') === 'w' || undefined,
      }
    case 'radar': {
      const style = valOf(node, 'c:radarStyle')
      // An unknown or missing style is read as the standard one.
      return { ...settings, radarStyle: style === 'filled' || style === 'marker' ? style : 'standard' }
    }
    default:
      return settings
  }
}

function dataTableOf(table: XNode | undefined): ChartModel['dataTable'] {
  // Any one of the three borders counts as lines. An empty node stands in for a missing table,
  // which still gives undefined in the end.
  const hasLines = ['c:showHorzBorder', 'c:showVertBorder', 'c:showOutline'].some(name => isSet(table ?? {}, name))
  return table && { hasKeys: isSet(table, 'c:showKeys'), hasLines }
}

function legendOf(legend: XNode | undefined, theme: ChartTheme | undefined): Partial<ChartModel> {
  if (!legend) return {}
  const text = defaultRunProperties(legend)
  // Collects the indexes of entries taken out of the legend. An entry without a readable index is
  // passed over.
  const unlisted = findChildren(legend, 'c:legendEntry').flatMap(entry =>
    isSet(entry, 'c:delete') ? (intAttr(at(entry, 'c:idx'), 'val') ?? []) : [],
  )
  // A legend that names no position stands at the right. Where its text counts as garbage the
  // position is left out, though the other fields are still filled.
  return {
    legendPos: isGarbage(text) ? undefined : (valOf(legend, 'c:legendPos') ?? 'r'),
    legendOverlay: isSet(legend, 'c:overlay') || undefined,
    legendLayout: legendLayout(at(legend, 'c:layout', 'c:manualLayout')),
    legendPt: pointSize(text),
    legendBold: flagAttr(text, 'b') || undefined,
    legendColor: textColor(text, theme),
    legendRtl: flagAttr(at(legend, 'c:txPr', 'a:p', 'a:pPr'), 'rtl') || undefined,
    legendFill: painted(readFill(at(legend, 'c:spPr'), { theme: theme?.colors, colorMap: theme?.clrMap })),
    legendBorder: borderIn(at(legend, 'c:spPr'), theme),
    unlisted: unlisted.length > 0 ? unlisted : undefined,
  }
}

function legendLayout(layout: XNode): LegendLayout | undefined {
  const number = (name: string): number | undefined => decimal(valOf(layout, name))
  // Anything but "edge", also a missing mode, means an offset from the usual place.
  const mode = (name: string): 'edge' | 'factor' => (valOf(layout, name) === 'edge' ? 'edge' : 'factor')
  const x = number('c:x')
  const y = number('c:y')
  // One coordinate is enough, but a size without any place is ignored.
  if (x === undefined && y === undefined) return undefined
  // A mode is kept only beside its coordinate, as it says nothing alone. A width or height must be
  // above 0.
  return present<LegendLayout>({
    x,
    xMode: x === undefined ? undefined : mode('c:xMode'),
    y,
    yMode: y === undefined ? undefined : mode('c:yMode'),
    w: above(0, number('c:w')),
    h: above(0, number('c:h')),
  })
}

/** Only a place of the plot itself, without its labels, measured from the chart's edges. */
function innerLayout(plotArea: XNode): ChartModel['plotLayout'] {
  const layout = at(plotArea, 'c:layout', 'c:manualLayout')
  // Here a missing mode counts as "edge", unlike in the layout of the legend.
  const isEdge = ['c:xMode', 'c:yMode'].every(name => (valOf(layout, name) ?? 'edge') === 'edge')
  const [x, y, w, h] = ['c:x', 'c:y', 'c:w', 'c:h'].map(name => decimal(valOf(layout, name)))
  // A place of 0 is valid and so is compared with undefined, while a size of 0 is as useless as a
  // missing one.
  if (valOf(layout, 'c:layoutTarget') !== 'inner' || !isEdge || x === undefined || y === undefined || !w || !h) return undefined
  return w > 0 && h > 0 ? { x, y, w, h } : undefined
}

function plainFills(theme: ChartTheme | undefined): NonNullable<ChartReading['resolveFill']> {
  return spPr => readFill(spPr, { theme: theme?.colors, colorMap: theme?.clrMap })
}

function painted(fill: Fill | undefined): Fill | undefined {
  // Makes an explicit "none" look the same as no fill at all.
  return fill?.type === 'none' ? undefined : fill
}

/** A number from 1 to 48: eight ways to colour a chart, in six looks. */
function styleOf(chartSpace: XNode): number {
  // Newer files say it twice, for newer programs in numbers of their own.
  const style = valOf(chartSpace, 'c:style') ?? valOf(at(chartSpace, 'mc:AlternateContent', 'mc:Fallback'), 'c:style')
  // Missing, unreadable and 0 all become 2, the rest is held within the range: 60 gives 48 and -3
  // gives 1.
  return Math.min(Math.max(Number(style) || 2, 1), 48)
}

/** From the third way on, all series have shades of one accent, where none has a colour of its own. */
function inStyle(series: ChartModel['series'], style: number, palette: readonly string[] | undefined): ChartModel['series'] {
  // Style 3 gives (2 % 8) - 2 = 0, the first accent, and style 8 the sixth. Styles 1 and 2 give
  // negative places, where the palette has nothing, so the series stay as they are. The same
  // repeats every eight styles. A single series with a colour of its own turns this off for all.
  const accent = series.some(({ color }) => color) ? undefined : palette?.[((style - 1) % 8) - 2]
  // Styles 1 to 8 take the first entry, which sets no width, 9 to 16 the second, and 25 to 32 the
  // widest. A width that a series states itself is kept.
  const widthPt = LINE_WIDTHS_PT[Math.floor((style - 1) / 8)]
  return series.map((one, index) => ({
    ...one,
    ...(accent && { color: shadeOf(accent, index, series.length) }),
    ...(widthPt && one.lineWidthPt === undefined && { lineWidthPt: widthPt }),
  }))
}

function titleOf(
  chart: XNode,
  series: ChartModel['series'],
  { defaultTextPt }: Partial<ChartModel>,
  theme: ChartTheme | undefined,
): Partial<ChartModel> {
  // Without a title element, the name of the series is used only if the file says outright that
  // the automatic title is not deleted; a missing setting gives no title.
  const title = findChild(chart, 'c:title')
  // A single series gives its name to a chart that nobody has taken the title from.
  if (!title)
    return valOf(chart, 'c:autoTitleDeleted') === '0' && series.length === 1
      ? { title: series[0]!.name, titlePt: defaultTextPt === undefined ? TITLE_PT : undefined }
      : {}
  // A title element without text of its own asks for an automatic title, unless that has been
  // deleted.
  const isAutomatic = !has(title, 'c:tx') && !isSet(chart, 'c:autoTitleDeleted')
  // Typed text comes first, then the name of a single series, then the general wording for an
  // untyped title.
  const text = titleText(title) || (isAutomatic ? (series.length === 1 && series[0]!.name) || untypedTitle() : undefined)
  const titleOverlay = isSet(title, 'c:overlay') || undefined
  if (!text) return { titleOverlay }
  const { sizePt, bold, italic, properties } = titleLook(title)
  // The size comes from the title's default text settings, then from its look. The fixed size is
  // used only if the chart names no text size either; otherwise it stays open.
  return {
    title: text,
    titleRef: referenceIn(at(title, 'c:tx')),
    titleOverlay,
    titlePlace: edgePlace(title),
    titlePt: pointSize(defaultRunProperties(title)) ?? sizePt ?? (defaultTextPt === undefined ? TITLE_PT : undefined),
    titleBold: bold,
    titleItalic: italic ? true : undefined,
    titleColor: textColor(properties ?? {}, theme),
  }
}
