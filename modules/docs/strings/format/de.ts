import type { FormatStrings } from './en'

export const DE: FormatStrings = {
  format: 'Format',
  selection: 'Auswahl',
  styles: 'Formatvorlagen',
  document: 'Dokument',
  page: 'Seite',
}
