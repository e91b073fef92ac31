// Charts as documents and slides describe them: their values stand in a workbook inside the chart.

import { present } from '../../../common'
import { CHARTS, CHART_TYPES, SLIDE_KINDS, chartOnSlide, isRound, type SlideKind } from '../kinds'
import { areWords, columnLetters, legendPlace, shareFormat } from '../parts'
import type { ChartModel } from '../model'
import { buildChartWorkbook } from '../workbook'
import { buildChartXml, type NewChart, type NewSeries } from './new-chart'

export interface ChartSpec {
  kind: SlideKind
  /** Makes bars run sideways. */
  barDir?: string
  title?: string
  categories: readonly string[]
  series: readonly ChartSpecSeries[]
  /** "none" for no legend; at the bottom by default. */
  legendPos?: string
  dataLabels?: boolean
  gridlines?: boolean
  catAxisTitle?: string
  valAxisTitle?: string
  gapWidthPct?: number
  /** By series, then by point. */
  pointColors?: readonly (readonly (string | null | undefined)[] | null | undefined)[]
  /** For the series in turn, or the slices. */
  colorScheme?: readonly string[]
  /** How texts look that say nothing of themselves: a `c:txPr`. */
  textXml?: string
}

export interface ChartSpecSeries {
  name: string
  /** A missing value leaves a gap. */
  values: readonly (number | null)[]
  /** They are written in percent. */
  areShares?: boolean
  /** Of the other ones. */
  typedFormat?: string
}

/** From outside, any other text stands for columns side by side. */
export function slideKind(text: string): SlideKind {
  return SLIDE_KINDS.find(kind => kind === text) ?? 'bar'
}

/** What a chart would be written as. Surfaces, funnels and sunbursts cannot be. */
export function slideKindOf({ kind, series, grouping, pseudo3D, bar3D, holePct = 0 }: ChartModel): SlideKind | undefined {
  const isSolid = pseudo3D === true || bar3D !== undefined
  switch (kind) {
    case 'pie':
      return holePct > 0 ? 'doughnut' : isSolid ? 'pie3D' : 'pie'
    case 'bar':
      if (series.some(({ plotKind }) => plotKind === 'line')) return 'comboBarLine'
      if (grouping === 'percentStacked') return 'barPercentStacked'
      if (grouping === 'stacked') return 'barStacked'
      return isSolid ? 'bar3D' : 'bar'
    default: {
      // Among types that are drawn alike, the first one is the usual.
      const type = CHART_TYPES.find(one => CHARTS[one].drawnAs === kind)
      return type && (CHARTS[type].onSlides.kind as SlideKind)
    }
  }
}

/** `workbookId` is the relationship to the chart's workbook. */
export function buildChartSpaceXml(spec: ChartSpec, workbookId: string): string {
  const { kind, barDir, title, series, legendPos = 'b', dataLabels, gridlines, gapWidthPct, textXml } = spec
  const chart = chartOnSlide(kind)
  return buildChartXml(
    present<NewChart>({
      ...chart,
      chartType: chart.chartType === 'column' && barDir === 'bar' ? 'bar' : chart.chartType,
      title,
      series: series.map((_, index) => newSeries(spec, index)),
      legend: legendPlace(legendPos),
      dataLabels: dataLabels ? 'value' : undefined,
      axisTitles: present({ category: spec.catAxisTitle, value: spec.valAxisTitle }),
      gridlines,
      gapWidthPct: gapWidthPct === undefined ? undefined : Math.round(gapWidthPct),
      textXml,
      workbookId,
    }),
  )
}

/** A workbook whose cells are those that the chart's references name. */
export function chartWorkbook({ kind, categories, series }: ChartSpec): Uint8Array {
  return buildChartWorkbook({
    categories: hasPlaces(kind, categories) ? positionsOf(categories) : categories,
    series: series.map(({ name, values }) => ({ name, values: values.map(finiteOrGap) })),
  })
}

/** No more values than there are categories. */
function newSeries({ kind, categories, series, colorScheme = [], pointColors }: ChartSpec, index: number): NewSeries {
  const { name, values, areShares, typedFormat } = series[index]!
  const rowsOf = (column: string): string => `Sheet1!$${column}$2:$${column}$${categories.length + 1}`
  const column = columnLetters(index + 1)
  const { chartType } = chartOnSlide(kind)
  const isNamed = categories.some(category => category !== '')
  const isSliced = isRound(chartType)
  const colorAt = (place: number): string | undefined => colorScheme[place % colorScheme.length]
  const own = categories.map((_, place) => pointColors?.[index]?.[place] ?? (isSliced ? colorAt(place) : undefined))
  return {
    name,
    nameRef: `Sheet1!$${column}$1`,
    values: values.slice(0, categories.length).map(finiteOrGap),
    valuesRef: rowsOf(column),
    ...((areShares || typedFormat !== undefined) && { valuesFormat: areShares ? shareFormat(values) : typedFormat }),
    ...(hasPlaces(kind, categories)
      ? { categories: positionsOf(categories).map(String), categoriesRef: rowsOf('A') }
      : isNamed && { categories, categoriesRef: rowsOf('A') }),
    color: (isSliced ? undefined : colorAt(index)) ?? null,
    pointColors: Object.fromEntries(own.flatMap((color, place) => (color ? [[place, color]] : []))),
  }
}

/** Its points stand where their categories say, unless these are words. */
function hasPlaces(kind: SlideKind, categories: readonly string[]): boolean {
  return CHARTS[chartOnSlide(kind).chartType].standsOn === 'numbers' && !areWords(categories)
}

function positionsOf(categories: readonly string[]): number[] {
  return categories.map((category, place) => {
    const x = category.trim() ? Number(category) : Number.NaN
    return Number.isFinite(x) ? x : place + 1
  })
}

function finiteOrGap(value: number | null): number | null {
  return value !== null && Number.isFinite(value) ? value : null
}
