import type { FormatStrings } from './en'

export const NL: FormatStrings = {
  format: 'Opmaak',
  selection: 'Selectie',
  styles: 'Stijlen',
  document: 'Document',
  page: 'Pagina',

  capitals: 'Hoofdletters',
  capitalsNone: 'Zoals getypt',
  capitalsAll: 'Alleen hoofdletters',
  capitalsSmall: 'Kleinkapitaal',
  letterSpacing: 'Letterafstand',

  lineAtLeast: 'Minstens',
  lineExactly: 'Precies',
  lineHeight: 'Regelhoogte',
  keepNext: 'Bij volgende alinea houden',
  keepLines: 'Regels bijeenhouden',
  pageBreakBefore: 'Op nieuwe pagina beginnen',

  newStyle: 'Nieuwe stijl uit selectie',
  styleName: 'Naam',
  makeStyle: 'Stijl maken',
  paragraphCount: '{count} alinea’s',
  oneParagraph: '1 alinea',

  numbering: 'Nummering',
  numberFormat: 'Nummer',
  startAt: 'Beginnen bij',
  numberAt: 'Nummer op',
  textAt: 'Tekst op',
  startAgain: 'Hier opnieuw beginnen',
}
