// Colours of single columns, slices and the like.

/** A number in the data. */
export interface DataPlace {
  series: number
  row: number
}

/** The row or series may have gone since, or another chart been selected, which is smaller. */
export function placeWithin({ categories, series }: Pick<ColouredData, 'categories' | 'series'>, place: DataPlace): DataPlace {
  const within = (at: number, all: readonly unknown[]): number => Math.max(0, Math.min(at, all.length - 1))
  return { series: within(place.series, series), row: within(place.row, categories) }
}

export interface ColouredData {
  categories: readonly string[]
  series: readonly object[]
  /** By series, then by category. */
  pointColors: readonly (readonly (string | null)[] | undefined)[]
}

/** They stay with their numbers when something before these goes. All others are left alone: their points may have a look of their own. */
export function coloursWithout(
  { categories, series, pointColors }: ColouredData,
  gone: Partial<DataPlace>,
): Record<number, Record<number, string | null>> {
  const before = (at: number, goneAt = Infinity): number => (at < goneAt ? at : at + 1)
  const colourOf = (at: number, row: number): string | null => pointColors[at]?.[row] ?? null
  const left = gone.series === undefined ? series : series.slice(1)
  const ofSeries = (at: number): [number, string | null][] =>
    categories.flatMap((_, row): [number, string | null][] => {
      const colour = colourOf(before(at, gone.series), before(row, gone.row))
      return colour === null && colourOf(at, row) === null ? [] : [[row, colour]]
    })
  return Object.fromEntries(
    left.flatMap((_, at) => {
      const colours = ofSeries(at)
      return colours.length > 0 ? [[at, Object.fromEntries(colours)]] : []
    }),
  )
}
