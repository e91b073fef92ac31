/*
 * The Russian words of the Markdown editor.
 */
import type { MarkdownStrings } from './en'

/**
 * "Слов: {count}" has the noun in the form that goes with a count, and the colon keeps it right
 * for 1, 2 and 5 alike, which would need three forms otherwise.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Стиль абзаца',
  plainText: 'Текст',
  code: 'Код',
  taskList: 'Список задач',
  quote: 'Цитата',
  codeBlock: 'Блок кода',
  formula: 'Формула',
  rule: 'Горизонтальная линия',
  view: 'Вид',
  textView: 'Текст',
  splitView: 'Текст и просмотр',
  previewView: 'Просмотр',
  linkText: 'текст ссылки',
  column: 'Столбец {number}',
  words: 'Слов: {count}',
  characters: 'Символов: {count}',
  previewStuck: 'Этот текст слишком сложен для просмотра. Вы можете продолжать писать.',
  placeholder: 'Начните писать…',
  openFailed: 'Не удалось открыть документ: {error}',
  picturesLeftOut: 'Изображения, которые не найдены и отсутствуют в новом документе: {names}',
}
