// The usual number formats, in the writing of the page's language.

import { getUiLang } from '../../../../common'
import type { Texts } from '../../../../page/strings'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { SheetsKey } from '../../strings'

export interface NamedFormat {
  value: string
  label: string
  code: string
}

/** Before or behind the number, as people write it. Where a language is spoken in several countries, in the one that the program is made for. */
const CURRENCIES: Partial<Record<string, string>> = {
  en: '"$"0',
  ja: '"¥"0',
  zh: '"¥"0',
  'zh-TW': '"NT$"0',
  ko: '"₩"0',
  nl: '"€" 0',
  ru: '0 "₽"',
  hi: '"₹"0',
  th: '"฿"0',
  pl: '0 "zł"',
  he: '0 "₪"',
  id: '"Rp" 0',
  ms: '"RM" 0',
}

/** English is written in many countries, and Portuguese in two. There the system's region tells. */
const OF_REGIONS: Record<string, Partial<Record<string, string>>> = {
  en: {
    GB: '"£"0',
    IN: '"₹"0',
    ZA: '"R"0',
    CH: '"CHF" 0',
    ...Object.fromEntries('AT BE CY DE EE ES FI FR GR HR IE IT LT LU LV MT NL PT SI SK'.split(' ').map(region => [region, '"€"0'])),
  },
  pt: { BR: '"R$" 0' },
}

export function numberFormats({ file }: SheetsEditor, t: Texts<SheetsKey>): NamedFormat[] {
  const lang = getUiLang()
  const amount = OF_REGIONS[lang]?.[file.record.region ?? ''] ?? CURRENCIES[lang] ?? '0 "€"'
  // The sign stands at the edge of the cell, or behind the number; zeros are lines.
  const inColumn = (number: string): string => (amount.startsWith('0') ? `* ${amount}` : amount.replace(/ ?0$/, '* 0')).replace('0', number)
  const [sum, none] = [inColumn('#,##0.00'), inColumn('"-"??')]
  const { shortDateFormat = 'yyyy-mm-dd' } = file.record
  return [
    { value: 'general', label: t('general'), code: 'General' },
    { value: 'number', label: t('number'), code: '#,##0.00' },
    { value: 'currency', label: t('currency'), code: amount.replace('0', '#,##0.00') },
    { value: 'accounting', label: t('accounting'), code: `_-${sum}_-;-${sum}_-;_-${none}_-;_-@_-` },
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
