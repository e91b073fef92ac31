/*
 * German wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Diagrammtitel',
  series: 'Datenreihe',
  linear: 'Linear',
  exp: 'Exponentiell',
  log: 'Logarithmisch',
  poly: 'Polynomisch',
  power: 'Potenz',
  movingAvg: 'Gleitender Durchschnitt',
}
