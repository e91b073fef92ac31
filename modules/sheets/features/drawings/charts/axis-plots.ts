// Columns, bars, lines and areas between two axes.

import type { ChartAxisInfo, ChartInfo, ChartSeries } from '../../../../../main/xlsx/contract'
import type { Box } from '../../../grid/layout'
import { withAlpha } from '../../../grid/palette'
import { MAX_POINTS, dot, everyWithRoom, lineBetween, lineWidth, strokePoints } from './marks'
import { categoryText, colorOf, inset, shares, shownNumber, widthOf, write, type Pen } from './pen'
import { valueScale, type Scale } from './scale'

/**
 * In percent of the width of a bar: a single bar gets 1 / 2.5 of the room of its category, which
 * is 40%.
 */
const DEFAULT_GAP_PCT = 150

/**
 * What the painting functions share once the layout is settled. `box` is the area between the
 * axes, without the room for marks, names and titles.
 */
interface Plot {
  pen: Pen
  chart: ChartInfo
  box: Box
  /** Of the series, as all lists by their places. */
  scales: readonly Scale[]
  /** After stacking: from where to where each value reaches. */
  spans: readonly (readonly (readonly [from: number, to: number])[])[]
  /**
   * Places along the category axis. At least 1, as the room is divided by it.
   */
  count: number
  isSideways: boolean
}

/**
 * Works from the numbers to the layout: spans give the scales, these give the marks, and the
 * widths of the marks give the margins that leave `box`. Nothing is painted before that is known.
 * Then come the axes and titles, and the series on top of them.
 */
export function paintAxisChart(pen: Pen, chart: ChartInfo, outer: Box): void {
  const { zoom } = pen
  const isSideways = chart.chartTypes.includes('bar') && chart.barDirection === 'bar'
  const grouping = chart.grouping === 'stacked' || chart.grouping === 'percentStacked' ? chart.grouping : undefined
  const spans = spansOf(chart, grouping)
  const axis = isSideways ? chart.xAxis : chart.yAxis
  const scaleOf = (isSecond: boolean, ends: Partial<ChartAxisInfo>): Scale => {
    // Only the far ends count: a span begins at 0 or where another one of its pile ends.
    const numbers = spans.flatMap((row, at) => ((chart.series[at]!.isOnSecondAxis ?? false) === isSecond ? row.map(([, to]) => to) : []))
    return valueScale(numbers, ends)
  }
  // What `valueAxis` sets wins over the same entries of `axis`.
  const scale = scaleOf(false, { ...axis, ...chart.valueAxis })
  const second = chart.series.find(({ isOnSecondAxis }) => isOnSecondAxis)
  const secondScale = second && scaleOf(true, chart.secondaryYAxis ?? {})
  const code = grouping === 'percentStacked' ? '0%' : (axis?.numFmt ?? chart.series[0]?.numberFormat)
  const marks = scale.marks.map(mark => shownNumber(mark, code, pen))
  const secondMarks = secondScale?.marks.map(mark => shownNumber(mark, chart.secondaryYAxis?.numFmt ?? second?.numberFormat, pen)) ?? []
  const categories = categoriesOf(chart, pen)
  // The longest list decides, so values beyond the last name still get a place of their own.
  const count = Math.max(1, categories.length, ...spans.map(({ length }) => length))

  const titles = { category: chart.axisTitles?.category, value: chart.axisTitles?.value }
  const marksWidth = Math.max(...marks.map(mark => widthOf(pen, mark))) + 10 * zoom
  /** Numbers under an axis reach beyond its ends by their halves. */
  const beyond = isSideways ? marksWidth / 2 : 0
  // The widest need wins: half a mark under lying bars, the numbers of a second axis, or a small
  // margin.
  const right = Math.max(beyond, ...secondMarks.map(mark => widthOf(pen, mark) + 12 * zoom), 8 * zoom)
  const categoriesWidth = Math.max(
    beyond,
    Math.min(outer.width / 3, Math.max(0, ...categories.map(text => widthOf(pen, text)))) + 10 * zoom,
  )
  const isHidden = axis?.hidden ?? false
  const left = (isSideways ? categoriesWidth : isHidden ? 0 : marksWidth) + ((isSideways ? titles.category : titles.value) ? 20 * zoom : 0)
  // `box` depends on the height of the names, so their room is reckoned here from the outer width
  // less the left margin. One name that is too wide gives all of them the higher margin, 38
  // instead of 22 at zoom 1.
  const hasTwoLines = !isSideways && categories.some(text => widthOf(pen, text) > (outer.width - left) / count)
  const bottom = (isSideways ? 22 : hasTwoLines ? 38 : 22) * zoom + ((isSideways ? titles.value : titles.category) ? 20 * zoom : 0)
  const box = inset(outer, 6 * zoom, right, bottom, left)
  // In the order of the series, so that one index serves `chart.series`, `scales` and `spans`
  // alike.
  const scales = chart.series.map(({ isOnSecondAxis }) => (isOnSecondAxis && secondScale) || scale)
  const plot: Plot = { pen, chart, box, scales, spans, count, isSideways }

  paintMarks(plot, scale, marks, isHidden)
  for (const [at, mark] of secondScale?.marks.entries() ?? []) {
    write(pen, secondMarks[at]!, box.x + box.width + 6 * zoom, box.y + box.height * (1 - secondScale!.at(mark)), {
      align: 'start',
      size: 11,
    })
  }
  paintCategories(plot, categories)
  paintTitles(pen, outer, box, isSideways ? { across: titles.value, up: titles.category } : { across: titles.category, up: titles.value })
  const types = chart.series.map(series => typeOf(chart, series))
  const bars = chart.series.map((_, index) => index).filter(index => types[index] === 'bar')
  // The order decides what covers what: areas lie at the back, bars over them, and lines with
  // their dots in front.
  for (const index of chart.series.keys()) if (types[index] === 'area') paintArea(plot, index)
  paintBars(plot, bars, grouping !== undefined)
  for (const index of chart.series.keys()) if (types[index] === 'line') paintLine(plot, index)
}

