// The series of a chart with categories: columns, lines, areas, and the marks of share prices.

import type { ChartModel } from '../../model'
import { drawAddedLines } from '../added-lines'
import { addMarker, besidePoint } from '../markers'
import { DEFAULT_GAP_PCT, seriesLine, pointColor, readableOn, seriesColor } from '../looks'
import { colorOfValue, labelAt, labelsOf } from '../numbers'
import { piecesOf } from '../pieces'
import type { ChartPen, LabelLook, Rect } from '../pen'
import { drawPoints, pointsOf } from '../points'
import type { PlottedSeries } from './plotted-series'
import type { CategoryScale, ValueScale } from './scales'

export interface Scales {
  categories: CategoryScale
  first: ValueScale
  second?: ValueScale
  /** The scale of points that do not stand at categories. */
  across?: ValueScale
  /** Values run to the right. */
  isSideways: boolean
}

export const LABEL_GAP = 4
/**
 * In pixels, so that a bar without any length still shows as a thin line.
 */
const THINNEST = 0.5

/**
 * Draws the series into the lists of the pen's node. Series are passed around by their index in
 * the model, and places inside the plot as shares that #at() turns into pixels.
 */
export class Plots {
  readonly #count: number
  /**
   * In widths of a bar, so a percentage of 150 becomes 1.5.
   */
  readonly #gap: number

  constructor(
    private readonly model: ChartModel,
    private readonly pen: ChartPen,
    private readonly plot: Rect,
    private readonly scales: Scales,
    private readonly series: PlottedSeries,
  ) {
    this.#count = Math.max(model.categories.length, 1)
    this.#gap = (model.gapWidthPct ?? DEFAULT_GAP_PCT) / 100
  }

  draw(): void {
    const bars = this.series.ofKind('bar')
    if (this.series.isStacked) this.#stackedColumns()
    else this.#columns(bars.filter(index => !this.series.isSecond(index)))
    // Those on the second axis stand before the others, not beside them.
    this.#columns(bars.filter(index => this.series.isSecond(index)))
    for (const index of this.model.series.keys()) {
      if (this.series.kindOf(index) === 'bar') continue
      if (this.series.kindOf(index) === 'scatter') this.#points(index)
      else if (this.series.kindOf(index) === 'area' && this.series.stackOf(index)) this.#band(index)
      else this.#line(index)
    }
    this.#stockMarks()
    this.#addedLines()
  }

  #stackedColumns(): void {
    // The first bar series on the first axis stands for the whole group: its stack hands out the
    // segments of the series in it.
    const [lowest] = this.series.ofKind('bar').filter(index => !this.series.isSecond(index))
    const stack = lowest === undefined ? undefined : this.series.stackOf(lowest)
    // A gap of 150% leaves 1 / 2.5 = 0.4 of the slot, from 0.3 to 0.7.
    const width = 1 / (1 + this.#gap)
    for (let category = 0; stack && category < this.#count; category++) {
      for (const { series: index, from, to } of stack.segments(category)) {
        this.#bar(index, category, [(1 - width) / 2, (1 + width) / 2], [from, to], 'ctr')
      }
    }
  }

  #columns(bars: readonly number[]): void {
    // How far neighbours are apart, in bar widths: 1 without overlap, 0 at 100, where they cover
    // each other, and 2 at -100. Values beyond are clamped.
    const apart = 1 - Math.min(Math.max((this.model.overlapPct ?? 0) / 100, -1), 1)
    // The bars, their steps and the gap fill one slot. Two bars with no overlap and a gap of 100%
    // get 1 / 3 each and start at 1 / 6 and 1 / 2, so half of the gap stays on either side.
    const size = 1 / (1 + apart * Math.max(bars.length - 1, 0) + this.#gap)
    const step = size * apart
    const total = size + step * (bars.length - 1)
    for (const [rank, index] of bars.entries()) {
      const start = (1 - total) / 2 + rank * step
      for (const [category, value] of this.#values(index)) {
        this.#bar(index, category, [start, start + size], [this.#scaleOf(index).base, value], 'outEnd')
      }
    }
  }

