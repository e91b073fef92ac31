// The words of the main process, whose language may change at any time. Those of pages stand beside them (`page/strings`).

import { LANGS, type Lang } from '../../common'
import { WORDS as ar } from './ar'
import { WORDS as de } from './de'
import { WORDS as es } from './es'
import { WORDS as fr } from './fr'
import { WORDS as he } from './he'
import { WORDS as hi } from './hi'
import { WORDS as id } from './id'
import { WORDS as it } from './it'
import { WORDS as ja } from './ja'
import { WORDS as ko } from './ko'
import { WORDS as ms } from './ms'
import { WORDS as nl } from './nl'
import { WORDS as pl } from './pl'
import { WORDS as pt } from './pt'
import { WORDS as ru } from './ru'
import { WORDS as th } from './th'
import { WORDS as zh } from './zh'
import { WORDS as zhTW } from './zh-TW'
import { WORDS as en, type HostWords } from './en'

const WORDS: Record<Lang, HostWords> = {
  zh,
  en,
  ja,
  ko,
  fr,
  de,
  es,
  th,
  id,
  ru,
  ar,
  pt,
  it,
  pl,
  nl,
  ms,
  he,
  hi,
  'zh-TW': zhTW,
}

export type { HostWords }

/** The words of one group, by language. */
export function wordsOf<Group extends keyof HostWords>(group: Group): Record<Lang, HostWords[Group]> {
  return Object.fromEntries(LANGS.map(lang => [lang, WORDS[lang][group]])) as Record<Lang, HostWords[Group]>
}