/**
 * `plot` is a place in `chartTypes`, the first one if it is missing. Stock charts are drawn as
 * lines, and any type not named here as bars.
 */
function typeOf({ chartTypes }: ChartInfo, { plot = 0 }: ChartSeries): 'bar' | 'line' | 'area' {
  const type = chartTypes[plot]
  return type === 'area' ? 'area' : type === 'line' || type === 'stock' ? 'line' : 'bar'
}

/** The series of the first plot may stand on each other, those of others never do. */
function spansOf(chart: ChartInfo, grouping: string | undefined): [number, number][][] {
  const isStacked = ({ plot = 0 }: ChartSeries): boolean => grouping !== undefined && plot === 0
  const piled = { series: chart.series.filter(isStacked) }
  // Holds a pile for each stacked series, in their order. The `map` below meets those series in
  // the same order, so each `shift` hands out the right one.
  const piles = stacked(grouping === 'percentStacked' ? shares(piled) : piled.series.map(({ values }) => values.slice(0, MAX_POINTS)))
  return chart.series.map(series =>
    isStacked(series) ? piles.shift()! : series.values.slice(0, MAX_POINTS).map((value): [number, number] => [0, value]),
  )
}

function paintMarks({ pen, chart, box, isSideways }: Plot, scale: Scale, marks: readonly string[], isHidden: boolean): void {
  const { context, zoom } = pen
  // Numbers side by side under lying bars can collide, so some are skipped there, while their
  // gridlines are still drawn.
  const every = isSideways ? everyWithRoom(pen, marks, box.width) : 1
  context.strokeStyle = pen.line
  context.lineWidth = 1
  for (const [at, mark] of scale.marks.entries()) {
    const share = scale.at(mark)
    if (isSideways) {
      // The half pixel puts a line of width 1 onto one row of pixels instead of blurring it over
      // two.
      const x = Math.round(box.x + share * box.width) + 0.5
      if (chart.gridlines !== false) lineBetween(context, x, box.y, x, box.y + box.height)
      if (!isHidden && at % every === 0) write(pen, marks[at]!, x, box.y + box.height + 12 * zoom, { align: 'center', size: 11 })
    } else {
      const y = Math.round(box.y + box.height * (1 - share)) + 0.5
      // The line at 0 stays even without gridlines, as the base that columns stand on.
      if (chart.gridlines !== false || mark === 0) lineBetween(context, box.x, y, box.x + box.width, y)
      if (!isHidden) write(pen, marks[at]!, box.x - 6 * zoom, y, { align: 'end', size: 11 })
    }
  }
}

