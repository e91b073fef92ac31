// What a cell says to a model: as it may write it back, in the same form.

import { formatValue, type FormatSettings } from '../../../main/xlsx/number-format'
import type { Cell } from '../book/book'
import { showsTime } from '../book/styles'
import { plainText } from '../saving/sheet-text'

const DAY = /[dy]/i
const TIME = /[hs]/i

/** Dates as 2026-03-31 whatever the cell's own format, which leaves open what is the day. */
export function toldCell(cell: Cell, settings: FormatSettings): string {
  const { value, style } = cell
  const code = (style.numberFormat ?? '').replaceAll(/"[^"]*"|\\.|\[\$[^\]]*\]/g, '')
  if (typeof value !== 'number' || !showsTime(code) || /\[[hms]/i.test(code)) return plainText(cell, settings)
  const hasTime = TIME.test(code) || value % 1 !== 0
  const hasDay = DAY.test(code) || /m/i.test(code.replaceAll(/h+:?m+|m+:?s+/gi, ''))
  return formatValue(value, [hasDay && 'yyyy-mm-dd', hasTime && 'hh:mm:ss'].filter(Boolean).join(' '), settings).replace(/:00$/, '')
}
