import { basename, dirname } from 'node:path'
import { expect, test } from 'vitest'
import { LANGS } from '../common'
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
  const files = Object.keys(import.meta.glob('../{modules,page}/**/{??,??-??}.ts'))
  const tables = files.filter(file => basename(file) === 'en.ts').map(dirname)
  const languagesOf = (table: string): number => files.filter(file => dirname(file) === table).length
  expect(new Set(tables.map(languagesOf))).toEqual(new Set([LANGS.length, 3]))
})
