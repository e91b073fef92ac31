import type { FormatStrings } from './en'

export const IT: FormatStrings = {
  format: 'Formato',
  selection: 'Selezione',
  styles: 'Stili',
  document: 'Documento',
  page: 'Pagina',
}
