/*
 * Italian colour words for the keys of en.ts, with the shade following the colour: "verde scuro".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'nero',
  white: 'bianco',
  grey: 'grigio',
  red: 'rosso',
  orange: 'arancione',
  yellow: 'giallo',
  green: 'verde',
  turquoise: 'turchese',
  blue: 'blu',
  purple: 'viola',
  pink: 'rosa',
  brown: 'marrone',
  light: '{colour} chiaro',
  dark: '{colour} scuro',
}
