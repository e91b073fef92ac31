import type { FormatStrings } from './en'

export const MS: FormatStrings = {
  format: 'Format',
  selection: 'Pilihan',
  styles: 'Gaya',
  document: 'Dokumen',
  page: 'Halaman',
}
