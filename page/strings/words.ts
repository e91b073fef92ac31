// The words of a page. The build puts those of one language into the page's document, and another document for each other language
// beside it. Where pages run without it, as in tests, the tables have all languages.

import { isLang, makeTables, setUiLang, type Lang, type StringTables, type Text } from '../../common'

type Words<Key extends string> = Record<Key, Text>

/** By language, then by the folder of the table. Empty where the tables have all themselves. */
const loaded = new Map<Lang, Record<string, Words<string>>>()

if (globalThis.document) {
  const lang = keepWords(document)
  if (lang) setUiLang(lang)
}

/** `files` are those of one folder, one for each language, where the build writes the folder's name. Missing ones are English. */
export function stringTables<Key extends string>(files: Record<string, Words<Key>> | string): StringTables<Key> {
  return makeTables(lang => {
    if (typeof files === 'string') return loaded.get(lang)![files]!
    const fileOf = (wanted: Lang) => Object.keys(files).find(path => path.endsWith(`/${wanted}.ts`))
    return files[fileOf(lang) ?? fileOf('en')!]!
  })
}

/** Comes before the first text in another language. */
export async function loadWords(lang: Lang): Promise<void> {
  if (loaded.size === 0 || loaded.has(lang)) return
  const answer = await fetch(`/${lang}.html`)
  keepWords(new DOMParser().parseFromString(await answer.text(), 'text/html'))
}

/** Answers their language. */
function keepWords(page: Document): Lang | undefined {
  const element = page.getElementById('words')
  if (!isLang(element?.lang)) return undefined
  loaded.set(element.lang, JSON.parse(element.textContent) as Record<string, Words<string>>)
  element.remove()
  return element.lang
}
