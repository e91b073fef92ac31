import type { FormatStrings } from './en'

export const IT: FormatStrings = {
  format: 'Formato',
  selection: 'Selezione',
  styles: 'Stili',
  document: 'Documento',
  page: 'Pagina',

  capitals: 'Maiuscole',
  capitalsNone: 'Come digitato',
  capitalsAll: 'Tutto maiuscolo',
  capitalsSmall: 'Maiuscoletto',
  letterSpacing: 'Spaziatura delle lettere',

  lineAtLeast: 'Almeno',
  lineExactly: 'Esattamente',
  lineHeight: 'Altezza della riga',
  keepNext: 'Mantieni con il paragrafo successivo',
  keepLines: 'Mantieni insieme le righe',
  pageBreakBefore: 'Inizia su una nuova pagina',

  newStyle: 'Nuovo stile dalla selezione',
  styleName: 'Nome',
  makeStyle: 'Crea stile',
  paragraphCount: '{count} paragrafi',
  oneParagraph: '1 paragrafo',

  numbering: 'Numerazione',
  numberFormat: 'Numero',
  startAt: 'Inizia da',
  numberAt: 'Numero a',
  textAt: 'Testo a',
  startAgain: 'Ricomincia da qui',
}
