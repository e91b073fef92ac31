import type { FormatStrings } from './en'

export const MS: FormatStrings = {
  format: 'Format',
  selection: 'Pilihan',
  styles: 'Gaya',
  document: 'Dokumen',
  page: 'Halaman',

  capitals: 'Huruf besar',
  capitalsNone: 'Seperti ditaip',
  capitalsAll: 'Semua huruf besar',
  capitalsSmall: 'Huruf besar kecil',
  letterSpacing: 'Jarak huruf',

  lineAtLeast: 'Sekurang-kurangnya',
  lineExactly: 'Tepat',
  lineHeight: 'Tinggi baris',
  keepNext: 'Kekalkan dengan perenggan seterusnya',
  keepLines: 'Kekalkan baris bersama',
  pageBreakBefore: 'Mula pada halaman baharu',

  newStyle: 'Gaya baharu daripada pilihan',
  styleName: 'Nama',
  makeStyle: 'Cipta gaya',
  paragraphCount: '{count} perenggan',
  oneParagraph: '1 perenggan',

  numbering: 'Penomboran',
  numberFormat: 'Nombor',
  startAt: 'Mula pada',
  numberAt: 'Kedudukan nombor',
  textAt: 'Kedudukan teks',
  startAgain: 'Mula semula di sini',
}
