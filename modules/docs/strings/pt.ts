import type { DocsStrings } from './en'

export const PT: DocsStrings = {
  untitled: 'Documento',

  pageOf: 'Página {page} de {pages}',
  pagesSoFar: 'Página {page}',
  printing: 'A preparar as páginas…',

  style: 'Estilo',
  normalText: 'Texto normal',
  clauses: 'Cláusulas numeradas (1, 1.1, 1.1.1)',
  indentMore: 'Aumentar avanço',
  indentLess: 'Diminuir avanço',
  rightToLeft: 'Parágrafo da direita para a esquerda',

  tableSize: 'Tabela com {columns} colunas e {rows} linhas',
  rowAbove: 'Inserir linha acima',
  rowBelow: 'Inserir linha abaixo',
  columnLeft: 'Inserir coluna antes',
  columnRight: 'Inserir coluna depois',
  deleteRow: 'Eliminar linha',
  deleteColumn: 'Eliminar coluna',
  deleteTable: 'Eliminar tabela',
  mergeCells: 'Unir células',
  splitCell: 'Dividir célula',
  headerRow: 'Repetir a primeira linha em todas as páginas',
  cellColour: 'Cor da célula',

  linkAddress: 'Endereço',
  linkHint: 'Um endereço da Web ou de e-mail',
  removeLink: 'Remover ligação',
  linkRefused: 'Este não é um endereço da web nem de e-mail.',

  indentStart: 'Avanço antes do texto',
  indentEnd: 'Avanço depois do texto',
  firstLine: 'Primeira linha',
  spaceBefore: 'Espaço acima',
  spaceAfter: 'Espaço abaixo',

  paperSize: 'Tamanho do papel',
  orientation: 'Orientação',
  portrait: 'Vertical',
  landscape: 'Horizontal',
  marginTop: 'Margem superior',
  marginBottom: 'Margem inferior',
  marginLeft: 'Margem esquerda',
  marginRight: 'Margem direita',

  words: 'Palavras',
  characters: 'Carateres',
  charactersNoSpaces: 'Carateres sem espaços',
  paragraphs: 'Parágrafos',
  pages: 'Páginas',

  author: 'Autor',
  readOnly: 'Este documento está protegido: pode ser lido, mas não alterado.',
  reply: 'Responder',
  deleteComment: 'Eliminar comentário',
  acceptAll: 'Aceitar todas as alterações',
  rejectAll: 'Rejeitar todas as alterações',
  trackChanges: 'Registar alterações',

  linkedPicture: 'Imagem ligada',
  object: 'Objeto',
}
