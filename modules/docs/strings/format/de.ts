import type { FormatStrings } from './en'

export const DE: FormatStrings = {
  format: 'Format',
  selection: 'Auswahl',
  styles: 'Formatvorlagen',
  document: 'Dokument',
  page: 'Seite',

  capitals: 'Großbuchstaben',
  capitalsNone: 'Wie geschrieben',
  capitalsAll: 'Nur Großbuchstaben',
  capitalsSmall: 'Kapitälchen',
  letterSpacing: 'Zeichenabstand',

  lineAtLeast: 'Mindestens',
  lineExactly: 'Genau',
  lineHeight: 'Zeilenhöhe',
  keepNext: 'Mit nächstem Absatz zusammenhalten',
  keepLines: 'Zeilen zusammenhalten',
  pageBreakBefore: 'Auf neuer Seite beginnen',

  newStyle: 'Neue Vorlage aus der Auswahl',
  styleName: 'Name',
  makeStyle: 'Vorlage anlegen',
  paragraphCount: '{count} Absätze',
  oneParagraph: '1 Absatz',

  numbering: 'Nummerierung',
  numberFormat: 'Nummer',
  startAt: 'Beginnen mit',
  numberAt: 'Nummer bei',
  textAt: 'Text bei',
  startAgain: 'Hier neu beginnen',
}
