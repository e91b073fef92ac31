/*
 * Hindi wording for untitled charts, unnamed series and the trend kinds.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'चार्ट शीर्षक',
  series: 'शृंखला',
  linear: 'रैखिक',
  exp: 'घातांकी',
  log: 'लघुगणकीय',
  poly: 'बहुपद',
  power: 'घात',
  movingAvg: 'गतिमान औसत',
}
