// Charts with more points than there are pixels to show them: of many that would lie on one another, the lowest and the highest are drawn.

import { present } from '../../../common'
import type { ChartSeriesModel, ChartModel } from '../model'

/** Points between two axes of numbers fill an area and not a line. */
const AREA = 16
/** Names of so many categories have room beside each other. */
const LABELS = 12

type Values = readonly (number | null)[]

export function thinned(model: ChartModel, widthPx: number, heightPx: number): ChartModel {
  const pixels = Math.max(Math.ceil(Math.max(widthPx, heightPx)), 100)
  const most = model.kind === 'scatter' ? pixels * AREA : pixels
  const series = model.series.slice(0, pixels)
  const count = Math.max(model.categories.length, model.sunburst?.sizes.length ?? 0, ...series.map(({ values }) => values.length))
  if (count <= most) return series.length < model.series.length ? { ...model, series } : model
  const step = (2 * count) / most
  const starts = Array.from({ length: Math.floor(most / 2) }, (_, at) => Math.floor(at * step))
  const places = starts.flatMap(start => [start, Math.floor(start + step / 2)])
  const { sunburst, categoryGroups, grouping = '', stock, kind } = model
  const common = {
    ...model,
    categories: at(model.categories, places)!,
    catAxis: { ...model.catAxis, tickLblSkip: Math.ceil(most / LABELS) },
    ...(categoryGroups && { categoryGroups: categoryGroups.map(group => ({ ...group, start: Math.floor((group.start * 2) / step) })) }),
  }
  // Their whole is what they are parts of.
  if (kind === 'pie') return { ...common, series: series.map(own => ({ ...chosen(own, places), values: summed(own.values, places) })) }
  if (sunburst) {
    const { levels, sizes, pointColors } = sunburst
    const fewer = { levels: levels.map(level => at(level, places)!), sizes: summed(sizes, places), pointColors: at(pointColors, places) }
    return { ...common, series: series.map(own => chosen(own, places)), sunburst: fewer }
  }
  // What stands on each other, or tells of one day, stays together.
  const together = stock || /stacked/i.test(grouping) ? extremes(totals(series, count), starts, step) : undefined
  return { ...common, series: series.map(own => chosen(own, together ?? extremes(own.values, starts, step))) }
}

function chosen(series: ChartSeriesModel, places: readonly number[]): ChartSeriesModel {
  const { values, xValues, bubbleSizes, pointLabels, pointColors, pointExplosionPct } = series
  return present({
    ...series,
    values: at(values, places)!,
    xValues: at(xValues, places),
    bubbleSizes: at(bubbleSizes, places),
    pointLabels: at(pointLabels, places),
    pointColors: at(pointColors, places),
    pointExplosionPct: at(pointExplosionPct, places),
  })
}

function at<Value>(list: readonly Value[] | undefined, places: readonly number[]): Value[] | undefined {
  return list && places.map(place => list[place]!)
}

/** The places of the lowest and the highest value of each step, in their order. */
function extremes(values: Values, starts: readonly number[], step: number): number[] {
  return starts.flatMap(start => {
    let [low, high] = [start, start]
    for (let place = start; place < start + step; place++) {
      const value = values[place] ?? undefined
      if (value === undefined) continue
      if (value < (values[low] ?? Infinity)) low = place
      if (value > (values[high] ?? -Infinity)) high = place
    }
    return [Math.min(low, high), Math.max(low, high)]
  })
}

function totals(series: readonly ChartSeriesModel[], count: number): number[] {
  return Array.from({ length: count }, (_, place) => series.reduce((sum, { values }) => sum + (values[place] ?? 0), 0))
}

function summed(values: Values, places: readonly number[]): number[] {
  return places.map((from, index) => values.slice(from, places[index + 1]).reduce<number>((sum, value) => sum + (value ?? 0), 0))
}
