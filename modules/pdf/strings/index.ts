// The words of the PDF editor's page in every language.

import { joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type PdfStrings } from './en'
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

export type PdfKey = EditorKey | keyof PdfStrings

const OWN_STRINGS: StringTables<keyof PdfStrings> = {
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

export const PDF_STRINGS = joinTables(EDITOR_STRINGS, OWN_STRINGS)
