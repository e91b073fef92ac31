import type { TrendKind } from '../model'

export const WORDS = {
  title: 'Chart Title',
  series: 'Series',
  linear: 'Linear',
  exp: 'Exponential',
  log: 'Logarithmic',
  poly: 'Polynomial',
  power: 'Power',
  movingAvg: 'Moving average',
} satisfies ChartWords

/** What a chart says by itself, as other programs do: a title that nobody has typed, a series without a name, and the kinds of trends. */
export type ChartWords = Record<TrendKind | 'title' | 'series', string>
