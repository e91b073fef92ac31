/*
 * Thai colour words under the English keys, with the shade following the colour without a space.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'สีดำ',
  white: 'สีขาว',
  grey: 'สีเทา',
  red: 'สีแดง',
  orange: 'สีส้ม',
  yellow: 'สีเหลือง',
  green: 'สีเขียว',
  turquoise: 'สีเขียวขุ่น',
  blue: 'สีน้ำเงิน',
  purple: 'สีม่วง',
  pink: 'สีชมพู',
  brown: 'สีน้ำตาล',
  light: '{colour}อ่อน',
  dark: '{colour}เข้ม',
}
