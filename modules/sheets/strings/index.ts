// The words of the workbook editor's page in every language.

import { LANGS, joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type SheetsStrings } from './en'
import { EN as FEATURES_EN, type FeatureStrings } from './features/en'

export type SheetsKey = EditorKey | keyof SheetsStrings | keyof FeatureStrings

const OWN_STRINGS = Object.fromEntries(LANGS.map(lang => [lang, EN])) as StringTables<keyof SheetsStrings>
const FEATURE_STRINGS = Object.fromEntries(LANGS.map(lang => [lang, FEATURES_EN])) as StringTables<keyof FeatureStrings>

export const SHEETS_STRINGS = joinTables(joinTables(EDITOR_STRINGS, OWN_STRINGS), FEATURE_STRINGS)
