import type { FormatStrings } from './en'

export const PL: FormatStrings = {
  format: 'Format',
  selection: 'Zaznaczenie',
  styles: 'Style',
  document: 'Dokument',
  page: 'Strona',
}
