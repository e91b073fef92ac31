import type { DocsStrings } from './en'

export const PT: DocsStrings = {
  untitled: 'Documento',

  pageOf: 'Página {page} de {pages}',
  pagesSoFar: 'Página {page}',
  printing: 'Preparando as páginas…',

  style: 'Estilo',
  normalText: 'Texto normal',
  clauses: 'Cláusulas numeradas (1, 1.1, 1.1.1)',
  indentMore: 'Aumentar recuo',
  indentLess: 'Diminuir recuo',
  rightToLeft: 'Parágrafo da direita para a esquerda',

  tableSize: 'Tabela com {columns} colunas e {rows} linhas',
  rowAbove: 'Inserir linha acima',
  rowBelow: 'Inserir linha abaixo',
  columnLeft: 'Inserir coluna antes',
  columnRight: 'Inserir coluna depois',
  deleteRow: 'Excluir linha',
  deleteColumn: 'Excluir coluna',
  deleteTable: 'Excluir tabela',
  mergeCells: 'Mesclar células',
  splitCell: 'Dividir célula',
  headerRow: 'Repetir a primeira linha em todas as páginas',
  cellColour: 'Cor da célula',

  linkAddress: 'Endereço',
  linkHint: 'Um endereço da web ou de e-mail',
  removeLink: 'Remover link',
  linkRefused: 'Este não é um endereço da web nem de e-mail.',

  indentStart: 'Recuo antes do texto',
  indentEnd: 'Recuo depois do texto',
  firstLine: 'Primeira linha',
  spaceBefore: 'Espaço acima',
  spaceAfter: 'Espaço abaixo',

  paperSize: 'Tamanho do papel',
  orientation: 'Orientação',
  portrait: 'Retrato',
  landscape: 'Paisagem',
  marginTop: 'Margem superior',
  marginBottom: 'Margem inferior',
  marginLeft: 'Margem esquerda',
  marginRight: 'Margem direita',

  words: 'Palavras',
  characters: 'Caracteres',
  charactersNoSpaces: 'Caracteres sem espaços',
  paragraphs: 'Parágrafos',
  pages: 'Páginas',

  author: 'Autor',
  readOnly: 'Este documento está protegido: pode ser lido, mas não alterado.',
  reply: 'Responder',
  deleteComment: 'Excluir comentário',
  accept: 'Aceitar alteração',
  reject: 'Rejeitar alteração',
  changes: 'Alterações controladas',
  acceptAll: 'Aceitar todas as alterações',
  rejectAll: 'Rejeitar todas as alterações',
  trackChanges: 'Controlar alterações',

  linkedPicture: 'Imagem vinculada',
  object: 'Objeto',
}
