import type { DocsStrings } from './en'

export const HE: DocsStrings = {
  untitled: 'מסמך',

  pageOf: 'עמוד {page} מתוך {pages}',
  pagesSoFar: 'עמוד {page}',
  printing: 'העמודים בהכנה…',

  style: 'סגנון',
  normalText: 'טקסט רגיל',
  clauses: 'סעיפים ממוספרים (1, 1.1, 1.1.1)',
  indentMore: 'הגדלת הכניסה',
  indentLess: 'הקטנת הכניסה',
  rightToLeft: 'פסקה מימין לשמאל',

  tableSize: 'טבלה עם {columns} עמודות ו-{rows} שורות',
  rowAbove: 'הוספת שורה מעל',
  rowBelow: 'הוספת שורה מתחת',
  columnLeft: 'הוספת עמודה לפני',
  columnRight: 'הוספת עמודה אחרי',
  deleteRow: 'מחיקת שורה',
  deleteColumn: 'מחיקת עמודה',
  deleteTable: 'מחיקת הטבלה',
  mergeCells: 'מיזוג תאים',
  splitCell: 'פיצול תא',
  headerRow: 'חזרה על השורה הראשונה בכל עמוד',
  cellColour: 'צבע התא',

  linkAddress: 'כתובת',
  linkHint: 'כתובת אינטרנט או כתובת דוא״ל',
  removeLink: 'הסרת הקישור',
  linkRefused: 'זו אינה כתובת אינטרנט או כתובת דוא״ל.',

  indentStart: 'כניסה לפני הטקסט',
  indentEnd: 'כניסה אחרי הטקסט',
  firstLine: 'שורה ראשונה',
  spaceBefore: 'רווח מעל',
  spaceAfter: 'רווח מתחת',

  paperSize: 'גודל נייר',
  orientation: 'כיוון',
  portrait: 'לאורך',
  landscape: 'לרוחב',
  marginTop: 'שוליים עליונים',
  marginBottom: 'שוליים תחתונים',
  marginLeft: 'שוליים שמאליים',
  marginRight: 'שוליים ימניים',

  words: 'מילים',
  characters: 'תווים',
  charactersNoSpaces: 'תווים ללא רווחים',
  paragraphs: 'פסקאות',
  pages: 'עמודים',

  author: 'מחבר',
  readOnly: 'המסמך מוגן: אפשר לקרוא אותו, אך לא לשנות אותו.',
  reply: 'תגובה',
  deleteComment: 'מחיקת הערה',
  acceptAll: 'קבלת כל השינויים',
  rejectAll: 'דחיית כל השינויים',
  trackChanges: 'מעקב אחר שינויים',

  linkedPicture: 'תמונה מקושרת',
  object: 'אובייקט',
}
