import type { FormatStrings } from './en'

export const RU: FormatStrings = {
  format: 'Формат',
  selection: 'Выделение',
  styles: 'Стили',
  document: 'Документ',
  page: 'Страница',
}
