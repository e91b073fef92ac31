import type { FormatStrings } from './en'

export const NL: FormatStrings = {
  format: 'Opmaak',
  selection: 'Selectie',
  styles: 'Stijlen',
  document: 'Document',
  page: 'Pagina',
}
