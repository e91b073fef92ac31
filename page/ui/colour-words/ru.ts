/*
 * Russian colour words for the keys of en.ts, with the shade joined by a hyphen: "тёмно-синий".
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'чёрный',
  white: 'белый',
  grey: 'серый',
  red: 'красный',
  orange: 'оранжевый',
  yellow: 'жёлтый',
  green: 'зелёный',
  turquoise: 'бирюзовый',
  blue: 'синий',
  purple: 'фиолетовый',
  pink: 'розовый',
  brown: 'коричневый',
  light: 'светло-{colour}',
  dark: 'тёмно-{colour}',
}
