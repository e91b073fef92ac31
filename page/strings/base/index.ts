/*
 * Joins the base texts of all these languages into one set of tables, looked up by language code.
 * The English module defines `BaseKey`, the keys by which the set is typed.
 */
import type { StringTables } from '../../../common'
import { AR } from './ar'
import { DE } from './de'
import { EN, type BaseKey } from './en'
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

/**
 * The names must be the exact codes of the languages: 'zh-TW' has a table of its own beside 'zh'.
 */
export const BASE_STRINGS: StringTables<BaseKey> = {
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

export type { BaseKey, BaseStrings } from './en'