  /** `parts` are those of its slot. */
  #bar(index: number, category: number, parts: [number, number], [from, to]: [number, number], place: 'ctr' | 'outEnd'): void {
    const { categories, isSideways } = this.scales
    const scale = this.#scaleOf(index)
    // The axis may end before they do.
    const [start, end] = [from, to].map(value => Math.min(Math.max(scale.shareOf(value), 0), 1)) as [number, number]
    const [x1, y1] = this.#at(categories.shareOf(category, parts[0]), start)
    const [x2, y2] = this.#at(categories.shareOf(category, parts[1]), end)
    const [w, h] = [Math.abs(x2 - x1), Math.abs(y2 - y1)]
    // The least thickness applies along the values; the size across the slot stays exact.
    const bar = {
      x: Math.min(x1, x2),
      y: Math.min(y1, y2),
      w: isSideways ? Math.max(w, THINNEST) : w,
      h: isSideways ? h : Math.max(h, THINNEST),
    }
    const { fill, border, pointBorders, pointColors } = this.model.series[index]!
    // A point with a colour of its own drops the fill of its series, while a border of its own
    // replaces that of the series.
    const look = { fill: pointColors?.[category] ? undefined : fill, border: pointBorders?.[category] ?? border }
    this.pen.node.bars.push({ ...bar, color: pointColor(this.model, index, category), ...this.pen.look(look) })
    const { dataLabelPlace = place } = labelsOf(this.model, index, category)
    // Compares shares rather than values, as the direction on the plot counts; equal ends are
    // taken as ahead.
    const isAhead = scale.shareOf(to) >= scale.shareOf(from)
    // Stacked bars come with 'ctr' as their place, so an outer label moves to the middle there;
    // bars side by side keep 'outEnd'.
    this.#barLabel(index, category, bar, isAhead, dataLabelPlace === 'outEnd' ? place : dataLabelPlace)
  }

  /** `isAhead` tells a bar that runs up or to the right. */
  #barLabel(
    index: number,
    category: number,
    { x, y, w, h }: Rect,
    isAhead: boolean,
    place: NonNullable<ChartModel['dataLabelPlace']>,
  ): void {
    const size = this.#labelSize(index, category)
    const isInside = place !== 'outEnd'
    if (this.scales.isSideways) {
      // True for the right end: the end label of a bar running right, or the base label of one
      // running left. An outer label there is left-aligned and grows away from the bar, an inner
      // one is right-aligned.
      const isRight = (place === 'inBase') !== isAhead
      const top = y + h / 2 - size * 0.55
      if (place === 'ctr') this.#label(index, category, x + w / 2, top, isInside)
      else if (isInside) this.#label(index, category, isRight ? x + w - LABEL_GAP : x + LABEL_GAP, top, true, isRight ? 'right' : 'left')
      else this.#label(index, category, isRight ? x + w + LABEL_GAP : x - LABEL_GAP, top, false, isRight ? 'left' : 'right')
      return
    }
    const isTop = (place === 'inBase') !== isAhead
    const inside = place === 'ctr' ? y + h / 2 - size * 0.55 : isTop ? y + size * 0.1 : y + h - size * 1.2
    // y is the top of the text, so a label over the bar starts 1.15 sizes higher: at size 10 and a
    // bar top of 100 it starts at 88.5.
    const outside = isTop ? y - size * 1.15 : y + h + size * 0.15
    this.#label(index, category, x + w / 2, isInside ? inside : outside, isInside)
  }

  /** An area that stands on those before it. */
  #band(index: number): void {
    const stack = this.series.stackOf(index)!
    // Stacked areas that come earlier in the series carry this one; other kinds do not count.
    const before = this.series.ofKind('area').filter(other => other < index && this.series.stackOf(other))
    // A missing value adds 0, so the band has edges at all categories. With 30 below it and a
    // value of 20 it runs from 30 to 50.
    const edges = Array.from({ length: this.#count }, (_, category) => {
      const lower = before.reduce((sum, other) => sum + (stack.valueAt(other, category) ?? 0), 0)
      return {
        lower: this.#point(index, category, lower),
        upper: this.#point(index, category, lower + (stack.valueAt(index, category) ?? 0)),
      }
    })
    for (const [category] of this.#values(index)) {
      const { lower, upper } = edges[category]!
      if (this.pen.isInside(...upper, this.plot))
        this.#label(index, category, upper[0], (lower[1] + upper[1]) / 2 - this.#labelSize(index, category) * 0.55, true)
    }
    // The outline runs along the upper edge to the last category and back along the lower one;
    // without the reversal it would cross itself.
    this.#area(index, [...edges.flatMap(({ upper }) => upper), ...edges.toReversed().flatMap(({ lower }) => lower)])
  }

  /** A line, or an area that stands on the axis. */
  #line(index: number): void {
    const { model, pen, series } = this
    const { marker, fromStock, lineHidden, smooth } = model.series[index]!
    const isLine = series.kindOf(index) === 'line'
    // Stacked areas go to #band(), so a stack matters here for lines alone.
    const stack = isLine ? series.stackOf(index) : undefined
    const before = stack ? series.ofKind('line').filter(other => other < index && series.stackOf(other)) : []
    const points = this.#passed(index, isLine).map(([category, value]) => {
      const below = before.reduce((sum, other) => sum + (stack!.valueAt(other, category) ?? 0), 0)
      const [x, y] = this.#point(index, category, below + (stack ? (stack.valueAt(index, category) ?? 0) : value))
      const isSeen = pen.isInside(x, y, this.plot)
      const { pointLabelPlace } = labelsOf(model, index, category)
      const label = besidePoint(isLine ? pointLabelPlace : 't', [x, y], 0, this.#labelSize(index, category))
      // A point outside the plot loses its label and marker but stays in the list, so the line
      // still runs towards it.
      if (isSeen) this.#label(index, category, label.x, label.y, false, label.align)
      return { category, x, y, isSeen }
    })
    if (!isLine && points.length > 1) {
      const { base } = this.#scaleOf(index)
      // Closes the area at the base under its first and last point, which is why a single point
      // makes none.
      const ends = [points[0]!, points.at(-1)!].map(({ category }) => this.#point(index, category, base))
      this.#area(index, [...ends[0]!, ...points.flatMap(({ x, y }) => [x, y]), ...ends[1]!])
    }
    // Series marked fromStock get no line here, as #stockMarks() works from their prices.
    const hasLine = isLine && !fromStock && !lineHidden
    for (const piece of hasLine ? piecesOf(model, points, ({ category }) => category) : []) {
      pen.node.polylines.push({
        points: piece.flatMap(({ x, y }) => [x, y]),
        color: seriesColor(model, index),
        ...seriesLine(model.series[index]!, pt => pen.px(pt)),
        ...(smooth && { smooth }),
      })
    }
    for (const { x, y, isSeen } of isLine && marker ? points : []) if (isSeen) addMarker(pen, model, index, x, y)
  }

  #points(index: number): void {
    const { categories, across, isSideways } = this.scales
    const shareOf = (x: number): number => (across ? across.shareOf(x) : categories.shareAt(x))
    const isInside = (share: number): boolean => share >= 0 && share <= 1
    if (isSideways) return
    // Points beyond the ends of the horizontal scale are dropped, not clamped to the edge.
    const points = pointsOf(this.model.series[index]!).filter(({ x }) => isInside(shareOf(x)))
    const toPixels = ({ x, y }: { x: number; y: number }) => this.#at(shareOf(x), this.#scaleOf(index).shareOf(y))
    drawPoints(this.pen, this.model, index, points, toPixels, this.plot)
  }

  #addedLines(): void {
    const { categories, isSideways } = this.scales
    if (isSideways) return
    for (const index of this.model.series.keys()) {
      // The points below are made of raw values, which do not lie on the sums where a stacked
      // series is drawn.
      if (this.series.stackOf(index) || this.series.kindOf(index) === 'scatter') continue
      const points = this.#values(index).map(([category, y]) => ({ index: category, x: categories.xOf(category), y }))
      const toPixels = ({ x, y }: { x: number; y: number }) => this.#at(categories.shareAt(x), this.#scaleOf(index).shareOf(y))
      drawAddedLines(this.pen, this.model, index, points, toPixels, this.plot)
    }
  }

  /** Missing values count as 0 where the chart says so, and always below an area, which has no gaps. */
  #passed(index: number, isLine: boolean): [category: number, value: number][] {
    const { blanks, series } = this.model
    // A line skips missing values unless blanks is 'zero'; an area fills them with 0 unless blanks
    // is 'span'.
    if (isLine ? blanks !== 'zero' : blanks === 'span') return this.#values(index)
    // Goes by the count, so a list of values shorter than the categories is filled up as well.
    return Array.from({ length: this.#count }, (_, category) => [category, series[index]!.values[category] ?? 0])
  }

  #area(index: number, points: number[]): void {
    const fill = seriesColor(this.model, index)
    // Where the look has no border, an outline of 1 pixel in the fill colour is used.
    const { border = { color: fill, widthPx: 1 } } = this.pen.look({ border: this.model.series[index]!.border })
    const { areas, polylines } = this.pen.node
    // What stands on the second axis lies before all others.
    const list = this.series.isSecond(index) ? polylines : areas
    list.push({ points, ...border, closed: true, fill })
  }

  /** From the highest to the lowest price, and a bar from the first to the last. Lines may be joined like that, too. */
  #stockMarks(): void {
    const { stock, series } = this.model
    const fromStock = series.flatMap((own, index) => (own.fromStock ? [index] : []))
    const prices = fromStock.length > 0 ? fromStock : this.series.ofKind('line')
    if (!stock || prices.length === 0) return
    const first = prices[0]!
    // Half the width of an up or down bar as a share of the slot: a gap of 100% gives 0.25, so the
    // bar runs from 0.25 to 0.75.
    const half = 1 / (1 + (stock.gapWidthPct ?? DEFAULT_GAP_PCT) / 100) / 2
    for (let category = 0; category < this.#count; category++) {
      const values = prices.map(index => series[index]!.values[category] ?? null)
      const present = values.filter(value => value !== null)
      // A single price has no span to mark.
      if (present.length < 2) continue
      const [x1, y1] = this.#point(first, category, Math.max(...present))
      const [x2, y2] = this.#point(first, category, Math.min(...present))
      if (stock.hiLowLines) {
        const { color = '#000000', widthPt } = stock.hiLowLines
        this.pen.axisLine(x1, y1, x2, y2, color, widthPt && this.pen.px(widthPt))
      }
      // With fewer than four stock series there is no opening price and so no bar; from four on,
      // or with joined lines, the first series is the open and the last the close.
      const [open, close] = [prices.length >= 4 || fromStock.length === 0 ? values[0]! : null, values.at(-1)!]
      if (!stock.upDownBars || open === null || close === null || open === close) continue
      // The corners go round the bar, both at the open and then both at the close in the opposite
      // direction, so that the outline does not cross itself.
      const corners = [
        [open, 0.5 - half],
        [open, 0.5 + half],
        [close, 0.5 + half],
        [close, 0.5 - half],
      ] as const
      const points = corners.flatMap(([value, part]) => this.#point(first, category, value, part))
      const fill = close > open ? (stock.upColor ?? '#FFFFFF') : (stock.downColor ?? '#404040')
      const list = fromStock.length > 0 ? this.pen.node.polylines : this.pen.node.areas
      list.push({ points, color: '#000000', widthPx: this.pen.lineWidth, closed: true, fill })
    }
  }

  #label(index: number, category: number, x: number, y: number, isInside: boolean, align: LabelLook['align'] = 'center'): void {
    const { model, pen } = this
    const { dataLabelBold: bold, dataLabelColor, dataLabelFill: fill } = labelsOf(model, index, category)
    // The first that is set wins: the colour by value, the label's own, then one readable on the
    // label's fill or the point's colour inside, or the text colour outside.
    const color =
      colorOfValue(model, index, category) ??
      dataLabelColor ??
      (isInside ? readableOn(fill ?? pointColor(model, index, category)) : (model.textColor ?? (bold ? '#000000' : '#404040')))
    pen.label(labelAt(model, index, category), x, y, { size: this.#labelSize(index, category), color, bold, align, fill })
  }

  #labelSize(index: number, category: number): number {
    const { dataLabelPt } = labelsOf(this.model, index, category)
    return dataLabelPt === undefined ? this.pen.labelSize * 0.9 : this.pen.px(dataLabelPt)
  }

  /** Those that are there, with their categories. */
  #values(index: number): [category: number, value: number][] {
    // Values past the last category are cut and null drops out, while the rest keep their index:
    // [5, null, 7] gives [0, 5] and [2, 7].
    return this.model.series[index]!.values.slice(0, this.#count).flatMap((value, category): [[number, number]] | [] =>
      value === null ? [] : [[category, value]],
    )
  }

  #scaleOf(index: number): ValueScale {
    const { first, second = first } = this.scales
    // A series on the second axis still gets the first scale if no second one was passed.
    return this.series.isSecond(index) ? second : first
  }

  /** Where a value of that series stands, in the middle of its category. */
  #point(index: number, category: number, value: number, part?: number): [x: number, y: number] {
    return this.#at(this.scales.categories.shareOf(category, part), this.#scaleOf(index).shareOf(value))
  }

  #at(along: number, value: number): [x: number, y: number] {
    const { x, y, w, h } = this.plot
    // Sideways swaps the two directions. In a plot at 50, 20 that is 400 by 200, along 0.25 and
    // value 0.5 give 150, 120, or 250, 170 when sideways.
    const [across, up] = this.scales.isSideways ? [value, along] : [along, value]
    return [x + w * across, y + h * (1 - up)]
  }
}
