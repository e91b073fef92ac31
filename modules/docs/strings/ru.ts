import type { DocsStrings } from './en'

export const RU: DocsStrings = {
  untitled: 'Документ',

  pageOf: 'Страница {page} из {pages}',
  pagesSoFar: 'Страница {page}',
  printing: 'Подготовка страниц…',

  style: 'Стиль',
  normalText: 'Обычный текст',
  clauses: 'Нумерация пунктов (1, 1.1, 1.1.1)',
  indentMore: 'Увеличить отступ',
  indentLess: 'Уменьшить отступ',
  rightToLeft: 'Абзац справа налево',

  tableSize: 'Таблица: столбцов {columns}, строк {rows}',
  rowAbove: 'Вставить строку выше',
  rowBelow: 'Вставить строку ниже',
  columnLeft: 'Вставить столбец перед текущим',
  columnRight: 'Вставить столбец после текущего',
  deleteRow: 'Удалить строку',
  deleteColumn: 'Удалить столбец',
  deleteTable: 'Удалить таблицу',
  mergeCells: 'Объединить ячейки',
  splitCell: 'Разделить ячейку',
  headerRow: 'Повторять первую строку на каждой странице',
  cellColour: 'Цвет ячейки',

  linkAddress: 'Адрес',
  linkHint: 'Адрес страницы или электронной почты',
  removeLink: 'Удалить ссылку',
  linkRefused: 'Это не адрес страницы и не адрес электронной почты.',

  indentStart: 'Отступ перед текстом',
  indentEnd: 'Отступ после текста',
  firstLine: 'Первая строка',
  spaceBefore: 'Интервал сверху',
  spaceAfter: 'Интервал снизу',

  paperSize: 'Размер бумаги',
  orientation: 'Ориентация',
  portrait: 'Книжная',
  landscape: 'Альбомная',
  marginTop: 'Верхнее поле',
  marginBottom: 'Нижнее поле',
  marginLeft: 'Левое поле',
  marginRight: 'Правое поле',

  words: 'Слова',
  characters: 'Знаки',
  charactersNoSpaces: 'Знаки без пробелов',
  paragraphs: 'Абзацы',
  pages: 'Страницы',

  author: 'Автор',
  readOnly: 'Документ защищён: его можно читать, но не изменять.',
  reply: 'Ответить',
  deleteComment: 'Удалить комментарий',
  acceptAll: 'Принять все изменения',
  rejectAll: 'Отклонить все изменения',
  trackChanges: 'Записывать изменения',

  linkedPicture: 'Связанное изображение',
  object: 'Объект',
}
