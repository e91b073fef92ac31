import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  series: 'शृंखला',
  linear: 'रैखिक',
  exp: 'घातांकी',
  log: 'लघुगणकीय',
  poly: 'बहुपद',
  power: 'घात',
  movingAvg: 'गतिमान औसत',
}
