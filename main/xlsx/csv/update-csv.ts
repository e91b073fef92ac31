// A text file with the changes of its sheet. What no change touches stays as the file has it, with its quotes, its zeros at the end and
// its line ends.

import { normalizeLang, numberSeparators } from '../../../common'
import type { CellArea, CellScalar } from '../contract'
import { isShifting, movePosition, toSheetShifts, type Shift, type StructuralOp } from '../package'
import { formatValue } from '../number-format'
import { decodeCsvBuffer, encodeCsv } from './charset'
import { dateFormatOf, dateWritingsOf, isDate, timeFormatOf } from './dates'
import { isNumericCell, numberColumnsOf, numberIn } from './numbers'
import { SAMPLE_ROWS, fieldText, parseCsv, partCsv, sampleOf, splitCsv, type CsvRow } from './parse-csv'

const WITH_POINT = /^\D*\d+\.\d+\D*$/

interface ChangedCell {
  row: number
  column: number
  isText: boolean
  /** What a cell holds that shows a number, a date or a time. */
  number?: number
}

/** What was done to the sheet since the file was written. Cells and fills count after `ops`. */
export interface CsvChanges {
  ops: readonly StructuralOp[]
  cells: readonly ChangedCell[]
  fills: readonly (CellArea & { value?: CellScalar })[]
  /** Counted in the sheet as the file has it. Their results may differ by now. */
  formulas: readonly Result[]
  /** What formulas have that are new, or give something new. */
  results: readonly Result[]
}

interface Result {
  row: number
  column: number
  value?: CellScalar
}

/** The fields of a row. Those without a text of their own are taken from the sheet, in the way of what it shows there. */
interface Row {
  fields: (string | CellKind | undefined)[]
  lineEnd?: string
}

type CellKind = Pick<ChangedCell, 'isText' | 'number'>

/** `sheet` is the whole sheet as pages write it: with commas between the fields, and with points in numbers. `locale`: as when it was opened. */
export function updateCsv(file: Uint8Array, sheet: string, changes: CsvChanges, preferredCharset?: string, locale = 'en'): Uint8Array {
  const values = parseCsv(sheet, ',')
  const { writing, delimiter, separatorLine, stored } = readStored(file, values, preferredCharset, locale)
  const write = fieldWriter(stored, delimiter, locale, changes)

  const rows = moveCells(stored, changes)
  const width = rows.find(row => row !== undefined)?.fields.length ?? 0
  const rowAt = (row: number): Row => (rows[row] ??= { fields: Array<undefined>(width).fill(undefined) })
  for (const { row, column, ...kind } of changes.cells) rowAt(row).fields[column] = write(values[row]?.[column] ?? '', column, kind)
  for (const { row, column, value } of changes.results)
    rowAt(row).fields[column] = write(values[row]?.[column] ?? '', column, kindOf(value))
  for (const { startRow, endRow, startColumn, endColumn, value } of changes.fills) {
    const kind = { ...kindOf(value), isText: false }
    for (let row = startRow; row <= endRow; row++) {
      for (let column = startColumn; column <= endColumn; column++)
        rowAt(row).fields[column] = write(values[row]?.[column] ?? '', column, kind)
    }
  }

  // What was entered beyond the last column, and taken back, leaves no field there.
  rows.forEach(({ fields }) => {
    while (fields.length > width && !fields.at(-1)) fields.pop()
  })
  const usualEnd = stored[0]?.lineEnd || '\r\n'
  const lastEnd = stored.at(-1)?.lineEnd === '' ? '' : usualEnd
  const texts = Array.from(rows, (_, row) =>
    Array.from(rowAt(row).fields, (field, column) =>
      typeof field === 'string' ? field : write(values[row]?.[column] ?? '', column, field),
    ),
  )
  // Rows that were emptied at the end are no rows any more.
  const changed = new Set(changes.cells.map(({ row }) => row))
  while (texts.length > 1 && changed.has(texts.length - 1) && texts.at(-1)!.every(text => text === '')) texts.pop()
  const lines = texts.map((fields, row) => fields.join(delimiter) + (row === texts.length - 1 ? lastEnd : rowAt(row).lineEnd || usualEnd))
  return encodeCsv(separatorLine + lines.join(''), writing)
}

/** Another sheet, in the way of the file: with its separator, its decimal sign and its letters. `sheet` is as for `updateCsv`. */
export function rewriteCsv(file: Uint8Array, sheet: string, preferredCharset?: string, locale = 'en'): Uint8Array {
  const values = parseCsv(sheet, ',')
  const { writing, delimiter, separatorLine, stored } = readStored(file, values, preferredCharset, locale)
  const write = fieldWriter(stored, delimiter, locale, { ops: [] })
  const lineEnd = stored[0]?.lineEnd || '\r\n'
  const lines = values.map(fields => fields.map(field => write(field)).join(delimiter) + lineEnd)
  return encodeCsv(separatorLine + lines.join(''), writing)
}

