import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  series: 'Serie',
  linear: 'Lineare',
  exp: 'Esponenziale',
  log: 'Logaritmica',
  poly: 'Polinomiale',
  power: 'Potenza',
  movingAvg: 'Media mobile',
}
