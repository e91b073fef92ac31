import type { FormatStrings } from './en'

export const FR: FormatStrings = {
  format: 'Format',
  selection: 'Sélection',
  styles: 'Styles',
  document: 'Document',
  page: 'Page',
}
