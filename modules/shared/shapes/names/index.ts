// The names of preset shapes in every language.

import type { StringTables } from '../../../../common'
import { AR } from './ar'
import { DE } from './de'
import { EN, type ShapeNames } from './en'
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

export type ShapeType = keyof ShapeNames

/** Files may hold others, which have no names of their own. */
export function isShapeType(type: string | undefined): type is ShapeType {
  return type !== undefined && Object.hasOwn(EN, type)
}

export const SHAPE_NAMES: StringTables<ShapeType> = {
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
