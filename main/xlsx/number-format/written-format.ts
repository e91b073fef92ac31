// Codes of number formats as users write them, into TEXT and for cells. Those of cells are stored in English, these are not: "TT.MM.JJJJ", "#.##0,00".

import { normalizeLang, numberSeparators } from '../../../common'
import { formatValue } from './format-value'

/** What means the same in every language. */
const COMMON = /("[^"]*"|\\?\bdel?\b|\\.|\[[^\]]*\]|AM\/PM|A\/P|General)/i
/** "31 de janeiro de 2026": no day and no year of an emperor, though people seldom put it into quotes. */
const WORD_WITHIN_DATES = /^\\?(del?)$/i
const POINTS_BETWEEN_THOUSANDS = /#\.##0/
/** In English it is one between thousands. */
const COMMA_BEFORE_DECIMALS = /^[^.]*[0#],00?(?![0#?,])/
const SPACED = /# ##0/
/** The letters of days, months, years, hours, minutes and seconds: "jj/mm/aaaa", "TT.MM.JJJJ", "ДД.ММ.ГГГГ". */
const LETTERS_OF_DATES: Partial<Record<string, string>> = {
  en: 'dmyhms',
  pt: 'dmahms',
  es: 'dmahms',
  fr: 'jmahms',
  de: 'tmjhms',
  it: 'gmahms',
  nl: 'dmjums',
  pl: 'dmrgms',
  ru: 'дмгчмс',
  // Here "aaa" is the day of the week, and "ggge" the year of an emperor.
  ja: 'dmyhmsage',
  zh: 'dmyhmsage',
  'zh-TW': 'dmyhmsage',
  ko: 'dmyhmsage',
}
const ENGLISH_LETTERS = 'dmyhmsage'

export function textInFormat(value: string | number | boolean, code: string, date1904: boolean, language: string): string {
  if (code === '') return ''
  const { english, isSwapped, isSpaced } = readWritten(code, language)
  // An English code shows what the user would write, too.
  const separators = {
    ...(isSwapped ? { decimal: ',', group: '.' } : numberSeparators(normalizeLang(language))),
    ...(isSpaced && { group: ' ' }),
  }
  const text = formatValue(value, english, { date1904, locale: language, separators })
  return /^#+$/.test(text) ? '#VALUE!' : text
}

/** A format that a user has written for cells, as these keep it. */
export function formatInEnglish(code: string, language: string): string {
  // Languages with decimal points write the English codes, where "#.##0" has three decimals.
  return numberSeparators(normalizeLang(language)).decimal === '.' ? code : readWritten(code, language).english
}

/** As the user would write it. What he would then be understood to mean otherwise stays in English, which he may write as well. */
export function formatAsWritten(code: string, language: string): string {
  const { decimal, group } = numberSeparators(normalizeLang(language))
  if (decimal === '.') return code
  const letters = LETTERS_OF_DATES[normalizeLang(language)] ?? ENGLISH_LETTERS
  const written = code
    .split(COMMON)
    .map((piece, at) =>
      at % 2 === 1
        ? piece
        : piece
            .replaceAll(/(?<=[#0?])[.,](?=[#0?])/g, mark => (mark === '.' ? decimal : group === '.' ? group : ' '))
            .replaceAll(/\p{L}/gu, letter => letters[ENGLISH_LETTERS.indexOf(letter.toLowerCase())] ?? letter),
    )
    .join('')
  return formatInEnglish(written, language).toLowerCase() === code.toLowerCase() ? written : code
}

function readWritten(code: string, language: string): { english: string; isSwapped: boolean; isSpaced: boolean } {
  const pieces = code.split(COMMON)
  const letters = pieces.filter((_, at) => at % 2 === 0).join('')
  const local = numberSeparators(normalizeLang(language))
  const isSwapped = POINTS_BETWEEN_THOUSANDS.test(letters) || (COMMA_BEFORE_DECIMALS.test(letters) && local.decimal === ',')
  const isSpaced = SPACED.test(letters)
  const inEnglish = (piece: string): string => {
    const swapped = isSwapped ? piece.replace(/[.,]/g, mark => (mark === '.' ? ',' : '.')) : withEnglishDates(piece, letters, language)
    return isSpaced ? swapped.replace(SPACED, '#,##0') : swapped
  }
  const english = pieces.map((piece, at) => (at % 2 === 0 ? inEnglish(piece) : piece.replace(WORD_WITHIN_DATES, '"$1"'))).join('')
  return { english, isSwapped, isSpaced }
}

/** In the user's language, if that knows all its letters, and else in the first that does. */
function withEnglishDates(piece: string, letters: string, language: string): string {
  const used = new Set(letters.replaceAll(/E[+-]/gi, '').toLowerCase().match(/\p{L}/gu))
  const known = [LETTERS_OF_DATES[normalizeLang(language)], ...Object.values(LETTERS_OF_DATES)].find(
    own => own !== undefined && [...used].every(letter => own.includes(letter)),
  )
  return known ? piece.replaceAll(/\p{L}/gu, letter => ENGLISH_LETTERS[known.indexOf(letter.toLowerCase())] ?? letter) : piece
}
