import type { DocsStrings } from './en'

export const NL: DocsStrings = {
  untitled: 'Document',

  pageOf: 'Pagina {page} van {pages}',
  pagesSoFar: 'Pagina {page}',
  printing: 'De pagina’s worden voorbereid…',

  style: 'Stijl',
  normalText: 'Normale tekst',
  clauses: 'Genummerde clausules (1, 1.1, 1.1.1)',
  indentMore: 'Inspringing vergroten',
  indentLess: 'Inspringing verkleinen',
  rightToLeft: 'Alinea van rechts naar links',

  tableSize: 'Tabel met {columns} kolommen en {rows} rijen',
  rowAbove: 'Rij erboven invoegen',
  rowBelow: 'Rij eronder invoegen',
  columnLeft: 'Kolom ervoor invoegen',
  columnRight: 'Kolom erna invoegen',
  deleteRow: 'Rij verwijderen',
  deleteColumn: 'Kolom verwijderen',
  deleteTable: 'Tabel verwijderen',
  mergeCells: 'Cellen samenvoegen',
  splitCell: 'Cel splitsen',
  headerRow: 'Eerste rij op elke pagina herhalen',
  cellColour: 'Celkleur',

  linkAddress: 'Adres',
  linkHint: 'Een webadres of een e-mailadres',
  removeLink: 'Koppeling verwijderen',
  linkRefused: 'Dit is geen webadres of e-mailadres.',

  indentStart: 'Inspringing voor tekst',
  indentEnd: 'Inspringing na tekst',
  firstLine: 'Eerste regel',
  spaceBefore: 'Ruimte erboven',
  spaceAfter: 'Ruimte eronder',

  paperSize: 'Papierformaat',
  orientation: 'Afdrukstand',
  portrait: 'Staand',
  landscape: 'Liggend',
  marginTop: 'Bovenmarge',
  marginBottom: 'Ondermarge',
  marginLeft: 'Linkermarge',
  marginRight: 'Rechtermarge',

  words: 'Woorden',
  characters: 'Tekens',
  charactersNoSpaces: 'Tekens zonder spaties',
  paragraphs: 'Alinea’s',
  pages: 'Pagina’s',

  author: 'Auteur',
  readOnly: 'Dit document is beveiligd: het kan worden gelezen, niet gewijzigd.',
  reply: 'Beantwoorden',
  deleteComment: 'Opmerking verwijderen',
  acceptAll: 'Alle wijzigingen accepteren',
  rejectAll: 'Alle wijzigingen negeren',
  trackChanges: 'Wijzigingen bijhouden',

  linkedPicture: 'Gekoppelde afbeelding',
  object: 'Object',
}
