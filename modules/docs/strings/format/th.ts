import type { FormatStrings } from './en'

export const TH: FormatStrings = {
  format: 'รูปแบบ',
  selection: 'ส่วนที่เลือก',
  styles: 'สไตล์',
  document: 'เอกสาร',
  page: 'หน้า',
}
