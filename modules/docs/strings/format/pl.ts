import type { FormatStrings } from './en'

export const PL: FormatStrings = {
  format: 'Format',
  selection: 'Zaznaczenie',
  styles: 'Style',
  document: 'Dokument',
  page: 'Strona',

  capitals: 'Wielkie litery',
  capitalsNone: 'Jak wpisano',
  capitalsAll: 'Same wielkie litery',
  capitalsSmall: 'Kapitaliki',
  letterSpacing: 'Odstęp między literami',

  lineAtLeast: 'Co najmniej',
  lineExactly: 'Dokładnie',
  lineHeight: 'Wysokość wiersza',
  keepNext: 'Trzymaj z następnym akapitem',
  keepLines: 'Trzymaj wiersze razem',
  pageBreakBefore: 'Zacznij od nowej strony',

  newStyle: 'Nowy styl z zaznaczenia',
  styleName: 'Nazwa',
  makeStyle: 'Utwórz styl',
  paragraphCount: 'Akapity: {count}',
  oneParagraph: '1 akapit',

  numbering: 'Numeracja',
  numberFormat: 'Numer',
  startAt: 'Zacznij od',
  numberAt: 'Numer w',
  textAt: 'Tekst w',
  startAgain: 'Zacznij tu od nowa',
}
