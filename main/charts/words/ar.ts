/*
 * Arabic wording for untitled charts, unnamed series and the trend kinds.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'عنوان المخطط',
  series: 'السلسلة',
  linear: 'خطي',
  exp: 'أسي',
  log: 'لوغاريتمي',
  poly: 'متعدد الحدود',
  power: 'قوة',
  movingAvg: 'متوسط متحرك',
}
