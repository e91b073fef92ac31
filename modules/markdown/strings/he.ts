/*
 * The Hebrew words of the Markdown editor, written from right to left.
 */
import type { MarkdownStrings } from './en'

/**
 * Strings are stored in reading order, so {number} follows its word here although an editor may
 * show it on the left; moving it by eye would misplace it.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'סגנון פסקה',
  plainText: 'טקסט',
  code: 'קוד',
  taskList: 'רשימת משימות',
  quote: 'ציטוט',
  codeBlock: 'בלוק קוד',
  formula: 'נוסחה',
  rule: 'קו אופקי',
  view: 'תצוגה',
  textView: 'טקסט',
  splitView: 'טקסט ותצוגה מקדימה',
  previewView: 'תצוגה מקדימה',
  linkText: 'טקסט הקישור',
  column: 'עמודה {number}',
  words: 'מילים: {count}',
  characters: 'תווים: {count}',
  previewStuck: 'הטקסט הזה מורכב מדי לתצוגה מקדימה. אפשר להמשיך לכתוב.',
  placeholder: 'התחילו לכתוב…',
  openFailed: 'לא ניתן לפתוח את המסמך: {error}',
  picturesLeftOut: 'תמונות שלא נמצאו וחסרות במסמך החדש: {names}',
}
