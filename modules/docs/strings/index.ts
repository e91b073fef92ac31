// The words of the docs editor's page in every language.

import { joinTables, type StringTables } from '../../../common'
import { EDITOR_STRINGS, type EditorKey } from '../../shared'
import { EN, type DocsStrings } from './en'
import { FORMAT_STRINGS, type FormatKey } from './format'
import { AR } from './ar'
import { DE } from './de'
import { ES } from './es'
import { FR } from './fr'
import { HE } from './he'
import { HI } from './hi'
import { ID } from './id'
import { INSERT_STRINGS, type InsertKey } from './insert'
import { IT } from './it'
import { JA } from './ja'
import { KO } from './ko'
import { MS } from './ms'
import { NL } from './nl'
import { PL } from './pl'
import { PT } from './pt'
import { REVIEW_STRINGS, type ReviewKey } from './review'
import { RU } from './ru'
import { STORY_STRINGS, type StoryKeys } from './stories'
import { TH } from './th'
import { ZH } from './zh'
import { ZH_TW } from './zh-tw'

export type DocsKey = EditorKey | FormatKey | InsertKey | ReviewKey | StoryKeys | keyof DocsStrings

const OWN_STRINGS: StringTables<keyof DocsStrings> = {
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

export const DOCS_STRINGS = joinTables(EDITOR_STRINGS, FORMAT_STRINGS, INSERT_STRINGS, REVIEW_STRINGS, STORY_STRINGS, OWN_STRINGS)

export { TEMPLATE_STRINGS, type TemplateTextKey } from './templates'
