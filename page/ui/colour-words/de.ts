/*
 * German colour words in lower case, with the shade joined to the colour, as in "dunkelblau".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'schwarz',
  white: 'weiß',
  grey: 'grau',
  red: 'rot',
  orange: 'orange',
  yellow: 'gelb',
  green: 'grün',
  turquoise: 'türkis',
  blue: 'blau',
  purple: 'lila',
  pink: 'rosa',
  brown: 'braun',
  light: 'hell{colour}',
  dark: 'dunkel{colour}',
}
