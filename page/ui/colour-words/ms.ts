/*
 * Malay colour words for the keys of en.ts, with the shade following the colour: "kelabu gelap".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'hitam',
  white: 'putih',
  grey: 'kelabu',
  red: 'merah',
  orange: 'jingga',
  yellow: 'kuning',
  green: 'hijau',
  turquoise: 'firus',
  blue: 'biru',
  purple: 'ungu',
  pink: 'merah jambu',
  brown: 'coklat',
  light: '{colour} terang',
  dark: '{colour} gelap',
}
