/*
 * Korean colour words under the English keys, with shade and colour separated by a space.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: '검정',
  white: '흰색',
  grey: '회색',
  red: '빨강',
  orange: '주황',
  yellow: '노랑',
  green: '초록',
  turquoise: '청록',
  blue: '파랑',
  purple: '보라',
  pink: '분홍',
  brown: '갈색',
  light: '연한 {colour}',
  dark: '진한 {colour}',
}
