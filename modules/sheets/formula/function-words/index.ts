// What functions do, in a few words, for the list in which they are chosen.

import { getUiLang, type Lang } from '../../../../common'
import { AR } from './ar'
import { DE } from './de'
import { EN, type FunctionWords } from './en'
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

const WORDS: Record<Lang, FunctionWords> = {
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

/** Undefined where a function has none. */
export function wordsOfFunction(name: string): string | undefined {
  return Object.hasOwn(EN, name) ? WORDS[getUiLang()][name as keyof FunctionWords] : undefined
}