function paintCategories({ pen, box, count, isSideways }: Plot, categories: readonly string[]): void {
  const { zoom } = pen
  const step = (isSideways ? box.height : box.width) / count
  // Where they would run into each other, some are left out.
  const every = Math.max(1, Math.ceil(((isSideways ? 14 : 24) * zoom) / step))
  for (const [at, text] of categories.entries()) {
    if (at % every !== 0) continue
    const middle = (at + 0.5) * step
    if (isSideways) {
      // Lying bars count from the bottom, so the first category is the lowest. `paintBars` turns
      // its places round in the same way.
      write(pen, text, box.x - 6 * zoom, box.y + box.height - middle, { align: 'end', size: 11, room: box.width })
      continue
    }
    const [first, second] = inTwoLines(pen, text, step * every - 4 * zoom)
    write(pen, first, box.x + middle, box.y + box.height + 12 * zoom, { align: 'center', size: 11, room: step * every - 2 * zoom })
    if (second)
      write(pen, second, box.x + middle, box.y + box.height + 26 * zoom, { align: 'center', size: 11, room: step * every - 2 * zoom })
  }
}

function inTwoLines(pen: Pen, text: string, room: number): [string, string?] {
  if (widthOf(pen, text, 11) <= room) return [text]
  const words = text.split(' ')
  // The first word is taken even if it is wider than the room, so the first line is not left empty
  // by a long word. Words are added while they fit, and all the rest goes to the second line,
  // whatever its length.
  let first = words.shift()!
  while (words.length > 0 && widthOf(pen, `${first} ${words[0]}`, 11) <= room) first += ` ${words.shift()}`
  return words.length > 0 ? [first, words.join(' ')] : [first]
}

function paintTitles(pen: Pen, outer: Box, box: Box, { across, up }: { across?: string | null; up?: string | null }): void {
  const { context, zoom } = pen
  if (across) write(pen, across, box.x + box.width / 2, outer.y + outer.height - 8 * zoom, { align: 'center' })
  if (!up) return
  // Saved and restored around the turn, as the series are painted afterwards with the same context
  // and would be turned too.
  context.save()
  context.translate(outer.x + 8 * zoom, box.y + box.height / 2)
  context.rotate(-Math.PI / 2)
  write(pen, up, 0, 0, { align: 'center' })
  context.restore()
}

function paintBars({ pen, chart, box, scales, spans, count, isSideways }: Plot, bars: readonly number[], isStacked: boolean): void {
  if (bars.length === 0) return
  const { context, zoom } = pen
  const step = (isSideways ? box.height : box.width) / count
  const side = isStacked ? 1 : bars.length
  // With a step of 100, two bars side by side and a gap of 150%, a bar gets 100 / 3.5, about 28.6.
  // The pair begins at about 21.4 and the second bar at 50, so half the gap lies on either side.
  const size = step / (side + (chart.gapWidthPct ?? DEFAULT_GAP_PCT) / 100)
  // `order` is the place among the bars and decides the position. `index` is the place among all
  // series and finds colour, scale and spans.
  for (const [order, index] of bars.entries()) {
    const series = chart.series[index]!
    const color = colorOf(series, index, pen)
    const scale = scales[index]!
    for (const [at, [from, to]] of spans[index]!.entries()) {
      const start = at * step + (step - size * side) / 2 + (isStacked ? 0 : order * size)
      // Sorted, so that negative values get no negative size, and clamped, so that a bar ends at
      // the edge of the box where the axis is shorter than its value.
      const [low, high] = [clamp(scale.at(Math.min(from, to))), clamp(scale.at(Math.max(from, to)))]
      context.fillStyle = series.pointColors?.find(point => point.index === at)?.color ?? color
      const bar = isSideways
        ? {
            x: box.x + low * box.width,
            y: box.y + box.height - start - size,
            width: (high - low) * box.width,
            height: Math.max(1, size - zoom),
          }
        : { x: box.x + start, y: box.y + box.height * (1 - high), width: Math.max(1, size - zoom), height: (high - low) * box.height }
      context.fillRect(bar.x, bar.y, bar.width, bar.height)
      if (chart.dataLabels !== 'value') continue
      // The value itself, not the end of its span: in a pile the label tells what this part adds.
      const text = shownNumber(series.values[at] ?? 0, chart.dataLabelFormat ?? series.numberFormat, pen)
      // In a pile there is no free room beyond a bar, so its labels lie inside, in white.
      const isOutside = !isStacked && chart.dataLabelPosition !== 'center' && chart.dataLabelPosition !== 'inside-end'
      const color2 = isOutside ? pen.ink : '#ffffff'
      if (isSideways)
        write(pen, text, bar.x + bar.width + (isOutside ? 4 : -4) * zoom, bar.y + bar.height / 2, {
          align: isOutside ? 'start' : 'end',
          size: 11,
          color: color2,
        })
      else write(pen, text, bar.x + bar.width / 2, bar.y + (isOutside ? -8 : 10) * zoom, { align: 'center', size: 11, color: color2 })
    }
  }
}

