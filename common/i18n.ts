// Texts in the user's language: a table for each feature, one translator made from it.

import { brandParams } from './brand'
import { LANGS, type Lang } from './languages'
import { macShortcutsToWin } from './shortcuts'

export type TextParams = Record<string, string | number>

/** Every key in every language; declare the others as `Record<keyof typeof EN, string>` so that a missing key does not compile. */
export type StringTables<Key extends string> = Record<Lang, Record<Key, string>>

/** Words that several features share, and those of one of them. */
export function joinTables<Key extends string, OtherKey extends string>(
  tables: StringTables<Key>,
  others: StringTables<OtherKey>,
): StringTables<Key | OtherKey> {
  return Object.fromEntries(LANGS.map(lang => [lang, { ...tables[lang], ...others[lang] }])) as StringTables<Key | OtherKey>
}

export type Translator<Key extends string> = (lang: Lang, key: Key, params?: TextParams) => string

/** The brand's names fill their placeholders unless the caller gives values of the same names. */
export function createI18n<Key extends string>(tables: StringTables<Key>): Translator<Key> {
  return (lang, key, params) => macShortcutsToWin(format(tables[lang][key], { ...brandParams(lang), ...params }))
}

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
