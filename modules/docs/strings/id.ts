import type { DocsStrings } from './en'

export const ID: DocsStrings = {
  untitled: 'Dokumen',

  pageOf: 'Halaman {page} dari {pages}',
  pagesSoFar: 'Halaman {page}',
  printing: 'Menyiapkan halaman…',

  style: 'Gaya',
  normalText: 'Teks normal',
  clauses: 'Klausul bernomor (1, 1.1, 1.1.1)',
  indentMore: 'Tambah indentasi',
  indentLess: 'Kurangi indentasi',
  rightToLeft: 'Paragraf kanan ke kiri',

  tableSize: 'Tabel dengan {columns} kolom dan {rows} baris',
  rowAbove: 'Sisipkan baris di atas',
  rowBelow: 'Sisipkan baris di bawah',
  columnLeft: 'Sisipkan kolom sebelumnya',
  columnRight: 'Sisipkan kolom sesudahnya',
  deleteRow: 'Hapus baris',
  deleteColumn: 'Hapus kolom',
  deleteTable: 'Hapus tabel',
  mergeCells: 'Gabungkan sel',
  splitCell: 'Pisahkan sel',
  headerRow: 'Ulangi baris pertama di setiap halaman',
  cellColour: 'Warna sel',

  linkAddress: 'Alamat',
  linkHint: 'Alamat web atau alamat email',
  removeLink: 'Hapus tautan',
  linkRefused: 'Ini bukan alamat web atau alamat email.',

  indentStart: 'Indentasi sebelum teks',
  indentEnd: 'Indentasi setelah teks',
  firstLine: 'Baris pertama',
  spaceBefore: 'Jarak di atas',
  spaceAfter: 'Jarak di bawah',

  paperSize: 'Ukuran kertas',
  orientation: 'Orientasi',
  portrait: 'Potret',
  landscape: 'Lanskap',
  marginTop: 'Margin atas',
  marginBottom: 'Margin bawah',
  marginLeft: 'Margin kiri',
  marginRight: 'Margin kanan',

  words: 'Kata',
  characters: 'Karakter',
  charactersNoSpaces: 'Karakter tanpa spasi',
  paragraphs: 'Paragraf',
  pages: 'Halaman',

  author: 'Penulis',
  readOnly: 'Dokumen ini dilindungi: dapat dibaca, tetapi tidak dapat diubah.',
  reply: 'Balas',
  deleteComment: 'Hapus komentar',
  acceptAll: 'Terima semua perubahan',
  rejectAll: 'Tolak semua perubahan',
  trackChanges: 'Lacak perubahan',

  linkedPicture: 'Gambar tertaut',
  object: 'Objek',
}
