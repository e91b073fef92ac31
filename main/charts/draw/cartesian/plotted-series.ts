// Which series are drawn as what, on which axis, and what stands on what.

import type { ChartKind } from '../../kinds'
import type { ChartModel } from '../../model'
import { boundsOf, type TickOptions } from '../ticks'
import { ValueTable } from '../value-table'

export class PlottedSeries {
  readonly isPercent: boolean
  readonly isStacked: boolean
  readonly hasAny: boolean
  /** The values of the series on the second axis; without any there is no such axis. */
  readonly secondValues: readonly number[]
  readonly #model: ChartModel
  /** Columns, areas and lines are stacked apart. */
  readonly #stacks: ReadonlyMap<ChartKind, ValueTable>

  constructor(model: ChartModel) {
    this.#model = model
    const { series, kind, grouping } = model
    const mayBeSecond = series.map(own => own.secondaryAxis === true)
    const valuesOf = (isSecond: boolean): number[] =>
      series.flatMap(({ values }, index) => (mayBeSecond[index] === isSecond ? values.filter(value => value !== null) : []))
    this.hasAny = series.some(({ values }) => values.some(value => value !== null))
    // Series that all stand on the second axis are drawn on the first.
    this.secondValues = valuesOf(false).length > 0 ? valuesOf(true) : []
    const kinds: ChartKind[] = kind === 'line' ? ['bar', 'area', 'line'] : ['bar', 'area']
    this.#stacks = new Map(kinds.map(own => [own, new ValueTable(model, index => this.kindOf(index) === own && !this.isSecond(index))]))
    this.isPercent = grouping === 'percentStacked'
    this.isStacked = this.isPercent || grouping === 'stacked'
  }

  kindOf(index: number): ChartKind {
    return this.#model.series[index]!.plotKind ?? this.#model.kind
  }

  isSecond(index: number): boolean {
    return this.secondValues.length > 0 && this.#model.series[index]!.secondaryAxis === true
  }

  ofKind(kind: ChartKind): number[] {
    return this.#model.series.flatMap((_, index) => (this.kindOf(index) === kind ? [index] : []))
  }

  /** Nothing for series that stand on no others. */
  stackOf(index: number): ValueTable | undefined {
    return this.isStacked && !this.isSecond(index) ? this.#stacks.get(this.kindOf(index)) : undefined
  }

  /** The bounds of the first axis. */
  firstBounds(): TickOptions {
    const { series, valAxis } = this.#model
    const alone = series.flatMap(({ values }, index) =>
      this.isSecond(index) || this.stackOf(index) ? [] : values.filter(value => value !== null),
    )
    const stacked = this.isStacked ? [...this.#stacks.values()].flatMap(stack => stack.ends()) : []
    return boundsOf([...alone, ...stacked], valAxis, this.isPercent)
  }
}
