import type { FormatStrings } from './en'

export const PT: FormatStrings = {
  format: 'Formatar',
  selection: 'Seleção',
  styles: 'Estilos',
  document: 'Documento',
  page: 'Página',

  capitals: 'Maiúsculas',
  capitalsNone: 'Como escrito',
  capitalsAll: 'Tudo em maiúsculas',
  capitalsSmall: 'Versaletes',
  letterSpacing: 'Espaçamento entre letras',

  lineAtLeast: 'Pelo menos',
  lineExactly: 'Exatamente',
  lineHeight: 'Altura da linha',
  keepNext: 'Manter com o parágrafo seguinte',
  keepLines: 'Manter linhas juntas',
  pageBreakBefore: 'Começar numa página nova',

  newStyle: 'Novo estilo a partir da seleção',
  styleName: 'Nome',
  makeStyle: 'Criar estilo',
  paragraphCount: '{count} parágrafos',
  oneParagraph: '1 parágrafo',

  numbering: 'Numeração',
  numberFormat: 'Número',
  startAt: 'Começar em',
  numberAt: 'Número em',
  textAt: 'Texto em',
  startAgain: 'Recomeçar aqui',
}
