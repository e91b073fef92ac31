import { LANGS, type StringTables, type Text } from '../../common'

/** The translations that lack a placeholder of the English text, or have another. Only a form for one or two may do without the number. */
export function wrongPlaceholders(tables: StringTables<string>): string[] {
  return LANGS.flatMap(lang =>
    Object.entries(tables[lang])
      .filter(([key, text]) => !hasPlaceholders(text, englishPlaceholders(tables.en[key]!)))
      .map(([key]) => `${lang} ${key}`),
  )
}

function englishPlaceholders(text: Text): string {
  return placeholdersOf(typeof text === 'string' ? text : text.other)
}

function hasPlaceholders(text: Text, expected: string): boolean {
  if (typeof text === 'string') return placeholdersOf(text) === expected
  const mayLackCount = (form: string): boolean => /^(?:one|two)$/.test(form) && expected.includes('{count}')
  return Object.entries(text).every(([form, words]) => placeholdersOf(mayLackCount(form) ? `{count}${words}` : words) === expected)
}

function placeholdersOf(text: string): string {
  return [...new Set(text.match(/\{\w+\}/g))].toSorted().join()
}
