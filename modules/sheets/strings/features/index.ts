// The words of panels and dialogs in every language.

import type { StringTables } from '../../../../common'
import { EN, type FeatureStrings } from './en'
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

export type FeatureKey = keyof FeatureStrings

export const FEATURE_STRINGS: StringTables<FeatureKey> = {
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
