/*
 * Spanish colour words for the keys of en.ts, with the shade following the colour: "azul oscuro".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'negro',
  white: 'blanco',
  grey: 'gris',
  red: 'rojo',
  orange: 'naranja',
  yellow: 'amarillo',
  green: 'verde',
  turquoise: 'turquesa',
  blue: 'azul',
  purple: 'morado',
  pink: 'rosa',
  brown: 'marrón',
  light: '{colour} claro',
  dark: '{colour} oscuro',
}
