/*
 * Indonesian colour words for the keys of en.ts, with the shade following the colour: "biru
 * gelap".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'hitam',
  white: 'putih',
  grey: 'abu-abu',
  red: 'merah',
  orange: 'oranye',
  yellow: 'kuning',
  green: 'hijau',
  turquoise: 'toska',
  blue: 'biru',
  purple: 'ungu',
  pink: 'merah muda',
  brown: 'cokelat',
  light: '{colour} terang',
  dark: '{colour} gelap',
}
