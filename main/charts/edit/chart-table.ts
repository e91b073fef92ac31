// The table of a chart: what people type into, with a column for each list of numbers that a series has.

import { numberOf } from '../parts'

export interface ChartData {
  categories: readonly string[]
  /**
   * The categories are numbers, as the file writes them: where the points of all series stand. A word among them would move every point.
   */
  arePlaces?: boolean
  /** Null is a gap. */
  series: readonly ChartColumn[]
}

export interface ChartColumn {
  name: string
  values: readonly (number | null)[]
  /** They are written in percent: 0.15 is 15%. False where they were until now. */
  areShares?: boolean
  /** That of what has just been typed. Numbers that have none yet take it over. */
  typedFormat?: string
}

export interface SeriesData extends ChartColumn {
  /** Where its points stand from left to right. */
  places?: readonly (number | null)[]
  /** The sizes of its bubbles. */
  sizes?: readonly (number | null)[]
}

/** What the names of columns beside the values end with. */
const PLACES = ' x'
const SIZES = ' ⌀'

/** Bubbles have a column for their sizes, and points that each series places for itself one for their places. */
export function chartTable(categories: readonly string[], series: readonly SeriesData[]): ChartData {
  const [first] = series
  // Beside columns, points keep their places to themselves.
  const havePlaces = series.every(({ places }) => places) && series.some(({ places }) => !isSameList(places!, first!.places!))
  const haveSizes = series.some(({ sizes }) => sizes)
  // Dates are written as such.
  const isPlace = (category: string, row: number): boolean => numberOf(category) === (first?.places?.[row] ?? null)
  const arePlaces = !havePlaces && first?.places?.some(place => place !== null) && categories.every(isPlace)
  return {
    categories: havePlaces ? categories.map((_, row) => String(row + 1)) : categories,
    ...(arePlaces && { arePlaces }),
    series: series.flatMap(({ name, values, areShares, places = [], sizes = [] }) => [
      ...(havePlaces ? [{ name: `${name}${PLACES}`, values: places }] : []),
      { name, values, ...(areShares && { areShares }) },
      ...(haveSizes ? [{ name: `${name}${SIZES}`, values: sizes }] : []),
    ]),
  }
}

/** The reverse, for a table that may have other columns by now: a series loses all of them together. */
export function seriesOf(data: ChartData, old: ChartData): SeriesData[] {
  const havePlaces = old.series[0]!.name.endsWith(PLACES) && old.series.length > 1
  const haveSizes = old.series.at(-1)!.name.endsWith(SIZES) && old.series.length > 1
  const width = 1 + Number(havePlaces) + Number(haveSizes)
  const columns = [...data.series]
  if (width > 1 && data.series.length === old.series.length - 1) {
    const gone = old.series.findIndex(({ name }, at) => data.series[at]?.name !== name)
    columns.splice(gone - (gone % width), width - 1)
  }
  return Array.from({ length: Math.ceil(columns.length / width) }, (_, at) => {
    const [first, second, third] = columns.slice(at * width, (at + 1) * width)
    const { name, values, areShares, typedFormat } = (havePlaces ? second : first) ?? first!
    const sizes = havePlaces ? third : second
    return {
      name,
      values,
      ...(areShares !== undefined && { areShares }),
      ...(typedFormat !== undefined && { typedFormat }),
      ...(havePlaces && { places: first!.values }),
      ...(haveSizes && { sizes: sizes?.values ?? values.map(() => 1) }),
    }
  })
}

function isSameList<Value>(one: readonly Value[], other: readonly Value[]): boolean {
  return one.every((text, at) => text === other[at])
}
