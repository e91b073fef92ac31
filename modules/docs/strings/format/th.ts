import type { FormatStrings } from './en'

export const TH: FormatStrings = {
  format: 'รูปแบบ',
  selection: 'ส่วนที่เลือก',
  styles: 'สไตล์',
  document: 'เอกสาร',
  page: 'หน้า',

  capitals: 'ตัวพิมพ์ใหญ่',
  capitalsNone: 'ตามที่พิมพ์',
  capitalsAll: 'ตัวพิมพ์ใหญ่ทั้งหมด',
  capitalsSmall: 'ตัวพิมพ์ใหญ่ขนาดเล็ก',
  letterSpacing: 'ระยะห่างตัวอักษร',

  lineAtLeast: 'อย่างน้อย',
  lineExactly: 'พอดี',
  lineHeight: 'ความสูงบรรทัด',
  keepNext: 'อยู่กับย่อหน้าถัดไป',
  keepLines: 'ให้บรรทัดอยู่ด้วยกัน',
  pageBreakBefore: 'เริ่มในหน้าใหม่',

  newStyle: 'สไตล์ใหม่จากส่วนที่เลือก',
  styleName: 'ชื่อ',
  makeStyle: 'สร้างสไตล์',
  paragraphCount: '{count} ย่อหน้า',
  oneParagraph: '1 ย่อหน้า',

  numbering: 'การใส่หมายเลข',
  numberFormat: 'หมายเลข',
  startAt: 'เริ่มที่',
  numberAt: 'หมายเลขอยู่ที่',
  textAt: 'ข้อความอยู่ที่',
  startAgain: 'เริ่มใหม่ที่นี่',
}