function paintLine(plot: Plot, index: number): void {
  const { pen, chart } = plot
  const series = chart.series[index]!
  const color = colorOf(series, index, pen)
  const points = pointsOf(plot, index)
  // Without its line a series still gets its dots and labels.
  if (series.lineColor !== 'none') strokePoints(pen.context, points, color, lineWidth(series, pen.zoom), series.smooth ?? false)
  // What the series says about markers goes before the setting of the whole chart.
  const hasMarkers = series.marker !== undefined ? series.marker !== 'none' : chart.lineMarkers
  if (hasMarkers) for (const point of points) dot(pen.context, point, color, 3.5 * pen.zoom)
  if (chart.dataLabels !== 'value') return
  for (const [at, [x, y]] of points.entries()) {
    write(pen, shownNumber(series.values[at] ?? 0, chart.dataLabelFormat ?? series.numberFormat, pen), x, y - 10 * pen.zoom, {
      align: 'center',
      size: 11,
    })
  }
}

function paintArea(plot: Plot, index: number): void {
  const { pen, chart } = plot
  const { context } = pen
  context.beginPath()
  // On an empty path the first `lineTo` only sets the start, so no `moveTo` is needed. The outline
  // runs along the far ends from left to right, then back along the near ends, which are 0 or the
  // top of the area below.
  for (const point of pointsOf(plot, index)) context.lineTo(...point)
  for (const point of pointsOf(plot, index, 0).toReversed()) context.lineTo(...point)
  context.closePath()
  context.fillStyle = withAlpha(colorOf(chart.series[index]!, index, pen), chart.grouping === 'stacked' ? 1 : 0.7)
  context.fill()
}

/** Above the names of their categories. `end` tells where each value begins or ends. */
function pointsOf({ box, scales, spans, count }: Plot, index: number, end: 0 | 1 = 1): [number, number][] {
  // In a box 400 wide with 4 categories the points lie at 50, 150, 250 and 350, in the middles
  // where `paintCategories` writes the names. Areas and lines thus begin half a step from the
  // axis.
  const step = box.width / count
  return spans[index]!.map((span, at) => [box.x + (at + 0.5) * step, box.y + box.height * (1 - clamp(scales[index]!.at(span[end])))])
}

function categoriesOf({ series, categoryAxisFormat }: ChartInfo, pen: Pen): string[] {
  // Of lists of equal length the first one wins. Empty lists do not count, so without any names
  // the categories are numbered from 1.
  const longest = series.reduce<ChartSeries | undefined>(
    (best, one) => (one.categories.length > (best?.categories.length ?? 0) ? one : best),
    undefined,
  )
  if (!longest) return Array.from({ length: Math.max(0, ...series.map(({ values }) => values.length)) }, (_, at) => String(at + 1))
  // Cut at the same number as the values in `spansOf`, so names and points stay in step.
  return longest.categories.slice(0, MAX_POINTS).map(text => categoryText(text, categoryAxisFormat ?? longest.categoryFormat, pen))
}

/** Positive values stand on each other, negative ones hang from each other. */
function stacked(rows: readonly (readonly number[])[]): [number, number][][] {
  // Two piles for each category, kept from row to row, so the order of the rows is the order of
  // the stack. Values of 3, -2 and 4 in one category give 0 to 3, 0 to -2 and 3 to 7.
  const [up, down]: [number[], number[]] = [[], []]
  return rows.map(row =>
    row.map((value, at) => {
      const pile = value < 0 ? down : up
      const from = pile[at] ?? 0
      pile[at] = from + value
      return [from, from + value]
    }),
  )
}

function clamp(share: number): number {
  return Math.min(1, Math.max(0, share))
}
