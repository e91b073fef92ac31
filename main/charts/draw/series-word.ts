// Series without a name are called by their number, as other programs do.

import { getUiLang, type Lang } from '../../../common'

const SERIES: Record<Lang, string> = {
  ar: 'السلسلة',
  de: 'Datenreihe',
  en: 'Series',
  es: 'Serie',
  fr: 'Série',
  he: 'סדרה',
  hi: 'शृंखला',
  id: 'Seri',
  it: 'Serie',
  ja: '系列',
  ko: '계열',
  ms: 'Siri',
  nl: 'Reeks',
  pl: 'Seria',
  pt: 'Série',
  ru: 'Ряд',
  th: 'ชุดข้อมูล',
  zh: '系列',
  'zh-TW': '數列',
}

export function numberedSeries(index: number): string {
  return `${SERIES[getUiLang()]} ${index + 1}`
}
