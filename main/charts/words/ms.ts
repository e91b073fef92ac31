/*
 * Malay wording for untitled charts, unnamed series and the trend kinds.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Tajuk Carta',
  series: 'Siri',
  linear: 'Linear',
  exp: 'Eksponen',
  log: 'Logaritma',
  poly: 'Polinomial',
  power: 'Kuasa',
  movingAvg: 'Purata bergerak',
}
