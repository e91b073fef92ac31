// Pies, rings and radars.

import type { ChartInfo } from '../../../../../main/xlsx/contract'
import type { Box } from '../../../grid/layout'
import { categoryText, colorOf, shownNumber, write, type Pen } from './pen'
import { valueScale } from './scale'

const DEFAULT_HOLE_PCT = 50

/**
 * Slices run clockwise from the top. A pie shows its first series alone; a ring chart gives each
 * series a band, the first one innermost.
 */
export function paintPie(pen: Pen, chart: ChartInfo, { x, y, width, height }: Box): void {
  const { context, zoom } = pen
  const isRing = chart.chartTypes.includes('doughnut')
  const rings = isRing ? chart.series : chart.series.slice(0, 1)
  // Slices that are pulled out need space inside the box, so the circle is smaller when the first
  // series has an explosion.
  const radius = (Math.min(width, height) / 2) * (chart.series[0]?.explosionPct ? 0.85 : 0.96)
  const hole = isRing ? (radius * (chart.holeSizePct ?? DEFAULT_HOLE_PCT)) / 100 : 0
  const [centreX, centreY] = [x + width / 2, y + height / 2]
  for (const [ring, series] of rings.entries()) {
    // The bands share what lies between hole and rim equally: with radius 100, hole 50 and two
    // series they are 50 to 75 and 75 to 100.
    const [inner, outer] = [hole + ((radius - hole) * ring) / rings.length, hole + ((radius - hole) * (ring + 1)) / rings.length]
    // Negative values take no angle. With nothing above zero the total becomes 1, which avoids
    // dividing by zero and leaves every slice empty.
    const total = series.values.reduce((sum, value) => sum + Math.max(0, value), 0) || 1
    let angle = -Math.PI / 2
    for (const [at, value] of series.values.entries()) {
      const end = angle + (2 * Math.PI * Math.max(0, value)) / total
      const middle = (angle + end) / 2
      // A point's own explosion goes before that of its series, even when it is 0.
      const pct = series.pointExplosions?.find(({ index }) => index === at)?.pct ?? series.explosionPct ?? 0
      // The slice moves along its middle line, by a quarter of the outer radius at 100 percent.
      const [dx, dy] = [(Math.cos(middle) * outer * pct) / 400, (Math.sin(middle) * outer * pct) / 400]
      context.beginPath()
      context.arc(centreX + dx, centreY + dy, outer, angle, end)
      // The inner arc runs backwards, so that closing the path joins both arcs into a band. A
      // slice without a hole ends in the centre instead.
      if (inner > 0) context.arc(centreX + dx, centreY + dy, inner, end, angle, true)
      else context.lineTo(centreX + dx, centreY + dy)
      context.closePath()
      // Colours go by the point's place, not by the series, so a category has the same palette
      // colour in every ring.
      context.fillStyle = series.pointColors?.find(({ index }) => index === at)?.color ?? pen.colors[at % pen.colors.length]!
      context.fill()
      context.strokeStyle = '#ffffff'
      context.lineWidth = Math.max(1, zoom)
      context.stroke()
      const label = sliceLabel(pen, chart, value, total, series.categories[at] ?? '')
      // Outside labels stand 14 pixels beyond the rim at full zoom, those of a ring in the middle
      // of its band, and those of a pie at 65 percent of the radius. They don't follow a slice
      // that is pulled out.
      const place = chart.dataLabelPosition === 'outside-end' ? outer + 14 * zoom : inner > 0 ? (inner + outer) / 2 : outer * 0.65
      const color = chart.dataLabelPosition === 'outside-end' ? pen.ink : '#ffffff'
      if (label)
        write(pen, label, centreX + Math.cos(middle) * place, centreY + Math.sin(middle) * place, { align: 'center', size: 11, color })
      angle = end
    }
  }
}

function sliceLabel(
  pen: Pen,
  { dataLabels = 'none', dataLabelFormat, series }: ChartInfo,
  value: number,
  total: number,
  category: string,
): string {
  if (dataLabels === 'none') return ''
  // The label format may be meant for the value, so it is used for the share only if it has a
  // percent sign. 30 of 120 gives 25% with the default.
  const percent = shownNumber(value / total, dataLabelFormat?.includes('%') ? dataLabelFormat : '0%', pen)
  if (dataLabels === 'percent') return percent
  const number = shownNumber(value, dataLabelFormat ?? series[0]?.numberFormat, pen)
  // What is left has the category first and the share last, with the number between them if the
  // setting asks for it.
  return dataLabels === 'value' ? number : `${category} ${dataLabels === 'category-value-percent' ? `${number} ` : ''}${percent}`
}

export function paintRadar(pen: Pen, chart: ChartInfo, { x, y, width, height }: Box): void {
  const { context, zoom } = pen
  // With fewer than three corners the outline would enclose no area.
  const count = Math.max(3, ...chart.series.map(({ values }) => values.length))
  const scale = valueScale(
    chart.series.flatMap(({ values }) => values),
    chart.valueAxis ?? {},
  )
  const radius = Math.min(width, height) / 2 - 16 * zoom
  const [centreX, centreY] = [x + width / 2, y + height / 2]
  // Spoke 0 points up and the others follow clockwise. A share of 0 is the centre, 1 the rim.
  const point = (at: number, share: number): [number, number] => {
    const angle = (2 * Math.PI * at) / count - Math.PI / 2
    return [centreX + Math.cos(angle) * radius * share, centreY + Math.sin(angle) * radius * share]
  }
  const outline = (shareAt: (at: number) => number): void => {
    context.beginPath()
    // On an empty path the first `lineTo` just sets the starting point, so no `moveTo` is needed.
    for (let at = 0; at < count; at++) context.lineTo(...point(at, shareAt(at)))
    context.closePath()
  }
  context.strokeStyle = pen.line
  context.lineWidth = 1
  for (const mark of scale.marks) {
    outline(() => scale.at(mark))
    context.stroke()
    write(pen, shownNumber(mark, chart.yAxis?.numFmt, pen), centreX - 4 * zoom, point(0, scale.at(mark))[1], { align: 'end', size: 10 })
  }
  const [first] = chart.series
  for (const [at, text] of (first?.categories ?? []).entries()) {
    // Twelve pixels beyond the rim, written as a share: with a radius of 100 at full zoom it is
    // 1.12.
    const [labelX, labelY] = point(at, 1 + (12 * zoom) / radius)
    write(pen, categoryText(text, first?.categoryFormat, pen), labelX, labelY, { align: 'center', size: 11 })
  }
  for (const [index, series] of chart.series.entries()) {
    // A series shorter than the longest one is drawn with zeros in the missing places.
    outline(at => scale.at(series.values[at] ?? 0))
    context.strokeStyle = colorOf(series, index, pen)
    context.lineWidth = 2 * zoom
    context.stroke()
  }
}
