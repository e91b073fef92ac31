/*
 * The Arabic words of the Markdown editor, which index.ts finds by the name of the file.
 */
import type { MarkdownStrings } from './en'

/**
 * The names in braces are filled in by key and stay in Latin letters, even within text that runs
 * from right to left.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'نمط الفقرة',
  plainText: 'نص',
  code: 'رمز برمجي',
  taskList: 'قائمة مهام',
  quote: 'اقتباس',
  codeBlock: 'كتلة برمجية',
  formula: 'صيغة',
  rule: 'خط أفقي',
  view: 'العرض',
  textView: 'النص',
  splitView: 'النص والمعاينة',
  previewView: 'المعاينة',
  linkText: 'نص الرابط',
  column: 'العمود {number}',
  words: 'الكلمات: {count}',
  characters: 'الأحرف: {count}',
  previewStuck: 'هذا النص معقد للغاية بحيث لا يمكن معاينته. يمكنك متابعة الكتابة.',
  placeholder: 'ابدأ الكتابة…',
  openFailed: 'تعذر فتح المستند: {error}',
  picturesLeftOut: 'صور لم يُعثر عليها، وهي غير موجودة في المستند الجديد: {names}',
}
