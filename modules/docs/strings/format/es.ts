import type { FormatStrings } from './en'

export const ES: FormatStrings = {
  format: 'Formato',
  selection: 'Selección',
  styles: 'Estilos',
  document: 'Documento',
  page: 'Página',

  capitals: 'Mayúsculas',
  capitalsNone: 'Como se escribe',
  capitalsAll: 'Todo en mayúsculas',
  capitalsSmall: 'Versalitas',
  letterSpacing: 'Espacio entre letras',

  lineAtLeast: 'Mínimo',
  lineExactly: 'Exacto',
  lineHeight: 'Altura de línea',
  keepNext: 'Mantener con el párrafo siguiente',
  keepLines: 'Mantener líneas juntas',
  pageBreakBefore: 'Empezar en una página nueva',

  newStyle: 'Nuevo estilo a partir de la selección',
  styleName: 'Nombre',
  makeStyle: 'Crear estilo',
  paragraphCount: '{count} párrafos',
  oneParagraph: '1 párrafo',

  numbering: 'Numeración',
  numberFormat: 'Número',
  startAt: 'Empezar en',
  numberAt: 'Número en',
  textAt: 'Texto en',
  startAgain: 'Volver a empezar aquí',
}
