// A chart as a save request tells it: as a whole when it is new, else what is no longer as in the file.

import { present } from '../../../../../common'
import { EDITABLE_TYPES, isRound } from '../../../../../main/charts/kinds'
import type { ChartInfo, ChartSeries, NewChart, WorkbookChartEdit } from '../../../../../main/xlsx/contract'

/**
 * The caller adds `chartPath`, since a chart does not know where in the file it lies.
 */
type Changes = Omit<WorkbookChartEdit, 'chartPath'>

/** Limits of a request. The cells themselves are named beside the values, so programs that calculate show them all. */
const MOST_POINTS = 1000
/**
 * Holds for titles, for names of series and for the text of each category.
 */
const LONGEST_NAME = 255

/**
 * Tells all settings, as there is nothing in the file to compare with. Colours that are missing
 * come from `accents` in turn, which must not be empty: a remainder by zero finds no colour.
 */
export function newChart(chart: ChartInfo, accents: readonly string[]): NewChart {
  const { title, titleRef, legend, dataLabels, dataLabelPosition, dataLabelFormat, axisTitles, grouping, gridlines, valueAxis } = chart
  const { gapWidthPct, holeSizePct, showsHidden } = chart
  // A chart whose type is not known is written as columns, and the colours below go by that type
  // too.
  const chartType = chart.type ?? 'column'
  return present({
    chartType,
    title: title.slice(0, LONGEST_NAME),
    titleRef,
    series: chart.series.map((series, at) => {
      const { numberFormat: valuesFormat, pointColors, explosionPct, pointExplosions } = series
      // Round charts colour their points, others their series. Each slice takes its own colour
      // first, else the accent at its position: with six accents, the slice at index 7 gets the
      // one at index 1.
      return present({
        ...dataOf(series),
        valuesFormat,
        color: isRound(chartType) ? undefined : (series.color ?? accents[at % accents.length]),
        pointColors: isRound(chartType)
          ? byPosition(
              series.values.map((_, index) => [
                index,
                pointColors?.find(point => point.index === index)?.color ?? accents[index % accents.length]!,
              ]),
            )
          : pointColors && byPosition(pointColors.map(({ index, color }) => [index, color])),
        explosionPct,
        pointExplosions: pointExplosions && byPosition(pointExplosions.map(({ index, pct }) => [index, pct])),
      })
    }),
    legend,
    dataLabels: dataLabels === 'category-value-percent' ? 'category-percent' : dataLabels,
    dataLabelPosition,
    dataLabelFormat,
    axisTitles: present({ category: axisTitles?.category || undefined, value: axisTitles?.value || undefined }),
    grouping,
    gridlines,
    valueAxis,
    gapWidthPct,
    holeSizePct,
    showsHidden,
  }) as NewChart
}

/** Undefined when nothing has changed. */
export function chartChanges(was: ChartInfo, now: ChartInfo): Changes | undefined {
  // The same object cannot differ. An equal copy passes on to the comparisons below and still ends
  // as undefined.
  if (was === now) return undefined
  const kind = EDITABLE_TYPES.find(one => one === now.type)
  // The helpers give undefined for what is unchanged, and `present` has to drop those entries: the
  // count of keys below decides whether there is anything to save. No two helpers return the same
  // key, so the order of the spreads does not matter.
  const changes = present<Changes>({
    chartType: kind === was.type ? undefined : kind,
    ...changedSettings(was, now),
    ...changedSeries(was.series, now.series),
    ...changedSlices(was.series[0], now.series[0]),
  })
  return Object.keys(changes).length > 0 ? changes : undefined
}

function changedSettings(was: ChartInfo, now: ChartInfo): Partial<Changes> {
  // Undefined stands for "not changed" and for "gone" alike, so a setting that was merely dropped
  // is not told. That is how a pie sheds `gridlines` and `gapWidthPct` without a word in the
  // request.
  const changed = <Name extends keyof ChartInfo>(name: Name): ChartInfo[Name] | undefined =>
    was[name] === now[name] ? undefined : now[name]
  const labels = changed('dataLabels')
  // `withKind` takes the axis settings off a round chart. Without this check, a column chart with
  // { max: 9 } that becomes a pie would also tell { max: null }.
  const hasAxes = !isRound(now.type)
  // Both sides go through `stackingOf`, so a mere switch between 'clustered' and 'standard', as
  // when columns become lines, is no change.
  const [stacking, wasStacking] = [stackingOf(now), stackingOf(was)]
  const titles = changedParts(was.axisTitles ?? {}, now.axisTitles ?? {}, ['category', 'value'])
  const bounds = changedParts(was.valueAxis ?? {}, now.valueAxis ?? {}, ['min', 'max'])
  return {
    ...((was.title !== now.title || was.titleRef !== now.titleRef) && { title: now.title.slice(0, LONGEST_NAME), titleRef: now.titleRef }),
    legend: changed('legend'),
    dataLabels: labels === 'category-value-percent' ? undefined : labels,
    dataLabelPosition: changed('dataLabelPosition'),
    dataLabelFormat: changed('dataLabelFormat'),
    grouping: hasAxes && stacking !== wasStacking ? stacking : undefined,
    axisTitles: hasAxes ? titles : undefined,
    gridlines: changed('gridlines'),
    showsHidden: changed('showsHidden'),
    valueAxis: hasAxes ? bounds : undefined,
    gapWidthPct: changed('gapWidthPct'),
    holeSizePct: changed('holeSizePct'),
  }
}

