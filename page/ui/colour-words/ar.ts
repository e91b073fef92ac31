/*
 * Arabic colour words under the English keys, with the shade written after the colour it
 * qualifies.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'أسود',
  white: 'أبيض',
  grey: 'رمادي',
  red: 'أحمر',
  orange: 'برتقالي',
  yellow: 'أصفر',
  green: 'أخضر',
  turquoise: 'فيروزي',
  blue: 'أزرق',
  purple: 'بنفسجي',
  pink: 'وردي',
  brown: 'بني',
  light: '{colour} فاتح',
  dark: '{colour} داكن',
}
