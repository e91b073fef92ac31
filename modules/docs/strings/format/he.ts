import type { FormatStrings } from './en'

export const HE: FormatStrings = {
  format: 'עיצוב',
  selection: 'הבחירה',
  styles: 'סגנונות',
  document: 'מסמך',
  page: 'עמוד',

  capitals: 'אותיות גדולות',
  capitalsNone: 'כפי שהוקלד',
  capitalsAll: 'אותיות גדולות בלבד',
  capitalsSmall: 'אותיות גדולות מוקטנות',
  letterSpacing: 'ריווח אותיות',

  lineAtLeast: 'לפחות',
  lineExactly: 'בדיוק',
  lineHeight: 'גובה שורה',
  keepNext: 'להשאיר עם הפסקה הבאה',
  keepLines: 'להשאיר שורות יחד',
  pageBreakBefore: 'להתחיל בעמוד חדש',

  newStyle: 'סגנון חדש מהבחירה',
  styleName: 'שם',
  makeStyle: 'יצירת סגנון',
  paragraphCount: '{count} פסקאות',
  oneParagraph: 'פסקה אחת',

  numbering: 'מספור',
  numberFormat: 'מספר',
  startAt: 'להתחיל מ-',
  numberAt: 'מיקום המספר',
  textAt: 'מיקום הטקסט',
  startAgain: 'להתחיל כאן מחדש',
}
