/*
 * Dutch colour words for the keys of en.ts, with the shade joined on: "donkerblauw".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'zwart',
  white: 'wit',
  grey: 'grijs',
  red: 'rood',
  orange: 'oranje',
  yellow: 'geel',
  green: 'groen',
  turquoise: 'turkoois',
  blue: 'blauw',
  purple: 'paars',
  pink: 'roze',
  brown: 'bruin',
  light: 'licht{colour}',
  dark: 'donker{colour}',
}
