/*
 * Gives the words that a chart shows by itself in the language of the user interface. The language
 * is asked for at each call, so nothing here has to be reset when it changes.
 */
import { getUiLang, type Lang } from '../../../common'
import type { ChartTrendLine } from '../model'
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
import { WORDS as en, type ChartWords } from './en'

const WORDS: Record<Lang, ChartWords> = {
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

export function untypedTitle(): string {
  return WORDS[getUiLang()].title
}

/**
 * Counts from zero: in English, index 0 gives `Series 1`.
 */
export function numberedSeries(index: number): string {
  return `${WORDS[getUiLang()].series} ${index + 1}`
}

/**
 * A given name wins; otherwise, in English, a linear trend of `Sales` becomes `Linear (Sales)`.
 */
export function trendName({ name, kind }: ChartTrendLine, series = ''): string {
  return name ?? `${WORDS[getUiLang()][kind]} (${series})`
}
