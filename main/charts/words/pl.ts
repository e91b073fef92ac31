import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  series: 'Seria',
  linear: 'Liniowa',
  exp: 'Wykładnicza',
  log: 'Logarytmiczna',
  poly: 'Wielomianowa',
  power: 'Potęgowa',
  movingAvg: 'Średnia ruchoma',
}
