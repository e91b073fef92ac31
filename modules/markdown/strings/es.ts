/*
 * The Spanish words of the Markdown editor, addressing the user informally, as in "Puedes" and
 * "Empieza".
 */
import type { MarkdownStrings } from './en'

/**
 * A key that is missing here, or one that English lacks, fails the type check; the names in braces
 * have to be kept by hand, spelled as in English.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Estilo de párrafo',
  plainText: 'Texto',
  code: 'Código',
  taskList: 'Lista de tareas',
  quote: 'Cita',
  codeBlock: 'Bloque de código',
  formula: 'Fórmula',
  rule: 'Línea horizontal',
  view: 'Vista',
  textView: 'Texto',
  splitView: 'Texto y vista previa',
  previewView: 'Vista previa',
  linkText: 'texto del enlace',
  column: 'Columna {number}',
  words: 'Palabras: {count}',
  characters: 'Caracteres: {count}',
  previewStuck: 'Este texto es demasiado complejo para mostrar una vista previa. Puedes seguir escribiendo.',
  placeholder: 'Empieza a escribir…',
  openFailed: 'No se pudo abrir el documento: {error}',
  picturesLeftOut: 'Imágenes que no se encontraron y faltan en el documento nuevo: {names}',
}
