import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  series: 'Serie',
  linear: 'Lineal',
  exp: 'Exponencial',
  log: 'Logarítmica',
  poly: 'Polinómica',
  power: 'Potencial',
  movingAvg: 'Media móvil',
}