/** `values` are those that it gets. */
function readStored(file: Uint8Array, values: readonly (readonly string[])[], preferredCharset: string | undefined, locale: string) {
  const { text, ...writing } = decodeCsvBuffer(file, preferredCharset)
  const { delimiter: found, separatorLine, content } = partCsv(text)
  // A single column has none yet: the second one comes behind that of the user's other programs.
  const isNew = separatorLine === '' && !content.includes(found) && values.some(({ length }) => length > 1)
  const delimiter = isNew && numberSeparators(normalizeLang(locale)).decimal === ',' ? ';' : found
  return { writing, delimiter, separatorLine, stored: splitCsv(content, delimiter) }
}

function moveCells(stored: readonly CsvRow[], { ops, formulas }: CsvChanges): Row[] {
  const shifts = toSheetShifts(ops.filter(isShifting))
  const rows: Row[] = stored.map(({ fields, lineEnd }) => ({ fields, lineEnd }))
  for (const { row, column, value } of formulas) if (rows[row]) rows[row].fields[column] = kindOf(value)
  if (shifts.column.length > 0) for (const row of rows) row.fields = moved(row.fields, shifts.column)
  return shifts.row.length > 0 ? moved(rows, shifts.row) : rows
}

function kindOf(value: CellScalar | undefined): CellKind {
  return { isText: typeof value === 'string', ...(typeof value === 'number' && { number: value }) }
}

function moved<Item>(items: readonly Item[], shifts: readonly Shift[]): Item[] {
  const result: Item[] = []
  for (const [from, item] of items.entries()) {
    const to = movePosition(from, shifts)
    if (to !== null) result[to] = item
  }
  return result
}

/** In the way of the file's own columns, wherever they are by now; without a column, in that of most. */
function fieldWriter(
  stored: readonly CsvRow[],
  delimiter: string,
  locale: string,
  { ops }: Pick<CsvChanges, 'ops'>,
): (value: string, column?: number, kind?: CellKind) => string {
  const sample = sampleOf(stored.slice(0, SAMPLE_ROWS).map(({ fields }) => fields.map(fieldText)))
  const numbers = numberColumnsOf(sample, delimiter, locale)
  const width = sample.reduce((most, { length }) => Math.max(most, length), 0)
  const hasPoints = numbers.commas.size > 0 || sample.some(fields => fields.some(field => WITH_POINT.test(field)))
  // Where the file has no decimals yet, it gets the user's, unless commas part its fields.
  const isOpen = !hasPoints && delimiter !== ','
  const hasCommas = numbers.hasDecimalCommas || (isOpen && numberSeparators(normalizeLang(locale)).decimal === ',')
  const isParted = sample.some(fields => fields.some((field, column) => numberIn(field, column, numbers)?.isParted))
  const own = Array.from({ length: width }, (_, column): boolean | undefined =>
    numbers.points.has(column) ? true : numbers.commas.has(column) ? false : undefined,
  )
  const shifts = toSheetShifts(ops.filter(isShifting)).column
  const isEuropean = moved(own, shifts)
  // Whoever reads the file takes the days and months of all its dates in the same order, which may not be the user's.
  const dates = dateWritingsOf(sample, numbers.hasDecimalCommas ? 'dmy' : undefined)
  const usualDate = dates.find(Boolean)
  const dateOf = moved(
    Array.from({ length: width }, (_, column) => dates[column]),
    shifts,
  )
  const percentages = moved(
    Array.from({ length: width }, (_, column) => {
      const found = sample.flatMap(fields => numberIn(fields[column] ?? '', column, numbers) ?? [])
      return found.length > 0 && found.every(({ percent }) => percent) ? /\s?%/.exec(found[0]!.percent!)![0] : undefined
    }),
    shifts,
  )
  const numberText = (value: string, column: number): string => {
    const percent = percentages[column]
    return percent ? plainText(String(Number((Number(value) * 100).toPrecision(15))), column) + percent : plainText(value, column)
  }
  const plainText = (value: string, column: number): string => {
    const [point, comma] = (isEuropean[column] ?? hasCommas) ? [',', '.'] : ['.', ',']
    const [whole = '', ...decimals] = value.split('.')
    return [isParted && decimals.length > 0 ? whole.replaceAll(/(?<=\d)(?=(?:\d{3})+$)/g, comma) : whole, ...decimals].join(point)
  }
  const inFile = (value: string, column: number, number: number | undefined): string => {
    if (isNumericCell(value)) return numberText(value, column)
    const date = dateOf[column] ?? usualDate
    return date && number !== undefined && isDate(value) ? formatValue(number, dateFormatOf(date) + timeFormatOf(value)) : value
  }
  return (value, column = -1, { isText, number } = { isText: false }) => {
    const text = isText ? value : inFile(value, column, number)
    return text.includes(delimiter) || /["\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text
  }
}
