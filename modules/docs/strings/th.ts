import type { DocsStrings } from './en'

export const TH: DocsStrings = {
  untitled: 'เอกสาร',

  pageOf: 'หน้า {page} จาก {pages}',
  pagesSoFar: 'หน้า {page}',
  printing: 'กำลังเตรียมหน้า…',

  style: 'สไตล์',
  normalText: 'ข้อความปกติ',
  clauses: 'ลำดับข้อสัญญา (1, 1.1, 1.1.1)',
  indentMore: 'เพิ่มการเยื้อง',
  indentLess: 'ลดการเยื้อง',
  rightToLeft: 'ย่อหน้าจากขวาไปซ้าย',

  tableSize: 'ตาราง {columns} คอลัมน์ {rows} แถว',
  rowAbove: 'แทรกแถวด้านบน',
  rowBelow: 'แทรกแถวด้านล่าง',
  columnLeft: 'แทรกคอลัมน์ก่อนหน้า',
  columnRight: 'แทรกคอลัมน์ถัดไป',
  deleteRow: 'ลบแถว',
  deleteColumn: 'ลบคอลัมน์',
  deleteTable: 'ลบตาราง',
  mergeCells: 'ผสานเซลล์',
  splitCell: 'แยกเซลล์',
  headerRow: 'แสดงแถวแรกซ้ำทุกหน้า',
  cellColour: 'สีเซลล์',

  linkAddress: 'ที่อยู่',
  linkHint: 'ที่อยู่เว็บหรือที่อยู่อีเมล',
  removeLink: 'เอาลิงก์ออก',
  linkRefused: 'นี่ไม่ใช่ที่อยู่เว็บหรือที่อยู่อีเมล',

  indentStart: 'เยื้องก่อนข้อความ',
  indentEnd: 'เยื้องหลังข้อความ',
  firstLine: 'บรรทัดแรก',
  spaceBefore: 'ระยะด้านบน',
  spaceAfter: 'ระยะด้านล่าง',

  paperSize: 'ขนาดกระดาษ',
  orientation: 'การวางแนว',
  portrait: 'แนวตั้ง',
  landscape: 'แนวนอน',
  marginTop: 'ขอบบน',
  marginBottom: 'ขอบล่าง',
  marginLeft: 'ขอบซ้าย',
  marginRight: 'ขอบขวา',

  words: 'คำ',
  characters: 'อักขระ',
  charactersNoSpaces: 'อักขระไม่รวมช่องว่าง',
  paragraphs: 'ย่อหน้า',
  pages: 'หน้า',

  author: 'ผู้เขียน',
  readOnly: 'เอกสารนี้ได้รับการป้องกัน อ่านได้แต่แก้ไขไม่ได้',
  reply: 'ตอบกลับ',
  deleteComment: 'ลบข้อคิดเห็น',
  acceptAll: 'ยอมรับการเปลี่ยนแปลงทั้งหมด',
  rejectAll: 'ปฏิเสธการเปลี่ยนแปลงทั้งหมด',
  trackChanges: 'ติดตามการเปลี่ยนแปลง',

  linkedPicture: 'รูปภาพที่ลิงก์',
  object: 'วัตถุ',
}
