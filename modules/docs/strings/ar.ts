import type { DocsStrings } from './en'

export const AR: DocsStrings = {
  untitled: 'مستند',

  pageOf: 'الصفحة {page} من {pages}',
  pagesSoFar: 'الصفحة {page}',
  printing: 'جارٍ تجهيز الصفحات…',

  style: 'النمط',
  normalText: 'نص عادي',
  clauses: 'بنود مرقمة (1، 1.1، 1.1.1)',
  indentMore: 'زيادة المسافة البادئة',
  indentLess: 'إنقاص المسافة البادئة',
  rightToLeft: 'فقرة من اليمين إلى اليسار',

  tableSize: 'جدول من {columns} أعمدة و{rows} صفوف',
  rowAbove: 'إدراج صف أعلاه',
  rowBelow: 'إدراج صف أدناه',
  columnLeft: 'إدراج عمود قبله',
  columnRight: 'إدراج عمود بعده',
  deleteRow: 'حذف الصف',
  deleteColumn: 'حذف العمود',
  deleteTable: 'حذف الجدول',
  mergeCells: 'دمج الخلايا',
  splitCell: 'تقسيم الخلية',
  headerRow: 'تكرار الصف الأول في كل صفحة',
  cellColour: 'لون الخلية',

  linkAddress: 'العنوان',
  linkHint: 'عنوان ويب أو عنوان بريد إلكتروني',
  removeLink: 'إزالة الارتباط',
  linkRefused: 'هذا ليس عنوان ويب ولا عنوان بريد إلكتروني.',

  indentStart: 'المسافة قبل النص',
  indentEnd: 'المسافة بعد النص',
  firstLine: 'السطر الأول',
  spaceBefore: 'المسافة أعلاه',
  spaceAfter: 'المسافة أدناه',

  paperSize: 'حجم الورق',
  orientation: 'الاتجاه',
  portrait: 'عمودي',
  landscape: 'أفقي',
  marginTop: 'الهامش العلوي',
  marginBottom: 'الهامش السفلي',
  marginLeft: 'الهامش الأيسر',
  marginRight: 'الهامش الأيمن',

  words: 'الكلمات',
  characters: 'الأحرف',
  charactersNoSpaces: 'الأحرف بلا مسافات',
  paragraphs: 'الفقرات',
  pages: 'الصفحات',

  author: 'المؤلف',
  readOnly: 'هذا المستند محمي: يمكن قراءته ولا يمكن تغييره.',
  reply: 'رد',
  deleteComment: 'حذف التعليق',
  acceptAll: 'قبول كل التغييرات',
  rejectAll: 'رفض كل التغييرات',
  trackChanges: 'تعقب التغييرات',

  linkedPicture: 'صورة مرتبطة',
  object: 'كائن',
}
