/*
 * Japanese colour words under the English keys, with the shade directly before the colour.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: '黒',
  white: '白',
  grey: '灰色',
  red: '赤',
  orange: 'オレンジ',
  yellow: '黄色',
  green: '緑',
  turquoise: '青緑',
  blue: '青',
  purple: '紫',
  pink: 'ピンク',
  brown: '茶色',
  light: '明るい{colour}',
  dark: '暗い{colour}',
}
