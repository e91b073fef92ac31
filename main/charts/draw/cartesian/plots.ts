// The series of a chart with categories: columns, lines, areas, and the marks of share prices.

import type { ChartModel } from '../../model'
import { DEFAULT_GAP_PCT, groupOf } from '../bar-slots'
import { markerColor, seriesLine, pointColor, readableOn, seriesColor } from '../looks'
import { composeDataLabel, fmtDataLabel } from '../numbers'
import { piecesOf } from '../pieces'
import type { ChartPen } from '../pen'
import { clampTo } from '../ticks'
import type { CartesianLayout } from './layout'
import type { PlottedSeries } from './plotted-series'

const LOWEST = 0.5

export class Plots {
  readonly #labelSize: number
  readonly #count: number

  constructor(
    private readonly model: ChartModel,
    private readonly pen: ChartPen,
    private readonly layout: CartesianLayout,
    private readonly series: PlottedSeries,
  ) {
    this.#labelSize = model.dataLabelPt === undefined ? pen.labelSize * 0.9 : pen.px(model.dataLabelPt)
    this.#count = Math.max(model.categories.length, 1)
  }

  draw(): void {
    const bars = this.series.ofKind('bar')
    if (this.series.isStacked) this.#stackedColumns()
    else this.#columns(bars.filter(index => !this.series.isSecond(index)))
    // Those on the second axis stand before the others, not beside them.
    this.#columns(bars.filter(index => this.series.isSecond(index)))
    for (const index of this.model.series.keys()) {
      if (this.series.kindOf(index) === 'bar') continue
      if (this.series.kindOf(index) === 'area' && this.series.stackOf(index)) this.#band(index)
      else this.#line(index)
    }
    this.#stockMarks()
  }

