/*
 * Traditional Chinese colour words under the English keys, with the shade directly before the
 * colour.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: '黑色',
  white: '白色',
  grey: '灰色',
  red: '紅色',
  orange: '橙色',
  yellow: '黃色',
  green: '綠色',
  turquoise: '青色',
  blue: '藍色',
  purple: '紫色',
  pink: '粉紅色',
  brown: '棕色',
  light: '淺{colour}',
  dark: '深{colour}',
}
