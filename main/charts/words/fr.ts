/*
 * French wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Titre du graphique',
  series: 'Série',
  linear: 'Linéaire',
  exp: 'Exponentielle',
  log: 'Logarithmique',
  poly: 'Polynomiale',
  power: 'Puissance',
  movingAvg: 'Moyenne mobile',
}
