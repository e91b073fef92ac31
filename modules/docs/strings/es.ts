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

  indentStart: 'Sangría antes del texto (cm)',
  indentEnd: 'Sangría después del texto (cm)',
  firstLine: 'Primera línea (cm)',
  spaceBefore: 'Espacio encima (pt)',
  spaceAfter: 'Espacio debajo (pt)',

  paperSize: 'Tamaño del papel',
  orientation: 'Orientación',
  portrait: 'Vertical',
  landscape: 'Horizontal',
  marginTop: 'Margen superior (cm)',
  marginBottom: 'Margen inferior (cm)',
  marginLeft: 'Margen izquierdo (cm)',
  marginRight: 'Margen derecho (cm)',

  words: 'Palabras',
  characters: 'Caracteres',
  charactersNoSpaces: 'Caracteres sin espacios',
  paragraphs: 'Párrafos',
  pages: 'Páginas',

  author: 'Autor',
  readOnly: 'Este documento está protegido: se puede leer, pero no modificar.',
  reply: 'Responder',
  deleteComment: 'Eliminar comentario',
  accept: 'Aceptar cambio',
  reject: 'Rechazar cambio',
  changes: 'Control de cambios',
  acceptAll: 'Aceptar todos los cambios',
  rejectAll: 'Rechazar todos los cambios',
  trackChanges: 'Registrar los cambios',

  linkedPicture: 'Imagen vinculada',
  object: 'Objeto',
}
