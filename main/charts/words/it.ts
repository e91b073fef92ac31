/*
 * Italian wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Titolo del grafico',
  series: 'Serie',
  linear: 'Lineare',
  exp: 'Esponenziale',
  log: 'Logaritmica',
  poly: 'Polinomiale',
  power: 'Potenza',
  movingAvg: 'Media mobile',
}
