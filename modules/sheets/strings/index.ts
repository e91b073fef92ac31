// The words of the workbook editor's page in every language.

import { LANGS, joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type SheetsStrings } from './en'

export type SheetsKey = EditorKey | keyof SheetsStrings

const OWN_STRINGS = Object.fromEntries(LANGS.map(lang => [lang, EN])) as StringTables<keyof SheetsStrings>

export const SHEETS_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
