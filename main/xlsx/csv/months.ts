// Months in text files, such as "mar/25", as the dates that they are: so they are sorted by time. Their format shows them as the file
// writes them.

import { formatValue, readValue, type ValueWriting } from '../number-format'

/** As a column writes its months. */
export interface MonthWriting {
  code: string
  writing: ValueWriting
}

const MONTH = /^(?:\p{L}[\p{L}\p{M}.]*)([^\p{L}\d].*?|)(\d{4}|\d{2})$/u

/** By column; undefined where there are none. `writing`: how the user writes. */
export function monthWritingsOf(rows: readonly (readonly string[])[], writing: ValueWriting): (MonthWriting | undefined)[] {
  const columns: (MonthWriting | undefined)[] = []
  for (const fields of rows) for (const [column, field] of fields.entries()) columns[column] ??= writingOf(field, writing)
  return columns
}

/** Undefined for what is no month, or would be shown in another way than the file writes it. */
export function serialOfMonth(field: string, { code, writing }: MonthWriting): number | undefined {
  const found = MONTH.test(field) ? readValue(field, writing) : undefined
  return found?.kind === 'month' && formatValue(found.value, code, { locale: writing.locale }) === field ? found.value : undefined
}

function writingOf(field: string, writing: ValueWriting): MonthWriting | undefined {
  const [, between, year] = MONTH.exec(field) ?? []
  if (between === undefined || year === undefined) return undefined
  const quoted = between.replaceAll(/\p{L}+/gu, word => `"${word}"`)
  const possible = ['mmm', 'mmmm'].map(month => ({ code: `${month}${quoted}${year.length > 2 ? 'yyyy' : 'yy'}`, writing }))
  return possible.find(one => serialOfMonth(field, one) !== undefined)
}
