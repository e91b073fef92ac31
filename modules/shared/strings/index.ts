// What the pages of several editors say. The words that menus have too come from `common/texts`.

import { joinTables, type StringTables } from '../../../common'
import { EDIT_LABELS, type EditWord } from '../../../common/texts'
import { EN, type EditorStrings } from './en'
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

export type EditorKey = EditWord | keyof EditorStrings

const OWN_STRINGS: StringTables<keyof EditorStrings> = {
  zh: ZH,
  en: EN,
  ja: JA,
  ko: KO,
  fr: FR,
  de: DE,
  es: ES,
  th: TH,
  id: ID,
  ru: RU,
  ar: AR,
  pt: PT,
  it: IT,
  pl: PL,
  nl: NL,
  ms: MS,
  he: HE,
  hi: HI,
  'zh-TW': ZH_TW,
}

export const EDITOR_STRINGS = joinTables(EDIT_LABELS, OWN_STRINGS)
