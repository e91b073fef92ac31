import type { DocsStrings } from './en'

export const MS: DocsStrings = {
  untitled: 'Dokumen',

  pageOf: 'Halaman {page} daripada {pages}',
  pagesSoFar: 'Halaman {page}',
  printing: 'Menyediakan halaman…',

  style: 'Gaya',
  normalText: 'Teks biasa',
  clauses: 'Klausa bernombor (1, 1.1, 1.1.1)',
  indentMore: 'Tambah inden',
  indentLess: 'Kurangkan inden',
  rightToLeft: 'Perenggan kanan ke kiri',

  tableSize: 'Jadual dengan {columns} lajur dan {rows} baris',
  rowAbove: 'Sisip baris di atas',
  rowBelow: 'Sisip baris di bawah',
  columnLeft: 'Sisip lajur sebelum',
  columnRight: 'Sisip lajur selepas',
  deleteRow: 'Padam baris',
  deleteColumn: 'Padam lajur',
  deleteTable: 'Padam jadual',
  mergeCells: 'Cantum sel',
  splitCell: 'Pisah sel',
  headerRow: 'Ulang baris pertama pada setiap halaman',
  cellColour: 'Warna sel',

  linkAddress: 'Alamat',
  linkHint: 'Alamat web atau alamat e-mel',
  removeLink: 'Alih keluar pautan',
  linkRefused: 'Ini bukan alamat web atau alamat e-mel.',

  indentStart: 'Inden sebelum teks',
  indentEnd: 'Inden selepas teks',
  firstLine: 'Baris pertama',
  spaceBefore: 'Ruang di atas',
  spaceAfter: 'Ruang di bawah',

  paperSize: 'Saiz kertas',
  orientation: 'Orientasi',
  portrait: 'Potret',
  landscape: 'Landskap',
  marginTop: 'Jidar atas',
  marginBottom: 'Jidar bawah',
  marginLeft: 'Jidar kiri',
  marginRight: 'Jidar kanan',

  words: 'Perkataan',
  characters: 'Aksara',
  charactersNoSpaces: 'Aksara tanpa ruang',
  paragraphs: 'Perenggan',
  pages: 'Halaman',

  author: 'Pengarang',
  readOnly: 'Dokumen ini dilindungi: boleh dibaca, tidak boleh diubah.',
  reply: 'Balas',
  deleteComment: 'Padam ulasan',
  acceptAll: 'Terima semua perubahan',
  rejectAll: 'Tolak semua perubahan',
  trackChanges: 'Jejak perubahan',

  linkedPicture: 'Gambar terpaut',
  object: 'Objek',
}
