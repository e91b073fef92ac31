/*
 * The Thai words of the Markdown editor.
 */
import type { MarkdownStrings } from './en'

/**
 * Sentences are parted by a space and have no full stop, as is usual in Thai, so the space within
 * previewStuck is its punctuation and has to stay.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'ลักษณะย่อหน้า',
  plainText: 'ข้อความ',
  code: 'โค้ด',
  taskList: 'รายการงาน',
  quote: 'ข้อความอ้างอิง',
  codeBlock: 'บล็อกโค้ด',
  formula: 'สูตร',
  rule: 'เส้นแนวนอน',
  view: 'มุมมอง',
  textView: 'ข้อความ',
  splitView: 'ข้อความและตัวอย่าง',
  previewView: 'ตัวอย่าง',
  linkText: 'ข้อความลิงก์',
  column: 'คอลัมน์ {number}',
  words: 'จำนวนคำ: {count}',
  characters: 'จำนวนอักขระ: {count}',
  previewStuck: 'ข้อความนี้ซับซ้อนเกินกว่าจะแสดงตัวอย่างได้ คุณยังเขียนต่อได้',
  placeholder: 'เริ่มเขียน…',
  openFailed: 'ไม่สามารถเปิดเอกสารได้: {error}',
  picturesLeftOut: 'รูปภาพที่ไม่พบและไม่มีอยู่ในเอกสารใหม่: {names}',
}
