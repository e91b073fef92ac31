/*
 * Russian wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Название диаграммы',
  series: 'Ряд',
  linear: 'Линейная',
  exp: 'Экспоненциальная',
  log: 'Логарифмическая',
  poly: 'Полиномиальная',
  power: 'Степенная',
  movingAvg: 'Скользящее среднее',
}
