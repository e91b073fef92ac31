import { basename, dirname } from 'node:path'
import { expect, test } from 'vitest'
import { LANGS, type StringTables, type Text } from '../common'
import { wordsOf, type HostWords } from '../main/texts'
import { WORDS as HOST_WORDS } from '../main/texts/en'
import { ASSISTANT_STRINGS } from '../modules/assistant/strings'
import { DOCS_STRINGS } from '../modules/docs/strings'
import { MARKDOWN_STRINGS } from '../modules/markdown/strings'
import { PDF_STRINGS } from '../modules/pdf/strings'
import { SHEETS_STRINGS } from '../modules/sheets/strings'
import { SLIDES_STRINGS } from '../modules/slides/strings'
import { wrongPlaceholders } from './fakes/placeholders'

test('translations have the placeholders of the English texts and no others', () => {
  const editors = [ASSISTANT_STRINGS, DOCS_STRINGS, MARKDOWN_STRINGS, PDF_STRINGS, SHEETS_STRINGS, SLIDES_STRINGS]
  const hosts = (Object.keys(HOST_WORDS) as (keyof HostWords)[]).map(wordsOf)
  const tables: StringTables<string>[] = [...editors, ...hosts]
  expect(tables.flatMap(wrongPlaceholders)).toEqual([])
})

test('every table has a file for each language, or for each of the service', () => {
  const files = Object.keys(import.meta.glob('../{common,main,modules,page}/**/{??,??-??}.ts'))
  const tables = files.filter(file => basename(file) === 'en.ts').map(dirname)
  const languagesOf = (table: string): number => files.filter(file => dirname(file) === table).length
  expect(tables).not.toEqual([])
  expect(tables.filter(table => ![LANGS.length, 3].includes(languagesOf(table)))).toEqual([])
})

/** A place that means something else by them has a translation of its own. */
const OF_SEVERAL_SENSES =
  'address, align left, align right, back, bars, centre, columns, copy, done, group, line, lines, merge, name, none, pages, title, zoom, zoom in, zoom out'

test('what a page gets from the shared tables is not translated a second time, nor hidden by a key of its own', () => {
  const tables = import.meta.glob<Record<string, Text>>('../{common,modules,page}/**/en.ts', { eager: true, import: 'WORDS' })
  const COMMON = '../common/texts/en.ts'
  const EDITORS = '../modules/editor/strings/en.ts'
  const repeated = Object.entries(tables).flatMap(([file, words]) => {
    if (words === tables[COMMON]) return []
    const shared = file.startsWith('../modules') && file !== EDITORS ? { ...tables[EDITORS], ...tables[COMMON] } : tables[COMMON]!
    const known = new Set(Object.values(shared).map(inSmallLetters))
    for (const word of OF_SEVERAL_SENSES.split(', ')) known.delete(word)
    return Object.keys(words).filter(key => Object.hasOwn(shared, key) || known.has(inSmallLetters(words[key]!)))
  })
  expect(repeated).toEqual([])
})

function inSmallLetters(text: Text): string {
  return (typeof text === 'string' ? text : text.other).toLowerCase()
}
