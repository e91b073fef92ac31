/*
 * Simplified Chinese wording for untitled charts, unnamed series and trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: '图表标题',
  series: '系列',
  linear: '线性',
  exp: '指数',
  log: '对数',
  poly: '多项式',
  power: '幂',
  movingAvg: '移动平均',
}
