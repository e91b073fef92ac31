// Codes of number formats as users write them into TEXT. Those of cells are stored in English, these are not: "TT.MM.JJJJ", "#.##0,00".

import { normalizeLang, numberSeparators } from '../../../common'
import { formatValue } from './format-value'

/** What means the same in every language. */
const COMMON = /("[^"]*"|\\.|\[[^\]]*\]|AM\/PM|A\/P|General)/i
const POINTS_BETWEEN_THOUSANDS = /#\.##0/
/** In English it is one between thousands. */
const COMMA_BEFORE_DECIMALS = /^[^.]*[0#],00?(?![0#?,])/
const SPACED = /# ##0/

export function textInFormat(value: string | number | boolean, code: string, date1904: boolean, language: string): string {
  if (code === '') return ''
  const pieces = code.split(COMMON)
  const letters = pieces.filter((_, at) => at % 2 === 0).join('')
  const local = numberSeparators(normalizeLang(language))
  const isSwapped = POINTS_BETWEEN_THOUSANDS.test(letters) || (COMMA_BEFORE_DECIMALS.test(letters) && local.decimal === ',')
  const isSpaced = SPACED.test(letters)
  const inEnglish = (piece: string): string => {
    const swapped = isSwapped ? piece.replace(/[.,]/g, mark => (mark === '.' ? ',' : '.')) : withEnglishDates(piece, letters)
    return isSpaced ? swapped.replace(SPACED, '#,##0') : swapped
  }
  const english = pieces.map((piece, at) => (at % 2 === 0 ? inEnglish(piece) : piece)).join('')
  // An English code shows what the user would write, too.
  const separators = { ...(isSwapped ? { decimal: ',', group: '.' } : local), ...(isSpaced && { group: ' ' }) }
  const text = formatValue(value, english, { date1904, locale: language, separators })
  return /^#+$/.test(text) ? '#VALUE!' : text
}

/** Years are "aaaa" from Lisbon to Rome and "jjjj" in Berlin and Amsterdam; days are "jj", "gg" and "TT". */
function withEnglishDates(piece: string, letters: string): string {
  if (/y/i.test(letters) || !/m/i.test(letters)) return piece
  if (/a{2}/i.test(letters)) return piece.replace(/[jg]/gi, 'd').replace(/a/gi, 'y')
  return /j{2}/i.test(letters) ? piece.replace(/t/gi, 'd').replace(/j/gi, 'y') : piece
}
