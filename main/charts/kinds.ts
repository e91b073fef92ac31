// Every kind of chart that can be made: how its part is written and read, who draws it, and what the editors offer for it. Each of them
// asks these rows, so a new kind begins with a new one.

/** How charts are drawn; several kinds share one way. `draw/build-chart.ts` says who does it. */
export type ChartKind = 'bar' | 'area' | 'line' | 'pie' | 'scatter' | 'radar' | 'surface' | 'funnel' | 'sunburst'

export const GROUPINGS = ['clustered', 'stacked', 'percentStacked', 'standard'] as const
export type ChartGrouping = (typeof GROUPINGS)[number]

export interface PlotLook {
  /** How series stand on each other. */
  stacking?: 'stacked' | 'percentStacked'
  gapWidthPct?: number
  holeSizePct?: number
}

type Settings = Readonly<Record<string, string | number | undefined>>

interface KindOfChart {
  drawnAs: ChartKind
  /** The element of the type in a part. Those behind it are read alike, and shown where the first is missing. */
  plots: readonly [string, ...string[]]
  /** What the series stand on: categories or numbers on their first axis, a spoke for each category, or no axes. */
  standsOn: 'categories' | 'numbers' | 'spokes' | 'nothing'
  /** What the plot says before its series, and after them. */
  start: (look: PlotLook) => Settings
  end: (look: PlotLook) => Settings
  series: {
    /** The colour of a series is that of a line, not of a fill. */
    isLine?: true
    /** Lines are smooth unless they say that they are not. */
    isStraight?: true
    /** Left to themselves, other programs mark all points. */
    marker?: 'none' | 'circle'
  }
  /** The last series is a line with axes of its own. */
  hasLine?: true
  /** From edge to edge of its plot, not from one half of a category to another. */
  reachesEdges?: true
  /** A reader drops the whole drawing of a sheet when one chart in it names another place for labels. Without any, programs choose it. */
  labelPlaces: readonly string[]
  /** Other kinds become this one, and this one others. */
  isConvertible: boolean
  /** The type has a button of its own, where there is no room for all. */
  isCommon: boolean
  /** What operations on slides call it. */
  onSlides: { kind: string; barDir?: 'col' | 'bar' }
}

const AROUND_POINT = ['ctr', 'l', 'r', 't', 'b']

const COLUMNS = {
  drawnAs: 'bar',
  plots: ['c:barChart', 'c:bar3DChart'],
  standsOn: 'categories',
  start: ({ stacking = 'clustered' }) => ({ barDir: 'col', grouping: stacking, varyColors: 0 }),
  end: ({ stacking, gapWidthPct = 150 }) => ({ gapWidth: gapWidthPct, overlap: stacking && 100 }),
  series: {},
  labelPlaces: ['ctr', 'inBase', 'inEnd', 'outEnd'],
  isConvertible: true,
  isCommon: true,
  onSlides: { kind: 'bar', barDir: 'col' },
} as const satisfies KindOfChart

