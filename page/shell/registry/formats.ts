// Dates, amounts and numbers as the registers write them.

import { pluralRules, type Lang } from '../../../common'
import { formatDate } from '../patterns'
import type { RegistryLang } from './words'

const LOCALES = {
  ru: { locale: 'ru-RU', timeZone: 'Europe/Moscow', separator: '.', zoneName: 'МСК', currency: '₽' },
  pt: { locale: 'pt-PT', timeZone: 'Europe/Lisbon', separator: '/', zoneName: '(hora de Lisboa)', currency: '€' },
} as const

const NBSP = '\u00A0'
const MISSING = '—'
const MINUS = '−'

const DAY = /^(\d{4})-(\d\d)-(\d\d)$/
const MOMENT = /^\d{4}-\d\d-\d\dT/

/** The day of a moment is that of the register's country. Other texts are given back. */
export function registryDay(value: string | null | undefined, lang: RegistryLang): string {
  const text = value ?? ''
  const { locale, timeZone, separator } = LOCALES[lang]
  const moment = MOMENT.test(text) ? new Date(text) : undefined
  if (moment && !Number.isNaN(moment.getTime())) {
    return moment.toLocaleDateString(locale, { timeZone, day: '2-digit', month: '2-digit', year: 'numeric' })
  }
  return text.replace(DAY, `$3${separator}$2${separator}$1`)
}

/** In a sentence of the program, which may speak another language than the register. */
export function dayInSentence(value: string, register: RegistryLang, program: { lang: Lang; dateLocale: string }): string {
  return program.lang === register ? registryDay(value, register) : formatDate(value, program.dateLocale)
}

export function registryMoment(value: string | null | undefined, lang: RegistryLang): string {
  const moment = new Date(value || Number.NaN)
  if (!value || Number.isNaN(moment.getTime())) return value ?? ''
  const { locale, timeZone, zoneName } = LOCALES[lang]
  const time = moment.toLocaleTimeString(locale, { timeZone, hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
  return `${registryDay(moment.toISOString(), lang)}, ${time} ${zoneName}`
}

/** Kopecks are left out when there are none; cents are not. */
export function registryMoney(value: number | null | undefined, lang: RegistryLang): string {
  if (!isNumber(value)) return MISSING
  const [whole, cents] = Math.abs(value).toFixed(2).split('.') as [string, string]
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, NBSP)
  const amount = lang === 'ru' && cents === '00' ? grouped : `${grouped},${cents}`
  return `${value < 0 ? MINUS : ''}${amount}${NBSP}${LOCALES[lang].currency}`
}

export function registryNumber(value: number | null | undefined, lang: RegistryLang): string {
  return isNumber(value) ? value.toLocaleString(LOCALES[lang].locale).replace(/\s/g, NBSP) : MISSING
}

/** `forms` are "flag|flags", or three forms for languages that count so; `lang` is that of the forms. */
export function pluralWord(forms: string, count: number, lang: Lang): string {
  const [one = '', few = one, many = few] = forms.split('|')
  const category = pluralRules(lang).select(count)
  if (category === 'one') return one
  return category === 'few' ? few : many
}

function isNumber(value: number | null | undefined): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}
