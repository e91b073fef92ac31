// What the table of a chart does to its numbers.

import { coloursWithout, type ChartData, type ColouredData } from '../../../main/charts/edit'

/** Colours of single points by the places of their series and rows; null is that of the others. */
export interface ChartDataChange extends Pick<ChartData, 'categories' | 'series'> {
  /**
   * Only the two deletions give it, since they move later rows or series to other places. Adding
   * at the end and changing a value move nothing.
   */
  pointColors?: Readonly<Record<number, Readonly<Record<number, string | null>>>>
}

type Series = ChartData['series'][number]

/**
 * A series may have fewer values than there are categories. It is filled up first, so that the 0
 * lands in the new row: with three categories, [4] becomes [4, null, null, 0].
 */
export function withRow(now: ChartData, category: string): ChartDataChange {
  return {
    categories: [...now.categories, category],
    series: now.series.map(one => ({ ...one, values: [...valuesOf(one, now), 0] })),
  }
}

export function withColumn({ categories, series }: ChartData, name: string): ChartDataChange {
  return { categories, series: [...series, { name, values: categories.map(() => 0) }] }
}

/**
 * Values are filled up before the cut, so each series loses the same row. The colours are worked
 * out from the data as it was before the deletion.
 */
export function withoutRow(now: ChartData & ColouredData, row: number): ChartDataChange {
  return {
    categories: now.categories.toSpliced(row, 1),
    series: now.series.map(one => ({ ...one, values: valuesOf(one, now).toSpliced(row, 1) })),
    pointColors: coloursWithout(now, { row }),
  }
}

export function withoutColumn(now: ChartData & ColouredData, column: number): ChartDataChange {
  return {
    categories: now.categories,
    series: now.series.toSpliced(column, 1),
    pointColors: coloursWithout(now, { series: column }),
  }
}

/**
 * The place must exist, or with() throws a RangeError. What the change leaves out stays, but a key
 * given as undefined overwrites the old value.
 */
export function withChangedSeries({ categories, series }: ChartData, at: number, change: Partial<Series>): ChartDataChange {
  return { categories, series: series.with(at, { ...series[at]!, ...change }) }
}

export function withValue(now: ChartData, at: number, row: number, value: number | null): ChartDataChange {
  return withChangedSeries(now, at, { values: valuesOf(now.series[at]!, now).with(row, value) })
}

/** One for each category. */
function valuesOf({ values }: Series, { categories }: ChartData): (number | null)[] {
  // A missing value becomes null, and values beyond the last category are dropped.
  return categories.map((_, row) => values[row] ?? null)
}
