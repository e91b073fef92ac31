/*
 * Thai wording for untitled charts, unnamed series and the kinds of trends.
 */
import type { ChartWords } from './en'

export const WORDS: ChartWords = {
  title: 'ชื่อแผนภูมิ',
  series: 'ชุดข้อมูล',
  linear: 'เชิงเส้น',
  exp: 'เอ็กซ์โพเนนเชียล',
  log: 'ลอการิทึม',
  poly: 'พหุนาม',
  power: 'ยกกำลัง',
  movingAvg: 'ค่าเฉลี่ยเคลื่อนที่',
}
