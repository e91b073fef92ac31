import type { FormatStrings } from './en'

export const AR: FormatStrings = {
  format: 'تنسيق',
  selection: 'التحديد',
  styles: 'الأنماط',
  document: 'المستند',
  page: 'الصفحة',
}
