// Points between two axes of numbers.

import type { ChartInfo } from '../../../../../main/xlsx/contract'
import type { Box } from '../../../grid/layout'
import { MAX_POINTS, dot, everyWithRoom, lineBetween, lineWidth, strokePoints } from './marks'
import { colorOf, inset, shownNumber, widthOf, write, type Pen } from './pen'
import { valueScale } from './scale'

export function paintScatter(pen: Pen, chart: ChartInfo, outer: Box): void {
  const { context, zoom } = pen
  const points = chart.series.map(series =>
    series.values.slice(0, MAX_POINTS).map((y, at): [number, number] => {
      // A missing category gives NaN here and an empty one 0, so the next line tests for both.
      // Such a point gets its place in the series, counted from 1, as its x.
      const x = Number(series.categories[at])
      return [Number.isFinite(x) && series.categories[at] !== '' ? x : at + 1, y]
    }),
  )
  const across = valueScale(
    points.flatMap(row => row.map(([x]) => x)),
    chart.xAxis ?? {},
  )
  // Where both axes have a setting, that of `valueAxis` wins, being spread last.
  const up = valueScale(
    points.flatMap(row => row.map(([, y]) => y)),
    { ...chart.yAxis, ...chart.valueAxis },
  )
  // The texts are made before the box, since the widest of them decides how much room is left for
  // the plot.
  const marks = up.marks.map(mark => shownNumber(mark, chart.yAxis?.numFmt, pen))
  const box = inset(outer, 6 * zoom, 12 * zoom, 24 * zoom, Math.max(...marks.map(mark => widthOf(pen, mark))) + 10 * zoom)
  // Canvas y grows downwards, so the share is turned round to put the greatest value at the top.
  const place = ([x, y]: [number, number]): [number, number] => [box.x + across.at(x) * box.width, box.y + box.height * (1 - up.at(y))]
  context.strokeStyle = pen.line
  context.lineWidth = 1
  for (const [at, mark] of up.marks.entries()) {
    // Half a pixel puts a line of width 1 onto one row of pixels instead of spreading it over two.
    const y = Math.round(place([across.min, mark])[1]) + 0.5
    lineBetween(context, box.x, y, box.x + box.width, y)
    write(pen, marks[at]!, box.x - 6 * zoom, y, { align: 'end', size: 11 })
  }
  const acrossMarks = across.marks.map(mark => shownNumber(mark, chart.xAxis?.numFmt, pen))
  const every = everyWithRoom(pen, acrossMarks, box.width)
  for (const [at, mark] of across.marks.entries()) {
    if (at % every !== 0) continue
    write(pen, acrossMarks[at]!, place([mark, up.min])[0], box.y + box.height + 12 * zoom, { align: 'center', size: 11 })
  }
  for (const [index, series] of chart.series.entries()) {
    const placed = points[index]!.map(place)
    const color = colorOf(series, index, pen)
    // 'none' rules a line out and a colour asks for one. Without either the chart's style decides:
    // 'lineMarker' has a line, 'marker' has not.
    const hasLine = series.lineColor !== 'none' && (series.lineColor !== undefined || /line|smooth/i.test(chart.scatterStyle ?? ''))
    // The line comes first, so that the dots lie on top of it.
    if (hasLine) strokePoints(context, placed, color, lineWidth(series, zoom), series.smooth ?? false)
    if (series.marker !== 'none') for (const point of placed) dot(context, point, color, 3.5 * zoom)
  }
}
