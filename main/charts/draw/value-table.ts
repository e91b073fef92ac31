// The values of a chart by series and category, stacked where the chart stacks them.

import type { ChartAxisModel, ChartModel } from '../model'
import { boundsOf, type TickOptions } from './ticks'

export interface StackedSegment {
  series: number
  from: number
  to: number
}

/** Values that are missing are null. */
export class ValueTable {
  readonly isStacked: boolean
  readonly isPercent: boolean
  readonly hasAny: boolean
  readonly categoryCount: number
  readonly #series: readonly (readonly (number | null)[])[]
  readonly #stacked: readonly boolean[]
  readonly #totals: readonly number[]

  /** `isInStack` tells which series take part; all, unless other kinds are drawn over them. */
  constructor({ series, categories, grouping }: ChartModel, isInStack: (series: number) => boolean = () => true) {
    this.isPercent = grouping === 'percentStacked'
    this.isStacked = this.isPercent || grouping === 'stacked'
    this.#series = series.map(({ values }) => values)
    this.#stacked = series.map((_, index) => isInStack(index))
    this.hasAny = this.#series.some(values => values.some(value => value !== null))
    this.categoryCount = Math.max(categories.length, ...this.#series.map(values => values.length), 1)
    this.#totals = Array.from({ length: this.categoryCount }, (_, category) =>
      this.#series.reduce((sum, values, index) => sum + (this.#stacked[index] ? Math.abs(values[category] ?? 0) : 0), 0),
    )
  }

  /** In percent of its category, where the chart shows that. */
  valueAt(series: number, category: number): number | null {
    const value = this.#series[series]?.[category] ?? null
    if (value === null || !this.isPercent || !this.#stacked[series]) return value
    return (value / (this.#totals[category]! || 1)) * 100
  }

  /** Positive values stand on each other, and so do negative ones. */
  segments(category: number): StackedSegment[] {
    const ends = { up: 0, down: 0 }
    return this.#series.flatMap((_, series): StackedSegment | [] => {
      const value = this.#stacked[series] ? this.valueAt(series, category) : null
      if (!value) return []
      const side = value > 0 ? 'up' : 'down'
      const from = ends[side]
      ends[side] += value
      return { series, from, to: ends[side] }
    })
  }

  /** The ends of all that is drawn. */
  ends(): number[] {
    if (!this.isStacked)
      return this.#series.flatMap((values, series) => (this.#stacked[series] ? values : [])).filter(value => value !== null)
    return Array.from({ length: this.categoryCount }, (_, category) => this.segments(category).map(({ to }) => to)).flat()
  }

  axisRange(axis: ChartAxisModel | undefined): TickOptions {
    return boundsOf(this.ends(), axis, this.isPercent)
  }
}
