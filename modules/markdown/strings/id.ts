/*
 * The Indonesian words of the Markdown editor; Malay is close but has a table of its own, with
 * "Kod" for "Kode".
 */
import type { MarkdownStrings } from './en'

/**
 * Both plainText and textView are "Teks" here, yet each key must be present for the type to hold.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Gaya paragraf',
  plainText: 'Teks',
  code: 'Kode',
  taskList: 'Daftar tugas',
  quote: 'Kutipan',
  codeBlock: 'Blok kode',
  formula: 'Rumus',
  rule: 'Garis horizontal',
  view: 'Tampilan',
  textView: 'Teks',
  splitView: 'Teks dan pratinjau',
  previewView: 'Pratinjau',
  linkText: 'teks tautan',
  column: 'Kolom {number}',
  words: 'Kata: {count}',
  characters: 'Karakter: {count}',
  previewStuck: 'Teks ini terlalu rumit untuk dipratinjau. Anda dapat terus menulis.',
  placeholder: 'Mulai menulis…',
  openFailed: 'Dokumen tidak dapat dibuka: {error}',
  picturesLeftOut: 'Gambar yang tidak ditemukan dan tidak ada dalam dokumen baru: {names}',
}
