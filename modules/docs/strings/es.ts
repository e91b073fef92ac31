import type { DocsStrings } from './en'

export const ES: DocsStrings = {
  untitled: 'Documento',

  pageOf: 'Página {page} de {pages}',
  pagesSoFar: 'Página {page}',
  printing: 'Preparando las páginas…',

  style: 'Estilo',
  normalText: 'Texto normal',
  clauses: 'Cláusulas numeradas (1, 1.1, 1.1.1)',
  indentMore: 'Aumentar sangría',
  indentLess: 'Reducir sangría',
  rightToLeft: 'Párrafo de derecha a izquierda',

  tableSize: 'Tabla de {columns} columnas y {rows} filas',
  rowAbove: 'Insertar fila encima',
  rowBelow: 'Insertar fila debajo',
  columnLeft: 'Insertar columna antes',
  columnRight: 'Insertar columna después',
  deleteRow: 'Eliminar fila',
  deleteColumn: 'Eliminar columna',
  deleteTable: 'Eliminar tabla',
  mergeCells: 'Combinar celdas',
  splitCell: 'Dividir celda',
  headerRow: 'Repetir la primera fila en todas las páginas',
  cellColour: 'Color de la celda',

  linkAddress: 'Dirección',
  linkHint: 'Una dirección web o de correo electrónico',
  removeLink: 'Quitar vínculo',
  linkRefused: 'No es una dirección web ni de correo electrónico.',

  indentStart: 'Sangría antes del texto',
  indentEnd: 'Sangría después del texto',
  firstLine: 'Primera línea',
  spaceBefore: 'Espacio encima',
  spaceAfter: 'Espacio debajo',

  paperSize: 'Tamaño del papel',
  orientation: 'Orientación',
  portrait: 'Vertical',
  landscape: 'Horizontal',
  marginTop: 'Margen superior',
  marginBottom: 'Margen inferior',
  marginLeft: 'Margen izquierdo',
  marginRight: 'Margen derecho',

  words: 'Palabras',
  characters: 'Caracteres',
  charactersNoSpaces: 'Caracteres sin espacios',
  paragraphs: 'Párrafos',
  pages: 'Páginas',

  author: 'Autor',
  readOnly: 'Este documento está protegido: se puede leer, pero no modificar.',
  reply: 'Responder',
  deleteComment: 'Eliminar comentario',
  acceptAll: 'Aceptar todos los cambios',
  rejectAll: 'Rechazar todos los cambios',
  trackChanges: 'Registrar los cambios',

  linkedPicture: 'Imagen vinculada',
  object: 'Objeto',
}
