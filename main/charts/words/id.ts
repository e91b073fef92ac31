import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  series: 'Seri',
  linear: 'Linear',
  exp: 'Eksponensial',
  log: 'Logaritmik',
  poly: 'Polinomial',
  power: 'Pangkat',
  movingAvg: 'Rata-rata bergerak',
}
