/*
 * Compares the tables of interface texts with each other, so that a translation cannot drift from
 * the English one unnoticed. Placeholders are checked on the imported tables of the editors. The
 * other checks find tables by their file names: a folder with an en.ts is a table, and the files
 * beside it are its languages.
 */
import { basename, dirname } from 'node:path'
import { expect, test } from 'vitest'
import { LANGS, type Text } from '../common'
import { ASSISTANT_STRINGS } from '../modules/assistant/strings'
import { DOCS_STRINGS } from '../modules/docs/strings'
import { MARKDOWN_STRINGS } from '../modules/markdown/strings'
import { PDF_STRINGS } from '../modules/pdf/strings'
import { SHEETS_STRINGS } from '../modules/sheets/strings'
import { SLIDES_STRINGS } from '../modules/slides/strings'
import { wrongPlaceholders } from './fakes/placeholders'

test('translations of the editors have the placeholders of the English texts and no others', () => {
  const tables = [ASSISTANT_STRINGS, DOCS_STRINGS, MARKDOWN_STRINGS, PDF_STRINGS, SHEETS_STRINGS, SLIDES_STRINGS]
  expect(tables.flatMap(wrongPlaceholders)).toEqual([])
})

test('every table has a file for each language, or for each of the service', () => {
  // Only the paths are needed here, so nothing is loaded. The pattern takes names such as en.ts
  // and those with a region.
  const files = Object.keys(import.meta.glob('../{modules,page}/**/{??,??-??}.ts'))
  const tables = files.filter(file => basename(file) === 'en.ts').map(dirname)
  const languagesOf = (table: string): number => files.filter(file => dirname(file) === table).length
  // Equal sets mean that both numbers of files occur and no other does.
  expect(new Set(tables.map(languagesOf))).toEqual(new Set([LANGS.length, 4]))
})

test('no table says again what its page gets from a shared one, and none hides a text behind its own', () => {
  const files = import.meta.glob<Record<string, Text>>('../{common,modules,page}/**/{??,??-??}.ts', { eager: true, import: 'WORDS' })
  const keysOf = (table: string): string[] => Object.keys(files[`${table}/en.ts`]!)
  const COMMON = '../common/texts'
  const EDITORS = '../modules/shared/strings'
  const repeated = Object.keys(files).flatMap(file => {
    const table = dirname(file)
    if (basename(file) !== 'en.ts' || table === COMMON) return []
    // Editor tables are held against both shared tables, while the shared editor table and those
    // of the pages are held against the common one.
    const shared = table.startsWith('../modules') && table !== EDITORS ? [COMMON, EDITORS] : [COMMON]
    const langs = LANGS.filter(lang => files[`${table}/${lang}.ts`])
    // Joins a key's texts in all languages of the table, without regard to case. Two keys count as
    // the same text only if they agree in every one of these languages.
    const textsOf = (of: string, key: string): string => JSON.stringify(langs.map(lang => files[`${of}/${lang}.ts`]![key])).toLowerCase()
    // Holds keys and joined texts together: an equal key would hide the shared text, an equal text
    // would repeat it.
    const known = new Set(shared.flatMap(of => keysOf(of).flatMap(key => [key, textsOf(of, key)])))
    return keysOf(table).filter(key => known.has(key) || known.has(textsOf(table, key)))
  })
  expect(repeated).toEqual([])
})
