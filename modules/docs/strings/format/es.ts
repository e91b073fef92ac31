import type { FormatStrings } from './en'

export const ES: FormatStrings = {
  format: 'Formato',
  selection: 'Selección',
  styles: 'Estilos',
  document: 'Documento',
  page: 'Página',
}
