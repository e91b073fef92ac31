import type { FormatStrings } from './en'

export const HE: FormatStrings = {
  format: 'עיצוב',
  selection: 'הבחירה',
  styles: 'סגנונות',
  document: 'מסמך',
  page: 'עמוד',
}
