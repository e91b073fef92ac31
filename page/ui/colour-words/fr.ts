/*
 * French colour words for the keys of en.ts, with the shade following the colour: "bleu foncé".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'noir',
  white: 'blanc',
  grey: 'gris',
  red: 'rouge',
  orange: 'orange',
  yellow: 'jaune',
  green: 'vert',
  turquoise: 'turquoise',
  blue: 'bleu',
  purple: 'violet',
  pink: 'rose',
  brown: 'marron',
  light: '{colour} clair',
  dark: '{colour} foncé',
}
