/*
 * Indonesian wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Judul Bagan',
  series: 'Seri',
  linear: 'Linear',
  exp: 'Eksponensial',
  log: 'Logaritmik',
  poly: 'Polinomial',
  power: 'Pangkat',
  movingAvg: 'Rata-rata bergerak',
}
