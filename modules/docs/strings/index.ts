import type { StringTables } from '../../../common'
import { EN, type DocsKey } from './en'

export type { DocsKey }

export const DOCS_STRINGS = Object.fromEntries(
  ['en', 'pt', 'ru', 'zh', 'zh-TW', 'ja', 'ko', 'fr', 'de', 'es', 'th', 'id', 'ar', 'it', 'pl', 'nl', 'ms', 'he', 'hi'].map(lang => [
    lang,
    EN,
  ]),
) as StringTables<DocsKey>
