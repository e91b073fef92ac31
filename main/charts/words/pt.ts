/*
 * Portuguese wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Título do gráfico',
  series: 'Série',
  linear: 'Linear',
  exp: 'Exponencial',
  log: 'Logarítmica',
  poly: 'Polinomial',
  power: 'Potência',
  movingAvg: 'Média móvel',
}
