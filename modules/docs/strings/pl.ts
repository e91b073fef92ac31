import type { DocsStrings } from './en'

export const PL: DocsStrings = {
  untitled: 'Dokument',

  pageOf: 'Strona {page} z {pages}',
  pagesSoFar: 'Strona {page}',
  printing: 'Przygotowywanie stron…',

  style: 'Styl',
  normalText: 'Zwykły tekst',
  clauses: 'Numerowane klauzule (1, 1.1, 1.1.1)',
  indentMore: 'Zwiększ wcięcie',
  indentLess: 'Zmniejsz wcięcie',
  rightToLeft: 'Akapit od prawej do lewej',

  tableSize: 'Tabela: kolumny {columns}, wiersze {rows}',
  rowAbove: 'Wstaw wiersz powyżej',
  rowBelow: 'Wstaw wiersz poniżej',
  columnLeft: 'Wstaw kolumnę przed',
  columnRight: 'Wstaw kolumnę po',
  deleteRow: 'Usuń wiersz',
  deleteColumn: 'Usuń kolumnę',
  deleteTable: 'Usuń tabelę',
  mergeCells: 'Scal komórki',
  splitCell: 'Podziel komórkę',
  headerRow: 'Powtarzaj pierwszy wiersz na każdej stronie',
  cellColour: 'Kolor komórki',

  linkAddress: 'Adres',
  linkHint: 'Adres internetowy lub adres e-mail',
  removeLink: 'Usuń link',
  linkRefused: 'To nie jest adres internetowy ani adres e-mail.',

  indentStart: 'Wcięcie przed tekstem',
  indentEnd: 'Wcięcie za tekstem',
  firstLine: 'Pierwszy wiersz',
  spaceBefore: 'Odstęp powyżej',
  spaceAfter: 'Odstęp poniżej',

  paperSize: 'Rozmiar papieru',
  orientation: 'Orientacja',
  portrait: 'Pionowa',
  landscape: 'Pozioma',
  marginTop: 'Margines górny',
  marginBottom: 'Margines dolny',
  marginLeft: 'Margines lewy',
  marginRight: 'Margines prawy',

  words: 'Wyrazy',
  characters: 'Znaki',
  charactersNoSpaces: 'Znaki bez spacji',
  paragraphs: 'Akapity',
  pages: 'Strony',

  author: 'Autor',
  readOnly: 'Ten dokument jest chroniony: można go czytać, ale nie zmieniać.',
  reply: 'Odpowiedz',
  deleteComment: 'Usuń komentarz',
  acceptAll: 'Zaakceptuj wszystkie zmiany',
  rejectAll: 'Odrzuć wszystkie zmiany',
  trackChanges: 'Śledź zmiany',

  linkedPicture: 'Połączony obraz',
  object: 'Obiekt',
}
