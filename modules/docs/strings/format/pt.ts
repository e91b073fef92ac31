import type { FormatStrings } from './en'

export const PT: FormatStrings = {
  format: 'Formatar',
  selection: 'Seleção',
  styles: 'Estilos',
  document: 'Documento',
  page: 'Página',
}
