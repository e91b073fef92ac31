// The usual number formats, in the writing of the page's language.

import { getUiLang } from '../../../../common'
import { formatAsWritten, formatInEnglish, usualMoney } from '../../../../main/xlsx/number-format'
import type { Texts } from '../../../../page/strings'
import type { SheetsEditor } from '../../editor/sheets-editor'
import type { SheetsKey } from '../../strings'

export interface NamedFormat {
  value: string
  label: string
  code: string
}

export function numberFormats({ file }: SheetsEditor, t: Texts<SheetsKey>): NamedFormat[] {
  const amount = usualMoney(getUiLang(), file.record.region)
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

/** The code of a format that the user has typed in the writing of his language: "dd/mm/aaaa", "#.##0,00 €". */
export function typedFormat(text: string): string {
  return formatInEnglish(text.trim(), getUiLang())
}

/** As he would type it. */
export function shownFormat(code: string): string {
  return formatAsWritten(code, getUiLang())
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
