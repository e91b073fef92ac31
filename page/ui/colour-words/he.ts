/*
 * Hebrew colour words under the English keys, with the shade as a separate word after the colour.
 */
import type { ColourWord } from './en'

export const WORDS: Record<ColourWord, string> = {
  black: 'שחור',
  white: 'לבן',
  grey: 'אפור',
  red: 'אדום',
  orange: 'כתום',
  yellow: 'צהוב',
  green: 'ירוק',
  turquoise: 'טורקיז',
  blue: 'כחול',
  purple: 'סגול',
  pink: 'ורוד',
  brown: 'חום',
  light: '{colour} בהיר',
  dark: '{colour} כהה',
}