/**
 * Series are matched by position. If their number is the same, only the differing fields of each
 * are told, else the whole set is.
 */
function changedSeries(was: readonly ChartSeries[], now: readonly ChartSeries[]): Partial<Changes> {
  // Only a colour that is there counts as a change. A pie, whose series lose theirs in `withKind`,
  // therefore tells none.
  const colors = now.flatMap(({ color }, at): [number, string][] => (color && color !== was[at]?.color ? [[at, color]] : []))
  // Points are matched by their `index`, not by their place in the list. If point 0 keeps its
  // colour and point 2 gets a new one, only point 2 is told.
  const points = now.flatMap(({ pointColors = [] }, at): [number, Record<string, string>][] => {
    const own = pointColors.filter(point => was[at]?.pointColors?.find(({ index }) => index === point.index)?.color !== point.color)
    return own.length > 0 ? [[at, byPosition(own.map(({ index, color }) => [index, color]))]] : []
  })
  const pointColors = points.length > 0 ? byPosition(points) : undefined
  // With another number of series, a position no longer tells which series is meant. Colours then
  // travel inside the set instead of in `seriesColors`.
  if (was.length !== now.length) {
    return { seriesSet: now.map(series => present({ ...dataOf(series), color: series.color })), pointColors }
  }
  const series = now.flatMap((one, index) => {
    const old = was[index]!
    const { name, nameRef, values, valuesRef, categories, categoriesRef } = dataOf(one)
    // Names are compared in full and cut only for the request, so a long name from the file is not
    // taken for a change. Values with cells count by their reference, and other numbers in the
    // same cells change nothing here. Typed values count by the identity of their array.
    const change = {
      ...((one.name !== old.name || one.nameRef !== old.nameRef) && { name, ...(nameRef && { nameRef }) }),
      ...((one.valuesRef !== old.valuesRef || (!valuesRef && one.values !== old.values)) && {
        values,
        ...(valuesRef && { valuesRef }),
      }),
      ...(one.categoriesRef !== old.categoriesRef && { categories, ...(categoriesRef && { categoriesRef }) }),
    }
    return Object.keys(change).length > 0 ? [{ index, ...change }] : []
  })
  return {
    series: series.length > 0 ? series : undefined,
    seriesColors: colors.length > 0 ? byPosition(colors) : undefined,
    pointColors,
  }
}

/** What has changed in the slices of the first series, the only one that most pies have. */
function changedSlices(was: ChartSeries | undefined, now: ChartSeries | undefined): Partial<Changes> {
  if (!now || !was) return {}
  // A slice without an entry counts as not pulled out, which makes a missing entry equal to one of
  // 0.
  const pctOf = ({ pointExplosions = [] }: ChartSeries, at: number): number => pointExplosions.find(({ index }) => index === at)?.pct ?? 0
  // The places of both sides are needed, or a slice that was pushed back would go unnoticed. If
  // slice 2 had 20 and now has no entry, the result is { 2: 0 }.
  const places = new Set([...(was.pointExplosions ?? []), ...(now.pointExplosions ?? [])].map(({ index }) => index))
  const moved = [...places].filter(at => pctOf(was, at) !== pctOf(now, at)).map((at): [number, number] => [at, pctOf(now, at)])
  return {
    explosionPct: (was.explosionPct ?? 0) === (now.explosionPct ?? 0) ? undefined : (now.explosionPct ?? 0),
    pointExplosions: moved.length > 0 ? byPosition(moved) : undefined,
  }
}

/**
 * Cuts the copies of names, values and categories to the limits, but leaves the references whole.
 * Missing references leave no key behind.
 */
function dataOf({ name, nameRef, values, valuesRef, categories, categoriesRef }: ChartSeries) {
  return {
    name: name.slice(0, LONGEST_NAME),
    ...(nameRef && { nameRef }),
    values: values.slice(0, MOST_POINTS),
    categories: categories.slice(0, MOST_POINTS).map(text => text.slice(0, LONGEST_NAME)),
    ...(valuesRef && { valuesRef }),
    ...(categoriesRef && { categoriesRef }),
  }
}

/**
 * Everything that is not stacked counts as 'clustered', also 'standard' and a missing grouping.
 */
function stackingOf({ grouping }: ChartInfo): 'clustered' | 'stacked' | 'percentStacked' {
  return grouping === 'stacked' || grouping === 'percentStacked' ? grouping : 'clustered'
}

/** Null where there is nothing any more. */
function changedParts<Name extends string, Value>(
  was: { [Part in Name]?: Value | null },
  now: { [Part in Name]?: Value | null },
  names: readonly Name[],
): { [Part in Name]?: Value | null } | undefined {
  // Missing and null are the same here, so a title set to null where there was none is no change.
  // From { max: 9 } to { min: 1 } both names differ, which gives { min: 1, max: null }.
  const changed = names.filter(name => (was[name] ?? null) !== (now[name] ?? null))
  return changed.length === 0
    ? undefined
    : (Object.fromEntries(changed.map(name => [name, now[name] ?? null])) as { [Part in Name]?: Value | null })
}

/**
 * The numbers become string keys. Of two entries with the same number, the later one wins.
 */
function byPosition<Value>(entries: readonly (readonly [number, Value])[]): Record<string, Value> {
  return Object.fromEntries(entries)
}
