import type { DocsStrings } from './en'

export const IT: DocsStrings = {
  untitled: 'Documento',

  pageOf: 'Pagina {page} di {pages}',
  pagesSoFar: 'Pagina {page}',
  printing: 'Preparazione delle pagine…',

  style: 'Stile',
  normalText: 'Testo normale',
  clauses: 'Clausole numerate (1, 1.1, 1.1.1)',
  indentMore: 'Aumenta rientro',
  indentLess: 'Riduci rientro',
  rightToLeft: 'Paragrafo da destra a sinistra',

  tableSize: 'Tabella con {columns} colonne e {rows} righe',
  rowAbove: 'Inserisci riga sopra',
  rowBelow: 'Inserisci riga sotto',
  columnLeft: 'Inserisci colonna prima',
  columnRight: 'Inserisci colonna dopo',
  deleteRow: 'Elimina riga',
  deleteColumn: 'Elimina colonna',
  deleteTable: 'Elimina tabella',
  mergeCells: 'Unisci celle',
  splitCell: 'Dividi cella',
  headerRow: 'Ripeti la prima riga in ogni pagina',
  cellColour: 'Colore cella',

  linkAddress: 'Indirizzo',
  linkHint: 'Un indirizzo web o di posta elettronica',
  removeLink: 'Rimuovi collegamento',
  linkRefused: 'Non è un indirizzo web né di posta elettronica.',

  indentStart: 'Rientro prima del testo',
  indentEnd: 'Rientro dopo il testo',
  firstLine: 'Prima riga',
  spaceBefore: 'Spazio sopra',
  spaceAfter: 'Spazio sotto',

  paperSize: 'Formato carta',
  orientation: 'Orientamento',
  portrait: 'Verticale',
  landscape: 'Orizzontale',
  marginTop: 'Margine superiore',
  marginBottom: 'Margine inferiore',
  marginLeft: 'Margine sinistro',
  marginRight: 'Margine destro',

  words: 'Parole',
  characters: 'Caratteri',
  charactersNoSpaces: 'Caratteri senza spazi',
  paragraphs: 'Paragrafi',
  pages: 'Pagine',

  author: 'Autore',
  readOnly: 'Questo documento è protetto: può essere letto, ma non modificato.',
  reply: 'Rispondi',
  deleteComment: 'Elimina commento',
  acceptAll: 'Accetta tutte le modifiche',
  rejectAll: 'Rifiuta tutte le modifiche',
  trackChanges: 'Registra le modifiche',

  linkedPicture: 'Immagine collegata',
  object: 'Oggetto',
}
