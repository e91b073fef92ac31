/*
 * Traditional Chinese wording for untitled charts, unnamed series and trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: '圖表標題',
  series: '數列',
  linear: '線性',
  exp: '指數',
  log: '對數',
  poly: '多項式',
  power: '乘冪',
  movingAvg: '移動平均',
}
