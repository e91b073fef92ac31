// Numbers as a reader needs them who does not see the cell: dates in one form that cannot be misread, percentages as such.

import { formatValue, type FormatSettings } from './format-value'

/** Nothing for a plain number. */
export function toldNumber(value: number, code: string, settings: FormatSettings = {}): string | undefined {
  const bare = code.replaceAll(/"[^"]*"|\\.|\[\$[^\]]*\]|\[(?![hms])[^\]]*\]|General|AM\/PM|A\/P/gi, '')
  if (bare.includes('%')) return `${Number((value * 100).toPrecision(15))}%`
  // Elapsed times are shown as they are.
  if (!/[dmyhs]/i.test(bare) || /\[[hms]/i.test(bare)) return undefined
  const hasTime = /[hs]/i.test(bare) || value % 1 !== 0
  const hasDay = /[dy]/i.test(bare) || /m/i.test(bare.replaceAll(/h+:?m+|m+:?s+/gi, ''))
  return formatValue(value, [hasDay && 'yyyy-mm-dd', hasTime && 'hh:mm:ss'].filter(Boolean).join(' '), settings).replace(
    /(:\d\d):00$/,
    '$1',
  )
}
