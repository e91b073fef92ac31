/*
 * Polish wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'Tytuł wykresu',
  series: 'Seria',
  linear: 'Liniowa',
  exp: 'Wykładnicza',
  log: 'Logarytmiczna',
  poly: 'Wielomianowa',
  power: 'Potęgowa',
  movingAvg: 'Średnia ruchoma',
}
