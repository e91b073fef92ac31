// Texts in the user's language: a table for each feature, one translator made from it.

import { brandParams } from './brand'
import { LANGS, textLocale, type Lang } from './languages'
import { perLocale } from './per-locale'
import { macShortcutsToWin } from './shortcuts'

export type TextParams = Record<string, string | number>

/** What counts something has a text for each form in which its language does so. The number is "{count}". */
export type Text = string | ({ other: string } & Partial<Record<Intl.LDMLPluralRule, string>>)

/** Every key in every language; declare the others as `Translation<typeof EN>` so that a missing key does not compile. */
export type StringTables<Key extends string> = Record<Lang, Record<Key, Text>>

export type Translation<English> = { [Key in keyof English]: English[Key] extends string ? string : Text }

/** Words that several features share, and those of one of them. */
export function joinTables<Tables extends readonly StringTables<string>[]>(...tables: Tables): StringTables<KeyOf<Tables[number]>> {
  return makeTables(lang => Object.assign({}, ...tables.map(table => table[lang])) as Record<KeyOf<Tables[number]>, Text>)
}

type KeyOf<Tables> = Tables extends StringTables<infer Key> ? Key : never

/** A page shows one language of all, so each table is made when it is first read. */
export function makeTables<Key extends string>(wordsIn: (lang: Lang) => Record<Key, Text>): StringTables<Key> {
  const made: Partial<StringTables<Key>> = {}
  const tables = {} as StringTables<Key>
  for (const lang of LANGS) Object.defineProperty(tables, lang, { enumerable: true, get: () => (made[lang] ??= wordsIn(lang)) })
  return tables
}

export type Translator<Key extends string> = (lang: Lang, key: Key, params?: TextParams) => string

/** The brand's names fill their placeholders unless the caller gives values of the same names. */
export function createI18n<Key extends string>(tables: StringTables<Key>): Translator<Key> {
  return (lang, key, params) => {
    const text = tables[lang][key]
    const form = typeof text === 'string' ? text : (text[pluralRules(lang).select(Number(params?.count))] ?? text.other)
    return macShortcutsToWin(format(form, { ...brandParams(lang), ...params }))
  }
}

/** Brazil says "0" in the form of one, Portugal in that of many. */
export const pluralRules = perLocale(lang => new Intl.PluralRules(textLocale(lang)))

/** Fills "{name}"; a placeholder that `params` does not hold stays as it is. */
export function format(template: string, params?: TextParams): string {
  if (!params) return template
  return template.replace(/\{(\w+)\}/g, (whole, name: string) => (Object.hasOwn(params, name) ? String(params[name]) : whole))
}

let uiLang: Lang = 'zh'

/** The language of everything that this process shows. Start-up sets it before the first text is needed. */
export function getUiLang(): Lang {
  return uiLang
}

export function setUiLang(lang: Lang): void {
  uiLang = lang
}
