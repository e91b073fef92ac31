// The words of the assistant's panel in every language.

import type { StringTables } from '../../../common'
import { AR } from './ar'
import { DE } from './de'
import { EN, type AssistantStrings } from './en'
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
import { ZH_TW } from './zh-TW'

export type { AssistantStrings }

export const ASSISTANT_STRINGS: StringTables<keyof AssistantStrings> = {
  en: EN,
  pt: PT,
  ru: RU,
  de: DE,
  fr: FR,
  es: ES,
  it: IT,
  nl: NL,
  pl: PL,
  zh: ZH,
  'zh-TW': ZH_TW,
  ja: JA,
  ko: KO,
  th: TH,
  id: ID,
  ms: MS,
  ar: AR,
  he: HE,
  hi: HI,
}
