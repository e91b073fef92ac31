/*
 * The Malay words of the Markdown editor, kept apart from the Indonesian ones, which differ in
 * words such as "Lajur" and "Kolom" for a column.
 */
import type { MarkdownStrings } from './en'

/**
 * {number}, {count}, {error} and {names} are keys for the values, not words to translate.
 */
export const WORDS: MarkdownStrings = {
  paragraphStyle: 'Gaya perenggan',
  plainText: 'Teks',
  code: 'Kod',
  taskList: 'Senarai tugasan',
  quote: 'Petikan',
  codeBlock: 'Blok kod',
  formula: 'Formula',
  rule: 'Garis mendatar',
  view: 'Paparan',
  textView: 'Teks',
  splitView: 'Teks dan pratonton',
  previewView: 'Pratonton',
  linkText: 'teks pautan',
  column: 'Lajur {number}',
  words: 'Perkataan: {count}',
  characters: 'Aksara: {count}',
  previewStuck: 'Teks ini terlalu rumit untuk dipratonton. Anda boleh terus menulis.',
  placeholder: 'Mula menulis…',
  openFailed: 'Dokumen tidak dapat dibuka: {error}',
  picturesLeftOut: 'Gambar yang tidak ditemui dan tiada dalam dokumen baharu: {names}',
}
