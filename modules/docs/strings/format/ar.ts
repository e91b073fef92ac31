import type { FormatStrings } from './en'

export const AR: FormatStrings = {
  format: 'تنسيق',
  selection: 'التحديد',
  styles: 'الأنماط',
  document: 'المستند',
  page: 'الصفحة',

  capitals: 'الأحرف الكبيرة',
  capitalsNone: 'كما كُتبت',
  capitalsAll: 'أحرف كبيرة بالكامل',
  capitalsSmall: 'أحرف كبيرة مصغّرة',
  letterSpacing: 'تباعد الأحرف',

  lineAtLeast: 'على الأقل',
  lineExactly: 'بالضبط',
  lineHeight: 'ارتفاع السطر',
  keepNext: 'الإبقاء مع الفقرة التالية',
  keepLines: 'إبقاء الأسطر معًا',
  pageBreakBefore: 'البدء في صفحة جديدة',

  newStyle: 'نمط جديد من التحديد',
  styleName: 'الاسم',
  makeStyle: 'إنشاء النمط',
  paragraphCount: 'عدد الفقرات: {count}',
  oneParagraph: 'فقرة واحدة',

  numbering: 'الترقيم',
  numberFormat: 'الرقم',
  startAt: 'البدء من',
  numberAt: 'موضع الرقم',
  textAt: 'موضع النص',
  startAgain: 'البدء من جديد هنا',
}
