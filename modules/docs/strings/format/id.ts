import type { FormatStrings } from './en'

export const ID: FormatStrings = {
  format: 'Format',
  selection: 'Pilihan',
  styles: 'Gaya',
  document: 'Dokumen',
  page: 'Halaman',

  capitals: 'Huruf besar',
  capitalsNone: 'Seperti diketik',
  capitalsAll: 'Semua huruf besar',
  capitalsSmall: 'Huruf besar kecil',
  letterSpacing: 'Jarak huruf',

  lineAtLeast: 'Setidaknya',
  lineExactly: 'Tepat',
  lineHeight: 'Tinggi baris',
  keepNext: 'Satukan dengan paragraf berikutnya',
  keepLines: 'Satukan baris',
  pageBreakBefore: 'Mulai di halaman baru',

  newStyle: 'Gaya baru dari pilihan',
  styleName: 'Nama',
  makeStyle: 'Buat gaya',
  paragraphCount: '{count} paragraf',
  oneParagraph: '1 paragraf',

  numbering: 'Penomoran',
  numberFormat: 'Nomor',
  startAt: 'Mulai dari',
  numberAt: 'Posisi nomor',
  textAt: 'Posisi teks',
  startAgain: 'Mulai lagi di sini',
}
