// The usual number formats, in the writing of the page's language.

import { getUiLang } from '../../../common'
import type { Texts } from '../../../page/strings'
import type { SheetsEditor } from '../editor/sheets-editor'
import type { SheetsKey } from '../strings'

export interface NamedFormat {
  value: string
  label: string
  code: string
}

/** Where a language is spoken in several countries, the one that the program is made for. */
const CURRENCIES: Partial<Record<string, string>> = {
  en: '$',
  ja: '¥',
  zh: '¥',
  'zh-TW': 'NT$',
  ko: '₩',
  ru: '₽',
  pt: '€',
  hi: '₹',
  th: '฿',
  pl: 'zł',
  he: '₪',
  id: 'Rp',
  ms: 'RM',
}

export function numberFormats({ file }: SheetsEditor, t: Texts<SheetsKey>): NamedFormat[] {
  const sign = CURRENCIES[getUiLang()] ?? '€'
  const { shortDateFormat = 'yyyy-mm-dd' } = file.record
  return [
    { value: 'general', label: t('general'), code: 'General' },
    { value: 'number', label: t('number'), code: '#,##0.00' },
    { value: 'currency', label: t('currency'), code: `"${sign}" #,##0.00` },
    { value: 'accounting', label: t('accounting'), code: `_-"${sign}"* #,##0.00_-;-"${sign}"* #,##0.00_-;_-"${sign}"* "-"??_-;_-@_-` },
    { value: 'percent', label: t('percent'), code: '0%' },
    { value: 'date', label: t('date'), code: shortDateFormat },
    { value: 'time', label: t('time'), code: 'hh:mm' },
    { value: 'text', label: t('text'), code: '@' },
  ]
}

/** The kind that a code belongs to, however many decimals it has; "other" for none of them. */
export function kindOfFormat(code: string | undefined, formats: readonly NamedFormat[]): string {
  if (code === undefined || code === 'General') return 'general'
  const same = formats.find(one => one.code === code)
  if (same) return same.value
  const plain = code.replaceAll(/"[^"]*"|\\.|\[[^\]hms]*\]/gi, '')
  if (plain === '@') return 'text'
  if (/[dy]|m{3}/i.test(plain)) return 'date'
  if (/[hs]/i.test(plain)) return 'time'
  if (/^[#,0.]*%$/.test(plain)) return 'percent'
  if (/^[#,0.]+(?:;[-#,0.]+)?$/.test(code)) return 'number'
  if (/[$€£¥₹₩₽]/.test(code)) return code.includes('*') ? 'accounting' : 'currency'
  return 'other'
}
