/*
 * Spanish wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Título del gráfico',
  series: 'Serie',
  linear: 'Lineal',
  exp: 'Exponencial',
  log: 'Logarítmica',
  poly: 'Polinómica',
  power: 'Potencial',
  movingAvg: 'Media móvil',
}
