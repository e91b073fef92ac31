/*
 * Dutch wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Grafiektitel',
  series: 'Reeks',
  linear: 'Lineair',
  exp: 'Exponentieel',
  log: 'Logaritmisch',
  poly: 'Polynoom',
  power: 'Macht',
  movingAvg: 'Voortschrijdend gemiddelde',
}
