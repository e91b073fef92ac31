// The words of the workbook editor's page in every language.

import { LANGS, joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type SheetsStrings } from './en'
import { EN as FEATURES_EN, type FeatureStrings } from './features/en'
import { PT as FEATURES_PT } from './features/pt'
import { PT } from './pt'

export type SheetsKey = EditorKey | keyof SheetsStrings | keyof FeatureStrings

const OWN_STRINGS = Object.fromEntries(LANGS.map(lang => [lang, lang === 'pt' ? { ...EN, ...PT } : EN])) as StringTables<
  keyof SheetsStrings
>
const FEATURE_STRINGS = Object.fromEntries(
  LANGS.map(lang => [lang, lang === 'pt' ? { ...FEATURES_EN, ...FEATURES_PT } : FEATURES_EN]),
) as StringTables<keyof FeatureStrings>

export const SHEETS_STRINGS = joinTables(joinTables(EDITOR_STRINGS, OWN_STRINGS), FEATURE_STRINGS)
