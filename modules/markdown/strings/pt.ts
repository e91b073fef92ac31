/*
 * The Portuguese words of the Markdown editor, in the European usage: "ligação" for a link and
 * "pré-visualização" for the preview.
 */
import type { MarkdownStrings } from './en'

/**
 * The type makes sure that no key of the English table is missing; the names in braces must be
 * copied unchanged, or their values find no place.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Estilo de parágrafo',
  plainText: 'Texto',
  code: 'Código',
  taskList: 'Lista de tarefas',
  quote: 'Citação',
  codeBlock: 'Bloco de código',
  formula: 'Fórmula',
  rule: 'Linha horizontal',
  view: 'Vista',
  textView: 'Texto',
  splitView: 'Texto e pré-visualização',
  previewView: 'Pré-visualização',
  linkText: 'texto da ligação',
  column: 'Coluna {number}',
  words: 'Palavras: {count}',
  characters: 'Caracteres: {count}',
  previewStuck: 'Este texto é demasiado complexo para a pré-visualização. Pode continuar a escrever.',
  placeholder: 'Comece a escrever…',
  openFailed: 'Não foi possível abrir o documento: {error}',
  picturesLeftOut: 'Imagens que não foram encontradas e faltam no novo documento: {names}',
}
