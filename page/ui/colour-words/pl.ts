/*
 * Polish colour words for the keys of en.ts, with the shade joined to the front: "ciemnozielony".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'czarny',
  white: 'biały',
  grey: 'szary',
  red: 'czerwony',
  orange: 'pomarańczowy',
  yellow: 'żółty',
  green: 'zielony',
  turquoise: 'turkusowy',
  blue: 'niebieski',
  purple: 'fioletowy',
  pink: 'różowy',
  brown: 'brązowy',
  light: 'jasno{colour}',
  dark: 'ciemno{colour}',
}
