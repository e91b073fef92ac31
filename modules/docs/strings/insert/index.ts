// The words of what people put into a document, in every language.

import type { StringTables } from '../../../../common'
import { EN, type InsertStrings } from './en'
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

export type InsertKey = keyof InsertStrings

export const INSERT_STRINGS: StringTables<InsertKey> = {
  en: EN,
  ar: AR,
  de: DE,
  es: ES,
  fr: FR,
  he: HE,
  hi: HI,
  id: ID,
  it: IT,
  ja: JA,
  ko: KO,
  ms: MS,
  nl: NL,
  pl: PL,
  pt: PT,
  ru: RU,
  th: TH,
  zh: ZH,
  'zh-TW': ZH_TW,
}
