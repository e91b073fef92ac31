// What a workbook's controls show of a chart that a file or the clipboard brings. Its series stand in the order of the part, by which
// changes name them.

import { present } from '../../../common'
import { chartTypeOf } from '../../charts/edit'
import { CHARTS, GROUPINGS, isRound } from '../../charts/kinds'
import type { ChartModel, ChartSeriesModel } from '../../charts/model'
import { legendPlace } from '../../charts/parts'
import { readAnyChart, type ChartTheme } from '../../charts/read'
import type { ChartInfo, ChartSeries } from '../contract'

const LABEL_PLACES = { ctr: 'center', inBase: undefined, inEnd: 'inside-end', outEnd: 'outside-end' } as const
const EMPTY: ChartSeries = { name: '', categories: [], values: [] }

/** Nothing for a text that is no chart. */
export function chartInfo(chartXml: string, theme: ChartTheme | undefined): ChartInfo | undefined {
  const model = readAnyChart(chartXml, theme, { withCells: true })
  if (!model) return undefined
  const { title = '', titleRef, kind, catAxis, valAxis, grouping, gapWidthPct, holePct, dataLabelPlace, showsHidden } = model
  const found = chartTypeOf(chartXml)
  // Areas and a line, say, lack what is offered for columns.
  const type = found && CHARTS[found].drawnAs === kind ? found : undefined
  const axes = isRound(type)
    ? {}
    : {
        axisTitles: { category: catAxis?.title ?? null, value: valAxis?.title ?? null },
        gridlines: valAxis?.gridColor !== undefined,
        ...((valAxis?.min ?? valAxis?.max) !== undefined && { valueAxis: present({ min: valAxis?.min, max: valAxis?.max }) }),
      }
  const places = new Map(model.series.map((one, at) => [one.partIndex ?? at, one]))
  return present<ChartInfo>({
    type,
    title,
    titleRef,
    series: Array.from({ length: Math.max(-1, ...places.keys()) + 1 }, (_, at) => seriesInfo(model, places.get(at), at)),
    legend: legendPlace(model.legendPos),
    dataLabels: labelsOf(model),
    dataLabelPosition: dataLabelPlace && LABEL_PLACES[dataLabelPlace],
    dataLabelFormat: model.dataLabelFmt === model.series[0]?.valuesFormat ? undefined : model.dataLabelFmt,
    grouping: GROUPINGS.find(one => one === grouping),
    showsHidden,
    gapWidthPct,
    holeSizePct: holePct || undefined,
    ...axes,
  })
}

function seriesInfo({ kind, categories }: ChartModel, series: ChartSeriesModel | undefined, at: number): ChartSeries {
  if (!series) return EMPTY
  const isScatter = (series.plotKind ?? kind) === 'scatter'
  const { name = '', nameRef, values, valuesRef, categoriesRef, valuesFormat, xValues, color, pointColors, pointExplosionPct } = series
  return present<ChartSeries>({
    name,
    nameRef,
    categories: isScatter ? (xValues ?? []).map(x => String(x ?? '')) : categories,
    hasPlaces: isScatter || undefined,
    values,
    numberFormat: valuesFormat,
    color: color && isClear(color) ? undefined : color?.slice(0, 7),
    paletteIdx: series.paletteIdx === at ? undefined : series.paletteIdx,
    valuesRef,
    categoriesRef,
    pointColors: atPoints(pointColors, (index, own) => ({ index, color: own })),
    explosionPct: series.explosionPct,
    pointExplosions: atPoints(pointExplosionPct, (index, pct) => ({ index, pct })),
  })
}

/** So are those of series that only hold up others. */
function isClear(color: string): boolean {
  return color.length === 9 && color.endsWith('00')
}

function atPoints<Value, Point>(
  values: readonly (Value | null)[] = [],
  pointOf: (index: number, value: Value) => Point,
): Point[] | undefined {
  const points = values.flatMap((value, index) => (value === null ? [] : [pointOf(index, value)]))
  return points.length > 0 ? points : undefined
}

function labelsOf({ kind, ...model }: ChartModel): ChartInfo['dataLabels'] {
  const { dataLabels, dataLabelsPct, dataLabelAddsPct, dataLabelCatName, dataLabelNoValue } = model
  if (!dataLabels) return 'none'
  if (kind === 'pie' && (dataLabelsPct || dataLabelAddsPct)) {
    return dataLabelCatName ? (dataLabelAddsPct ? 'category-value-percent' : 'category-percent') : 'percent'
  }
  return dataLabelNoValue ? 'none' : 'value'
}
