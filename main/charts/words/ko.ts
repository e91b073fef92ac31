/*
 * Korean wording for untitled charts, unnamed series and trend kinds.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: '차트 제목',
  series: '계열',
  linear: '선형',
  exp: '지수',
  log: '로그',
  poly: '다항식',
  power: '거듭제곱',
  movingAvg: '이동 평균',
}
