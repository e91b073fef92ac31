import { LANGS, type StringTables } from '../../common'

/** The translations that lack a placeholder of the English text, or have another. */
export function wrongPlaceholders(tables: StringTables<string>): string[] {
  const placeholders = (text: string): string => [...new Set(text.match(/\{\w+\}/g))].toSorted().join()
  return LANGS.flatMap(lang =>
    Object.entries(tables.en)
      .filter(([key, text]) => placeholders(tables[lang][key]!) !== placeholders(text))
      .map(([key]) => `${lang} ${key}`),
  )
}