  #stackedColumns(): void {
    const [lowest] = this.series.ofKind('bar').filter(index => !this.series.isSecond(index))
    const stack = lowest === undefined ? undefined : this.series.stackOf(lowest)
    if (!stack) return
    const { slot, slotX, yOf } = this.layout
    const w = slot / (1 + (this.model.gapWidthPct ?? DEFAULT_GAP_PCT) / 100)
    for (let category = 0; category < this.#count; category++) {
      const x = slotX(category) + (slot - w) / 2
      for (const { series: index, from, to } of stack.segments(category)) {
        this.#bar(index, category, x, w, yOf(from), yOf(to))
        const [near, far] = [yOf(from), yOf(to)]
        const edge = {
          inBase: near + Math.sign(far - near) * this.#labelSize * 0.65,
          inEnd: far - Math.sign(far - near) * this.#labelSize * 0.65,
        }
        const middle = { ctr: (near + far) / 2, outEnd: (near + far) / 2, ...edge }[this.model.dataLabelPlace ?? 'ctr']
        this.#label(index, category, x + w / 2, middle - this.#labelSize * 0.55, true)
      }
    }
  }

  #columns(bars: readonly number[]): void {
    const isSecond = bars.some(index => this.series.isSecond(index))
    const { slot, slotX, first, second, depth } = this.layout
    const yOf = (value: number): number => this.layout.yOf(value, isSecond)
    const { size: w, step, total } = groupOf(slot, bars.length, this.model.overlapPct, (this.model.gapWidthPct ?? DEFAULT_GAP_PCT) / 100)
    const base = yOf(Math.max((isSecond ? second! : first).range.min, 0))
    for (const [rank, index] of bars.entries()) {
      for (const [category, value] of this.#values(index)) {
        const x = slotX(category) + (slot - total) / 2 + rank * step
        const y = yOf(value)
        this.#bar(index, category, x, w, y, base)
        const isAbove = value >= 0 !== (this.model.valAxis?.reversed === true)
        const [top, bottom] = [Math.min(y, base), Math.max(y, base)]
        const place = this.model.dataLabelPlace ?? 'outEnd'
        const isAtTop = (place === 'inBase') !== isAbove
        const inside =
          place === 'ctr' ? (top + bottom - this.#labelSize) / 2 : isAtTop ? top + this.#labelSize * 0.15 : bottom - this.#labelSize * 1.15
        const outside = isAbove ? top - this.#labelSize * 1.15 - depth : bottom + this.#labelSize * 0.15 + depth
        this.#label(index, category, x + w / 2, place === 'outEnd' ? outside : inside, place !== 'outEnd')
      }
    }
  }

  #bar(index: number, category: number, x: number, w: number, y1: number, y2: number): void {
    const h = Math.max(Math.abs(y2 - y1), LOWEST)
    this.pen.node.bars.push({ x, y: Math.min(y1, y2), w, h, color: pointColor(this.model, index, category) })
  }

  /** An area that stands on those before it. */
  #band(index: number): void {
    const { yOf } = this.layout
    const stack = this.series.stackOf(index)!
    const before = this.series.ofKind('area').filter(other => other < index && this.series.stackOf(other))
    const edges = Array.from({ length: this.#count }, (_, category) => {
      const lower = before.reduce((sum, other) => sum + (stack.valueAt(other, category) ?? 0), 0)
      return { x: this.#centerX(category), lower: yOf(lower), upper: yOf(lower + (stack.valueAt(index, category) ?? 0)) }
    })
    for (const [category] of this.#values(index)) {
      const { x, lower, upper } = edges[category]!
      this.#label(index, category, x, (lower + upper) / 2 - this.#labelSize * 0.55, true)
    }
    const points = [...edges.flatMap(({ x, upper }) => [x, upper]), ...edges.toReversed().flatMap(({ x, lower }) => [x, lower])]
    this.#area(index, points)
  }

  /** A line, or an area that stands on the axis. */
  #line(index: number): void {
    const { model, pen, series, layout } = this
    const { marker, fromStock, lineHidden, smooth } = model.series[index]!
    const isLine = series.kindOf(index) === 'line'
    const isSecond = series.isSecond(index)
    const stack = isLine ? series.stackOf(index) : undefined
    const before = stack ? series.ofKind('line').filter(other => other < index && series.stackOf(other)) : []
    const color = seriesColor(model, index)
    const points = this.#passed(index, isLine).map(([category, value]) => {
      const below = before.reduce((sum, other) => sum + (stack!.valueAt(other, category) ?? 0), 0)
      const y = layout.yOf(below + (stack ? (stack.valueAt(index, category) ?? 0) : value), isSecond)
      this.#label(index, category, this.#centerX(category), y - this.#labelSize * 1.3, false)
      return { category, x: this.#centerX(category), y }
    })
    const dots = isLine && marker ? points : []
    for (const { x, y } of dots) pen.node.markers.push({ x, y, r: Math.max(2, pen.px(3)), color: markerColor(model, index) })
    if (points.length < 2 || fromStock || (isLine && lineHidden)) return
    if (!isLine) {
      const base = layout.yOf(clampTo(0, (isSecond ? layout.second! : layout.first).range), isSecond)
      this.#area(index, [points[0]!.x, base, ...points.flatMap(({ x, y }) => [x, y]), points.at(-1)!.x, base])
      return
    }
    for (const piece of piecesOf(model, points, ({ category }) => category)) {
      pen.node.polylines.push({
        points: piece.flatMap(({ x, y }) => [x, y]),
        color,
        ...seriesLine(model.series[index]!, pt => pen.px(pt)),
        ...(smooth && { smooth }),
      })
    }
  }

  /** Missing values count as 0 where the chart says so, and always below an area, which has no gaps. */
  #passed(index: number, isLine: boolean): [category: number, value: number][] {
    const { blanks, series } = this.model
    if (isLine ? blanks !== 'zero' : blanks === 'span') return this.#values(index)
    return Array.from({ length: this.#count }, (_, category) => [category, series[index]!.values[category] ?? 0])
  }

  #area(index: number, points: number[]): void {
    const color = seriesColor(this.model, index)
    this.pen.node.polylines.push({ points, color, widthPx: 1, closed: true, fill: color })
  }

  /** From the highest to the lowest price, and a bar from the first to the last. */
  #stockMarks(): void {
    const { stock, series } = this.model
    const prices = series.flatMap((own, index) => (own.fromStock ? [index] : []))
    if (!stock || prices.length === 0) return
    const { slot, yOf } = this.layout
    const isSecond = this.series.isSecond(prices[0]!)
    const width = slot / (1 + (stock.gapWidthPct ?? DEFAULT_GAP_PCT) / 100)
    for (let category = 0; category < this.#count; category++) {
      const values = prices.map(index => series[index]!.values[category] ?? null)
      const present = values.filter(value => value !== null)
      if (present.length < 2) continue
      const x = this.#centerX(category)
      if (stock.hiLowLines) this.pen.axisLine(x, yOf(Math.max(...present), isSecond), x, yOf(Math.min(...present), isSecond), '#000000')
      const [open, close] = [prices.length >= 4 ? values[0]! : null, values.at(-1)!]
      if (!stock.upDownBars || open === null || close === null || open === close) continue
      const [top, bottom] = [yOf(Math.max(open, close), isSecond), yOf(Math.min(open, close), isSecond)]
      const [left, right] = [x - width / 2, x + width / 2]
      const points = [left, top, right, top, right, bottom, left, bottom]
      const fill = close > open ? '#FFFFFF' : '#404040'
      this.pen.node.polylines.push({ points, color: '#000000', widthPx: this.pen.lineWidth, closed: true, fill })
    }
  }

  #label(index: number, category: number, x: number, y: number, isInside: boolean): void {
    const { model, pen } = this
    const { dataLabels = model.dataLabels, values } = model.series[index]!
    const value = values[category] ?? null
    if (!dataLabels || value === null) return
    const bold = model.dataLabelBold
    const color =
      model.dataLabelColor ??
      (isInside ? readableOn(pointColor(model, index, category)) : (model.textColor ?? (bold ? '#000000' : '#404040')))
    const text = composeDataLabel(model, index, category, fmtDataLabel(value, model.dataLabelFmt))
    pen.label(text, x, y, { size: this.#labelSize, color, bold, align: 'center' })
  }

  /** Those that are there, with their categories. */
  #values(index: number): [category: number, value: number][] {
    return this.model.series[index]!.values.slice(0, this.#count).flatMap((value, category): [[number, number]] | [] =>
      value === null ? [] : [[category, value]],
    )
  }

  #centerX(category: number): number {
    return this.layout.slotX(category) + this.layout.slot / 2
  }
}
