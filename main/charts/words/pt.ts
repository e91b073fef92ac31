import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  series: 'Série',
  linear: 'Linear',
  exp: 'Exponencial',
  log: 'Logarítmica',
  poly: 'Polinomial',
  power: 'Potência',
  movingAvg: 'Média móvel',
}
