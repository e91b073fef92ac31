/*
 * Japanese wording for untitled charts, unnamed series and trend kinds.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'グラフ タイトル',
  series: '系列',
  linear: '線形',
  exp: '指数',
  log: '対数',
  poly: '多項式',
  power: '累乗',
  movingAvg: '移動平均',
}
