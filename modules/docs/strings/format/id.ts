import type { FormatStrings } from './en'

export const ID: FormatStrings = {
  format: 'Format',
  selection: 'Pilihan',
  styles: 'Gaya',
  document: 'Dokumen',
  page: 'Halaman',
}
