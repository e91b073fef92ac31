/*
 * Hebrew wording for untitled charts, unnamed series and the trend kinds.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'כותרת התרשים',
  series: 'סדרה',
  linear: 'ליניארי',
  exp: 'מעריכי',
  log: 'לוגריתמי',
  poly: 'פולינומי',
  power: 'חזקה',
  movingAvg: 'ממוצע נע',
}
