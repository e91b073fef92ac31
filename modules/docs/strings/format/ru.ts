import type { FormatStrings } from './en'

export const RU: FormatStrings = {
  format: 'Формат',
  selection: 'Выделение',
  styles: 'Стили',
  document: 'Документ',
  page: 'Страница',

  capitals: 'Прописные буквы',
  capitalsNone: 'Как набрано',
  capitalsAll: 'Все прописные',
  capitalsSmall: 'Малые прописные',
  letterSpacing: 'Межбуквенный интервал',

  lineAtLeast: 'Не менее',
  lineExactly: 'Точно',
  lineHeight: 'Высота строки',
  keepNext: 'Не отрывать от следующего абзаца',
  keepLines: 'Не разрывать абзац',
  pageBreakBefore: 'Начинать с новой страницы',

  newStyle: 'Новый стиль из выделения',
  styleName: 'Название',
  makeStyle: 'Создать стиль',
  paragraphCount: 'Абзацев: {count}',
  oneParagraph: '1 абзац',

  numbering: 'Нумерация',
  numberFormat: 'Номер',
  startAt: 'Начать с',
  numberAt: 'Номер на',
  textAt: 'Текст на',
  startAgain: 'Начать здесь заново',
}
