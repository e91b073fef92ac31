// The words of the docs editor's page.

import { joinTables } from '../../../common'
import { stringTables } from '../../../page/strings'
import { EDITOR_STRINGS, type EditorKey } from '../../editor'
import type { DocsStrings } from './en'
import { FORMAT_STRINGS, type FormatKey } from './format'
import { INSERT_STRINGS, type InsertKey } from './insert'

export type DocsKey = EditorKey | FormatKey | InsertKey | keyof DocsStrings

const OWN_STRINGS = stringTables<keyof DocsStrings>(import.meta.glob('./{??,??-??}.ts', { eager: true, import: 'WORDS' }))

export const DOCS_STRINGS = joinTables(EDITOR_STRINGS, FORMAT_STRINGS, INSERT_STRINGS, OWN_STRINGS)
