/*
 * The German words of the Markdown editor, addressing the user with the formal "Sie".
 */
import type { MarkdownStrings } from './en'

/**
 * The type demands each key of the English table, but it can't see into the strings: a lost
 * {count} or {error} would compile, and its value would not be shown.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Absatzformat',
  plainText: 'Text',
  code: 'Code',
  taskList: 'Aufgabenliste',
  quote: 'Zitat',
  codeBlock: 'Codeblock',
  formula: 'Formel',
  rule: 'Waagerechte Linie',
  view: 'Ansicht',
  textView: 'Text',
  splitView: 'Text und Vorschau',
  previewView: 'Vorschau',
  linkText: 'Linktext',
  column: 'Spalte {number}',
  words: 'Wörter: {count}',
  characters: 'Zeichen: {count}',
  previewStuck: 'Dieser Text ist zu verschachtelt für eine Vorschau. Sie können weiterschreiben.',
  placeholder: 'Hier schreiben…',
  openFailed: 'Das Dokument konnte nicht geöffnet werden: {error}',
  picturesLeftOut: 'Bilder, die nicht gefunden wurden und im neuen Dokument fehlen: {names}',
}
