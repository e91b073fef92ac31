// A counter's value in the number formats of lists.

import { numberInWords } from './number-words'

const ROMAN = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
] as const
const CN_DIGITS = '零一二三四五六七八九'
const CN_UNITS = ['', '十', '百', '千']

const ORDINALS = new Intl.PluralRules('en', { type: 'ordinal' })
const ORDINAL_ENDS: Partial<Record<Intl.LDMLPluralRule, string>> = { one: 'st', two: 'nd', few: 'rd' }

/** Letters and roman numerals grow with the value, which a file may set to anything; longer ones are written in decimal. */
const MAX_LETTERS = 100
/** An enumeration is read anew for every item of a list. */
const MAX_ENUMERATION_CHARS = 1000

/** `language` is that of the text, for numbers in words. */
export function formatNumber(value: number, numFmt: string, customFormat?: string, language = 'en'): string {
  switch (numFmt) {
    case 'custom': {
      const items = customFormat === undefined ? undefined : customEnumItems(customFormat)
      return items && value >= 1 ? items[(value - 1) % items.length]! : String(value)
    }
    case 'decimalZero':
      return value >= 0 && value <= 9 ? `0${value}` : String(value)
    case 'lowerLetter':
      return toLetters(value).toLowerCase()
    case 'upperLetter':
      return toLetters(value)
    case 'lowerRoman':
      return toRoman(value).toLowerCase()
    case 'upperRoman':
      return toRoman(value)
    case 'lowerGreek':
      return toGreek(value, 'α')
    case 'upperGreek':
      return toGreek(value, 'Α')
    case 'chineseCounting':
    case 'chineseCountingThousand':
    case 'japaneseCounting':
      return toChinese(value)
    // In English, whatever the language of the text.
    case 'ordinal':
      return `${value}${ORDINAL_ENDS[ORDINALS.select(value)] ?? 'th'}`
    case 'cardinalText':
    case 'ordinalText':
      return numberInWords(value, numFmt === 'ordinalText', language) ?? String(value)
    case 'numberInDash':
      return `- ${value} -`
    case 'decimalEnclosedCircle':
      return value >= 1 && value <= 20 ? String.fromCodePoint(0x2460 + value - 1) : String(value)
    case 'none':
      return ''
    default:
      return String(value)
  }
}

/** "A, B, C, ..." is the enumeration A, B, C; nothing when fewer than two items are named or one is empty. */
export function customEnumItems(format: string): string[] | undefined {
  if (format.length > MAX_ENUMERATION_CHARS) return undefined
  const items = format.split(',').map(item => item.trim())
  while (['', '...', '…'].includes(items.at(-1) ?? '-')) items.pop()
  return items.length >= 2 && items.every(item => item !== '') ? items : undefined
}

/** A to Z, then AA, BB and so on. */
function toLetters(value: number): string {
  if (value < 1) return ''
  const count = Math.ceil(value / 26)
  return count > MAX_LETTERS ? String(value) : String.fromCharCode(65 + ((value - 1) % 26)).repeat(count)
}

function toGreek(value: number, first: string): string {
  const count = Math.ceil(value / 24)
  if (value < 1 || count > MAX_LETTERS) return String(value)
  const index = (value - 1) % 24
  // Between rho and sigma stands the final sigma, and nothing among the capitals.
  return String.fromCharCode(first.charCodeAt(0) + index + (index >= 17 ? 1 : 0)).repeat(count)
}

function toRoman(value: number): string {
  let rest = Math.max(1, value)
  if (rest >= MAX_LETTERS * 1000) return String(value)
  let text = ''
  for (const [worth, numeral] of ROMAN) {
    text += numeral.repeat(Math.floor(rest / worth))
    rest %= worth
  }
  return text
}

function toChinese(value: number): string {
  if (value <= 0 || value > 9999) return String(value)
  const digits = String(value)
  let text = ''
  Array.from(digits, Number).forEach((digit, index) => {
    if (digit > 0) text += CN_DIGITS[digit]! + CN_UNITS[digits.length - 1 - index]!
    else if (!text.endsWith('零')) text += '零'
  })
  return text.replace(/零+$/, '').replace(/^一十/, '十')
}
