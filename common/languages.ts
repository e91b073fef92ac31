// The interface's languages. Tables of words hold every key in each of them, but for what the legal service says in three.

/** In the order in which tags from outside are matched. */
export const LANGS = [
  'zh',
  'en',
  'ja',
  'ko',
  'fr',
  'de',
  'es',
  'th',
  'id',
  'ru',
  'ar',
  'pt',
  'it',
  'pl',
  'nl',
  'ms',
  'he',
  'hi',
  'zh-TW',
] as const

export type Lang = (typeof LANGS)[number]

const HTML_LANGS: Record<Lang, string> = {
  zh: 'zh-CN',
  en: 'en-US',
  ja: 'ja-JP',
  ko: 'ko-KR',
  fr: 'fr-FR',
  de: 'de-DE',
  es: 'es-ES',
  th: 'th-TH',
  id: 'id-ID',
  ru: 'ru-RU',
  ar: 'ar-SA',
  pt: 'pt-BR',
  it: 'it-IT',
  pl: 'pl-PL',
  nl: 'nl-NL',
  ms: 'ms-MY',
  he: 'he-IL',
  hi: 'hi-IN',
  'zh-TW': 'zh-TW',
}

export function isLang(value: unknown): value is Lang {
  return (LANGS as readonly unknown[]).includes(value)
}

export function htmlLang(lang: Lang): string {
  return HTML_LANGS[lang]
}

/** What our own texts are written in: Portuguese is that of Portugal, though its pages bear the tag of Brazil. */
export function textLocale(lang: string): string {
  return lang === 'pt' ? 'pt-PT' : lang
}

/** The language that a tag from the environment or the system means, "en" when it means none. */
export function normalizeLang(raw: string): Lang {
  const tag = raw.trim().toLowerCase()
  if (/^zh[-_](tw|hk|mo|hant)/.test(tag)) return 'zh-TW'
  const match = LANGS.find(lang => lang !== 'en' && lang !== 'zh-TW' && tag.startsWith(lang))
  if (match) return match
  // Codes that were renamed long ago but are still in use.
  if (/^in(?:[-_]|$)/.test(tag)) return 'id'
  if (/^iw(?:[-_]|$)/.test(tag)) return 'he'
  return 'en'
}

export function directionOf(lang: Lang): 'ltr' | 'rtl' {
  return lang === 'ar' || lang === 'he' ? 'rtl' : 'ltr'
}
