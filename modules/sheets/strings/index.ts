// The words of the workbook editor's page in every language.

import { joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type SheetsStrings } from './en'
import { AR } from './ar'
import { DE } from './de'
import { ES } from './es'
import { FR } from './fr'
import { HE } from './he'
import { HI } from './hi'
import { ID } from './id'
import { IT } from './it'
import { JA } from './ja'
import { KO } from './ko'
import { MS } from './ms'
import { NL } from './nl'
import { PL } from './pl'
import { PT } from './pt'
import { RU } from './ru'
import { TH } from './th'
import { ZH } from './zh'
import { ZH_TW } from './zh-tw'
import { FEATURE_STRINGS, type FeatureKey } from './features'

export type SheetsKey = EditorKey | keyof SheetsStrings | FeatureKey

const OWN_STRINGS: StringTables<keyof SheetsStrings> = {
  en: EN,
  pt: PT,
  ru: RU,
  zh: ZH,
  'zh-TW': ZH_TW,
  ja: JA,
  ko: KO,
  fr: FR,
  de: DE,
  es: ES,
  th: TH,
  id: ID,
  ar: AR,
  it: IT,
  pl: PL,
  nl: NL,
  ms: MS,
  he: HE,
  hi: HI,
}

export const SHEETS_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS, FEATURE_STRINGS)
