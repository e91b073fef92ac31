/*
 * The Italian words of the Markdown editor, addressing the user informally, as in "Puoi".
 */
import type { MarkdownStrings } from './en'

/**
 * The apostrophe in "l’anteprima" is the curved one; a straight one would end the string unless
 * escaped. Keys are checked against English, while the names in braces are not.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Stile di paragrafo',
  plainText: 'Testo',
  code: 'Codice',
  taskList: 'Elenco di attività',
  quote: 'Citazione',
  codeBlock: 'Blocco di codice',
  formula: 'Formula',
  rule: 'Linea orizzontale',
  view: 'Visualizzazione',
  textView: 'Testo',
  splitView: 'Testo e anteprima',
  previewView: 'Anteprima',
  linkText: 'testo del collegamento',
  column: 'Colonna {number}',
  words: 'Parole: {count}',
  characters: 'Caratteri: {count}',
  previewStuck: 'Questo testo è troppo complesso per l’anteprima. Puoi continuare a scrivere.',
  placeholder: 'Inizia a scrivere…',
  openFailed: 'Impossibile aprire il documento: {error}',
  picturesLeftOut: 'Immagini non trovate, che mancano nel nuovo documento: {names}',
}
