/*
 * Hindi colour words under the English keys, with the shade as a separate word before the colour.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'काला',
  white: 'सफ़ेद',
  grey: 'स्लेटी',
  red: 'लाल',
  orange: 'नारंगी',
  yellow: 'पीला',
  green: 'हरा',
  turquoise: 'फ़िरोज़ी',
  blue: 'नीला',
  purple: 'बैंगनी',
  pink: 'गुलाबी',
  brown: 'भूरा',
  light: 'हल्का {colour}',
  dark: 'गहरा {colour}',
}
