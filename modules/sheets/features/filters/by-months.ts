// Long lists of days, as their months.

import { formatValue, readValue, type FormatSettings, type ValueWriting } from '../../../../main/xlsx/number-format'

/** Days as cells show them. What is no date stands for itself. */
export function byMonths(days: readonly string[], writing: ValueWriting, format: FormatSettings): Map<string, string[]> {
  const months = new Map<string, string[]>()
  for (const day of days) {
    const found = readValue(day, writing)
    const month = found?.kind === 'date' || found?.kind === 'month' ? formatValue(found.value, 'mmmm yyyy', format) : day
    const known = months.get(month)
    if (known) known.push(day)
    else months.set(month, [day])
  }
  return months
}
