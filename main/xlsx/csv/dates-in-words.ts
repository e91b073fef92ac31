// Dates in text files whose month has its name, such as "4 jan 2027" and "mar/25", as the dates that they are: so they are sorted by time.
// Their format shows them as the file writes them.

import { formatValue, readValue, type ValueWriting } from '../number-format'

/** As a column writes such dates. */
export interface WordWriting {
  /** The formats of those that were seen. */
  codes: readonly string[]
  writing: ValueWriting
}

const LONGEST = 30
const PARTS = /\d+|\p{L}[\p{L}\p{M}]*/gu

/** By column; undefined where there are none. `writing`: how the user writes. */
export function wordWritingsOf(rows: readonly (readonly string[])[], writing: ValueWriting): (WordWriting | undefined)[] {
  const columns: (WordWriting | undefined)[] = []
  for (const fields of rows) {
    for (const [column, field] of fields.entries()) {
      const codes = columns[column]?.codes ?? []
      if (!mayBeDate(field) || dateInWords(field, { codes, writing })) continue
      const code = possibleCodes(field).find(one => dateInWords(field, { codes: [one], writing }))
      if (code !== undefined) columns[column] = { codes: [...codes, code], writing }
    }
  }
  return columns
}

/** Undefined for what is no date, or would be shown in another way than the file writes it. */
export function dateInWords(field: string, { codes, writing }: WordWriting): { serial: number; format: string } | undefined {
  const found = codes.length > 0 && mayBeDate(field) ? readValue(field, writing) : undefined
  if (found?.kind !== 'month' && found?.kind !== 'date') return undefined
  const format = codes.find(code => formatValue(found.value, code, { locale: writing.locale }) === field)
  return format === undefined ? undefined : { serial: found.value, format }
}

function mayBeDate(field: string): boolean {
  return field.length <= LONGEST && /\d\d$/.test(field) && /\p{L}/u.test(field)
}

/** Any of its words may be the month: "4 de janeiro de 2027". */
function possibleCodes(field: string): string[] {
  const words = (field.match(PARTS) ?? []).filter(part => /\D/.test(part))
  const yearAt = /\d+$/.exec(field)!.index
  return words.flatMap(month =>
    ['mmm', 'mmmm'].flatMap(monthCode =>
      ['d', 'dd'].map(day =>
        field.replaceAll(PARTS, (part, at: number) => {
          if (at === yearAt) return part.length > 2 ? 'yyyy' : 'yy'
          return part === month ? monthCode : /\d/.test(part) ? day : `"${part}"`
        }),
      ),
    ),
  )
}