const ROWS = {
  column: COLUMNS,
  bar: {
    ...COLUMNS,
    start: look => ({ ...COLUMNS.start(look), barDir: 'bar' }),
    onSlides: { kind: 'bar', barDir: 'bar' },
  },
  line: {
    drawnAs: 'line',
    plots: ['c:lineChart', 'c:line3DChart'],
    standsOn: 'categories',
    start: ({ stacking = 'standard' }) => ({ grouping: stacking, varyColors: 0 }),
    end: () => ({ marker: 1 }),
    series: { isLine: true, isStraight: true, marker: 'none' },
    labelPlaces: AROUND_POINT,
    isConvertible: true,
    isCommon: true,
    onSlides: { kind: 'line' },
  },
  area: {
    drawnAs: 'area',
    plots: ['c:areaChart', 'c:area3DChart'],
    standsOn: 'categories',
    start: ({ stacking = 'standard' }) => ({ grouping: stacking, varyColors: 0 }),
    end: () => ({}),
    series: {},
    reachesEdges: true,
    labelPlaces: [],
    isConvertible: true,
    isCommon: true,
    onSlides: { kind: 'area' },
  },
  pie: {
    drawnAs: 'pie',
    plots: ['c:pieChart', 'c:pie3DChart', 'c:ofPieChart'],
    standsOn: 'nothing',
    start: () => ({ varyColors: 1 }),
    end: () => ({ firstSliceAng: 0 }),
    series: {},
    labelPlaces: ['ctr', 'inEnd', 'outEnd', 'bestFit'],
    isConvertible: true,
    isCommon: true,
    onSlides: { kind: 'pie' },
  },
  doughnut: {
    drawnAs: 'pie',
    plots: ['c:doughnutChart'],
    standsOn: 'nothing',
    start: () => ({ varyColors: 1 }),
    end: ({ holeSizePct = 50 }) => ({ firstSliceAng: 0, holeSize: holeSizePct }),
    series: {},
    labelPlaces: [],
    isConvertible: true,
    isCommon: true,
    onSlides: { kind: 'doughnut' },
  },
  scatter: {
    drawnAs: 'scatter',
    plots: ['c:scatterChart', 'c:bubbleChart'],
    standsOn: 'numbers',
    start: () => ({ scatterStyle: 'lineMarker' }),
    end: () => ({}),
    series: { isLine: true, isStraight: true },
    reachesEdges: true,
    labelPlaces: AROUND_POINT,
    isConvertible: false,
    isCommon: false,
    onSlides: { kind: 'scatter' },
  },
  radar: {
    drawnAs: 'radar',
    plots: ['c:radarChart'],
    standsOn: 'spokes',
    start: () => ({ radarStyle: 'marker', varyColors: 0 }),
    end: () => ({}),
    series: { isLine: true, marker: 'circle' },
    labelPlaces: [],
    isConvertible: false,
    isCommon: false,
    onSlides: { kind: 'radar' },
  },
  combo: { ...COLUMNS, hasLine: true, isCommon: false, onSlides: { kind: 'comboBarLine' } },
} as const satisfies Record<string, KindOfChart>

export type ChartType = keyof typeof ROWS
/** The types that a chart can be turned into, and out of. */
export type EditableType = { [Type in ChartType]: (typeof ROWS)[Type]['isConvertible'] extends true ? Type : never }[ChartType]

/** What users call them stands in `modules/editor/strings`. */
export const CHARTS: Readonly<Record<ChartType, KindOfChart>> = ROWS
export const CHART_TYPES = Object.keys(CHARTS) as ChartType[]
export const EDITABLE_TYPES = CHART_TYPES.filter(isEditable)

/** What slides call charts that differ from their type in little. */
const VARIANTS = {
  barStacked: { chartType: 'column', grouping: 'stacked' },
  barPercentStacked: { chartType: 'column', grouping: 'percentStacked' },
  bar3D: { chartType: 'column', isSolid: true },
  pie3D: { chartType: 'pie', isSolid: true },
} as const satisfies Record<string, SlideChart>

export interface SlideChart {
  chartType: ChartType
  grouping?: 'stacked' | 'percentStacked'
  isSolid?: true
}
export type SlideKind = (typeof ROWS)[ChartType]['onSlides']['kind'] | keyof typeof VARIANTS

const ON_SLIDES = new Map<string, SlideChart>([
  ...CHART_TYPES.toReversed().map((chartType): [string, SlideChart] => [CHARTS[chartType].onSlides.kind, { chartType }]),
  ...Object.entries(VARIANTS),
])
export const SLIDE_KINDS = [...ON_SLIDES.keys()] as SlideKind[]

/** Bars that lie are columns with another direction there. */
export function chartOnSlide(kind: SlideKind): SlideChart {
  return ON_SLIDES.get(kind)!
}

/** By the plot that is written for it. */
export function kindOfPlot(plot: string): KindOfChart | undefined {
  return Object.values(CHARTS).find(({ plots }) => plots[0] === plot)
}

export function isEditable(type: ChartType): type is EditableType {
  return CHARTS[type].isConvertible
}

/** Whether a chart has slices and no axes. */
export function isRound(type: ChartType | undefined): boolean {
  return type !== undefined && CHARTS[type].standsOn === 'nothing'
}

export function isBars(type: ChartType | undefined): boolean {
  return type !== undefined && CHARTS[type].drawnAs === 'bar'
}
