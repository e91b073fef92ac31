// The short date of the operating system. Two built-in number formats follow it wherever a workbook is opened.

import { getUiLang } from '../../../common'

export const DEFAULT_SHORT_DATE = 'm/d/yyyy'

/** 14 is the short date itself, 22 the short date with the time. */
export function shortDateNumFmtId(pattern: string, shortDate = DEFAULT_SHORT_DATE): number | undefined {
  return pattern === shortDate ? 14 : pattern === `${shortDate} h:mm` ? 22 : undefined
}

/**
 * The system follows the region, not the language of its menus: English in Portugal writes dates as Portuguese does. A `language` that
 * is given writes them as it is used to, in that region if it is spoken there.
 */
export function shortDatePatternForSystemLocale(locale: string, language?: string): string {
  try {
    const region = new Intl.Locale(locale).region ?? 'US'
    const writing = language ?? new Intl.Locale(`und-${region}`).maximize().language
    const format = new Intl.DateTimeFormat(`${writing}-${region}`, {
      calendar: 'gregory',
      numberingSystem: 'latn',
      timeZone: 'UTC',
      year: 'numeric',
      month: 'numeric',
      day: 'numeric',
    })
    const pattern = format
      .formatToParts(Date.UTC(2016, 2, 9))
      .map(patternOfPart)
      .join('')
    return /^[ymd./, -]+$/.test(pattern) && ['y', 'm', 'd'].every(part => pattern.includes(part)) ? pattern : DEFAULT_SHORT_DATE
  } catch {
    // A locale that the runtime does not know.
    return DEFAULT_SHORT_DATE
  }
}

/**
 * The form of dates that are shown, typed, and read from text files. Like decimal commas, they follow the program's language: who reads
 * Portuguese means the first of March by "1/3", on an American system too. English is written everywhere, so there the system's region
 * tells.
 */
export function userShortDate(systemLocale = new Intl.DateTimeFormat().resolvedOptions().locale): string {
  const language = getUiLang()
  return shortDatePatternForSystemLocale(systemLocale, language === 'en' ? undefined : language.slice(0, 2))
}

function patternOfPart({ type, value }: Intl.DateTimeFormatPart): string {
  if (type === 'year') return value.length === 2 ? 'yy' : 'yyyy'
  if (type === 'month') return value.startsWith('0') ? 'mm' : 'm'
  if (type === 'day') return value.startsWith('0') ? 'dd' : 'd'
  return value.replace(/[^-./ ,]/g, '')
}
