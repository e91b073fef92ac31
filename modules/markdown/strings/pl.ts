/*
 * The Polish words of the Markdown editor.
 */
import type { MarkdownStrings } from './en'

/**
 * With the number behind a colon, as in "Słowa: 5", the noun keeps one form; before it, Polish
 * would need different endings for 1, 2 and 5.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Styl akapitu',
  plainText: 'Tekst',
  code: 'Kod',
  taskList: 'Lista zadań',
  quote: 'Cytat',
  codeBlock: 'Blok kodu',
  formula: 'Wzór',
  rule: 'Linia pozioma',
  view: 'Widok',
  textView: 'Tekst',
  splitView: 'Tekst i podgląd',
  previewView: 'Podgląd',
  linkText: 'tekst linku',
  column: 'Kolumna {number}',
  words: 'Słowa: {count}',
  characters: 'Znaki: {count}',
  previewStuck: 'Ten tekst jest zbyt złożony, aby pokazać podgląd. Możesz pisać dalej.',
  placeholder: 'Zacznij pisać…',
  openFailed: 'Nie można otworzyć dokumentu: {error}',
  picturesLeftOut: 'Obrazy, których nie znaleziono i których brakuje w nowym dokumencie: {names}',
}
