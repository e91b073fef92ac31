// What a chart says after an edit: its model as it was read, with what the edit names in its place.

import type { ChartModel } from '../../../charts/model'
import { chartOnSlide, isRound } from '../../../charts/kinds'
import { isShareFormat } from '../../../charts/parts'
import { slideKindOf, type ChartSpec } from '../../../charts/write'

/** What it leaves out stays; an empty title takes the old one away. */
export interface ChartEditPatch extends Partial<Omit<ChartSpec, 'pointColors' | 'textXml'>> {
  /** By series, then by point; null clears a point's colour. */
  pointColors?: Readonly<Record<string, Readonly<Record<string, string | null>>>>
  /** Exchanges series and categories. */
  switchRowCol?: boolean
}

type PointColors = (string | null)[][]
type ChartData = Required<Pick<ChartSpec, 'categories' | 'series'>> & { pointColors: PointColors }

export function editedSpec(chart: ChartModel, patch: ChartEditPatch): ChartSpec {
  const kind = patch.kind ?? slideKindOf(chart) ?? 'bar'
  const runsSideways = patch.kind === undefined && kind !== 'comboBarLine' && chart.barDir === 'bar'
  const data = editedData(chart, patch)
  const colors = chart.series.flatMap(({ color }) => color ?? [])
  return {
    kind,
    barDir: patch.barDir ?? (runsSideways ? 'bar' : undefined),
    ...(patch.switchRowCol ? switched(data) : data),
    title: patch.title ?? chart.title,
    legendPos: patch.legendPos ?? (chart.legendPos === 'tr' ? 'r' : (chart.legendPos ?? 'none')),
    dataLabels: patch.dataLabels ?? chart.dataLabels,
    gridlines: patch.gridlines ?? chart.valAxis?.gridColor !== undefined,
    catAxisTitle: patch.catAxisTitle ?? chart.catAxis?.title,
    valAxisTitle: patch.valAxisTitle ?? chart.valAxis?.title,
    gapWidthPct: patch.gapWidthPct ?? chart.gapWidthPct,
    colorScheme:
      patch.colorScheme ?? (colors.length === chart.series.length && !isRound(chartOnSlide(kind).chartType) ? colors : undefined),
  }
}

/** The categories of a scatter chart are where its points stand from left to right. */
export function categoriesOf({ kind, categories, series }: ChartModel): string[] {
  const places = kind === 'scatter' ? (series[0]?.xValues ?? []) : []
  return places.length > 0 ? categories.map((_, index) => String(places[index] ?? '')) : [...categories]
}

function editedData(chart: ChartModel, patch: ChartEditPatch): ChartData {
  const pointColors: PointColors = chart.series.map(series => [...(series.pointColors ?? [])])
  for (const [series, points] of Object.entries(patch.pointColors ?? {})) {
    const colors = (pointColors[Number(series)] ??= [])
    for (const [point, color] of Object.entries(points)) colors[Number(point)] = color
  }
  // Amounts stay those of their money.
  const format = chart.valAxis?.numFmt
  const typedFormat = format === undefined || format === 'General' || isShareFormat(format) ? undefined : format
  return {
    categories: patch.categories ?? categoriesOf(chart),
    series:
      patch.series ??
      chart.series.map(({ name = '', values, areShares }) => ({ name, values, ...(areShares ? { areShares } : { typedFormat }) })),
    pointColors,
  }
}

function switched({ categories, series, pointColors }: ChartData): ChartData {
  return {
    categories: series.map(({ name }) => name),
    series: categories.map((name, index) => ({ name, values: series.map(({ values }) => values[index] ?? null) })),
    pointColors: categories.map((_, index) => series.map((_one, place) => pointColors[place]?.[index] ?? null)),
  }
}
