import type { DocsStrings } from './en'

export const DE: DocsStrings = {
  untitled: 'Dokument',

  pageOf: 'Seite {page} von {pages}',
  pagesSoFar: 'Seite {page}',
  printing: 'Die Seiten werden vorbereitet…',

  style: 'Formatvorlage',
  normalText: 'Normaler Text',
  clauses: 'Nummerierte Klauseln (1, 1.1, 1.1.1)',
  indentMore: 'Einzug vergrößern',
  indentLess: 'Einzug verkleinern',
  rightToLeft: 'Absatz von rechts nach links',

  tableSize: 'Tabelle mit {columns} Spalten und {rows} Zeilen',
  rowAbove: 'Zeile darüber einfügen',
  rowBelow: 'Zeile darunter einfügen',
  columnLeft: 'Spalte davor einfügen',
  columnRight: 'Spalte danach einfügen',
  deleteRow: 'Zeile löschen',
  deleteColumn: 'Spalte löschen',
  deleteTable: 'Tabelle löschen',
  mergeCells: 'Zellen verbinden',
  splitCell: 'Zelle teilen',
  headerRow: 'Erste Zeile auf jeder Seite wiederholen',
  cellColour: 'Zellenfarbe',

  linkAddress: 'Adresse',
  linkHint: 'Eine Web- oder E-Mail-Adresse',
  removeLink: 'Link entfernen',
  linkRefused: 'Das ist weder eine Web- noch eine E-Mail-Adresse.',

  indentStart: 'Einzug vor dem Text',
  indentEnd: 'Einzug nach dem Text',
  firstLine: 'Erste Zeile',
  spaceBefore: 'Abstand darüber',
  spaceAfter: 'Abstand darunter',

  paperSize: 'Papierformat',
  orientation: 'Ausrichtung',
  portrait: 'Hochformat',
  landscape: 'Querformat',
  marginTop: 'Rand oben',
  marginBottom: 'Rand unten',
  marginLeft: 'Rand links',
  marginRight: 'Rand rechts',

  words: 'Wörter',
  characters: 'Zeichen',
  charactersNoSpaces: 'Zeichen ohne Leerzeichen',
  paragraphs: 'Absätze',
  pages: 'Seiten',

  author: 'Autor',
  readOnly: 'Dieses Dokument ist geschützt: Es kann gelesen, aber nicht geändert werden.',
  reply: 'Antworten',
  deleteComment: 'Kommentar löschen',
  acceptAll: 'Alle Änderungen annehmen',
  rejectAll: 'Alle Änderungen ablehnen',
  trackChanges: 'Änderungen nachverfolgen',

  linkedPicture: 'Verknüpftes Bild',
  object: 'Objekt',
}
