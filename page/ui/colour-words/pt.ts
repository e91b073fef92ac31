/*
 * Portuguese colour words for the keys of en.ts, with the shade following the colour: "azul
 * escuro".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'preto',
  white: 'branco',
  grey: 'cinzento',
  red: 'vermelho',
  orange: 'laranja',
  yellow: 'amarelo',
  green: 'verde',
  turquoise: 'turquesa',
  blue: 'azul',
  purple: 'roxo',
  pink: 'rosa',
  brown: 'castanho',
  light: '{colour} claro',
  dark: '{colour} escuro',
}
