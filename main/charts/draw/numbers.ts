// Numbers as charts write them.

import { getUiLang, htmlLang, numberSeparators } from '../../../common'
import { formatValue } from '../../xlsx/number-format'
import type { ChartModel } from '../model'
import { round12 } from './ticks'

/** Whole digits, decimals, percent. */
const SIMPLE_FORMAT = /^([#,0]*0)(?:\.(0+))?(%)?$/
const MOST_DECIMALS = 100
const THOUSANDS = /\B(?=(?:\d{3})+(?!\d))/g

/** Without a format, no program groups the digits. */
export function fmtNum(value: number): string {
  return local(String(value + 0))
}

/** As cells show it. */
export function fmtDataLabel(value: number, code = ''): string {
  const [isSimple, digits = '', decimals = '', percent = ''] = SIMPLE_FORMAT.exec(code.trim()) ?? []
  if (isSimple === undefined) {
    if (code === '' || code === 'General') return fmtNum(round12(value))
    return formatValue(value, code, { locale: htmlLang(getUiLang()), separators: numberSeparators() }).trim()
  }
  const text = (percent ? value * 100 : value).toFixed(Math.min(decimals.length, MOST_DECIMALS))
  const [whole = '', rest] = text.split('.')
  const grouped = digits.includes(',') ? whole.replace(THOUSANDS, ',') : whole
  return local(rest === undefined ? grouped : `${grouped}.${rest}`) + percent
}

/** From the English writing. */
function local(number: string): string {
  const { decimal, group } = numberSeparators()
  return number.replaceAll(/[.,]/g, sign => (sign === '.' ? decimal : group))
}

/** With the names of the series and the category, where the chart shows them; or what somebody has written there. */
export function composeDataLabel(model: ChartModel, series: number, category: number, value: string): string {
  const typed = model.series[series]?.pointLabels?.[category]
  if (typed) return typed
  const parts = [
    model.dataLabelSerName && model.series[series]?.name,
    model.dataLabelCatName && model.categories[category],
    !model.dataLabelNoValue && value,
  ]
  return parts.filter(part => part).join(', ')
}
