// A sheet as CSV, for new text files and for the assistant. One that was opened keeps its own separators (`main/xlsx/csv/update-csv.ts`).

import type { CellScalar } from '../../../main/xlsx/contract'
import { formatValue, type FormatSettings } from '../../../main/xlsx/number-format'
import type { CellsOfRow } from '../book/read-cells'
import { showsTime } from '../book/styles'

const AMOUNT = /^\+?[#,0]*0\.(0+)(?:;.*)?$/

/** Fields that are separated by commas; where people write decimal commas, by semicolons, as their other programs expect it. */
export async function csvText<Read extends Formatted>(
  rows: AsyncIterable<CellsOfRow<Read>>,
  settings: FormatSettings = {},
  textOf: (cell: Read, settings: FormatSettings) => string = plainText,
): Promise<string> {
  const separator = settings.separators?.decimal === ',' ? ';' : ','
  const lines: string[] = []
  for await (const { row, cells } of rows) {
    while (lines.length < row) lines.push('')
    const fields: string[] = []
    for (const { column, cell } of cells) fields[column] = quoted(textOf(cell, settings), separator)
    lines.push(Array.from(fields, field => field ?? '').join(separator))
  }
  while (lines.length > 0 && /^[,;]*$/.test(lines.at(-1)!)) lines.pop()
  return lines.map(line => `${line}\n`).join('')
}

/** A value with its number format. */
export interface Formatted {
  value: CellScalar
  style: { numberFormat?: string }
}

/** Numbers as in formulas, but amounts with the zeros at their end; dates and the like as they are shown. */
export function plainText({ value, style }: Formatted, settings: FormatSettings): string {
  const isPlainNumber = typeof value === 'number' && !showsTime(style.numberFormat ?? '')
  return isPlainNumber
    ? numberText(value, style.numberFormat ?? '').replace('.', settings.separators?.decimal ?? '.')
    : formatValue(value, typeof value === 'number' ? style.numberFormat : undefined, settings)
}

function numberText(value: number, numberFormat: string): string {
  // 410 × 0.12 is 49.2, and not 49.199999999999996.
  const exact = Number.isInteger(value) ? value : Number(value.toPrecision(15))
  const amount = exact.toFixed(AMOUNT.exec(numberFormat)?.[1]!.length ?? 0)
  return Number(amount) === exact ? amount : String(exact)
}

function quoted(field: string, separator: string): string {
  return field.includes(separator) || /["\r\n]/.test(field) ? `"${field.replaceAll('"', '""')}"` : field
}
