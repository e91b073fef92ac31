// New workbooks of one sheet: blank, or from a text of separated fields.

import { CodedError } from '../../../common'
import { ZipArchive } from '../../files/zip'
import { LAST_COLUMN, LAST_ROW } from '../contract'
import { DEFAULT_STYLESHEET_XML, StylesheetEditor, columnToLetters, escapeCellText, newWorkbookParts } from '../package'
import { dateIn, dateWritingsOf, dayAndMonthOf, timeIn, type DateWriting } from './dates'
import { valueWriting } from '../number-format'
import { dateInWords, wordWritingsOf, type WordWriting } from './dates-in-words'
import { numberColumnsOf, numberIn, type FieldNumber, type NumberColumns } from './numbers'
import { SAMPLE_ROWS, parseCsv, partCsv, sampleOf } from './parse-csv'

/** In characters. Longer texts are cut. */
const USUAL_WIDTH = 8
const MOST_WIDTH = 40
/** In files of the user's, which keep no width that he sets: what fits on a page. */
const MOST_WIDTH_IN_FILE = 90
/** Of a column without a width of its own. */
const DEFAULT_WIDTH = 9.140625
/** In units of width, which are rounded down: the last figure of a long account number would be cut off. */
const FIGURE_WIDTH = 1.07
/** What a page has room for between its margins, upright and on its side. */
const PAGE_WIDTH = 94
const LANDSCAPE_WIDTH = 141
/** Smaller letters nobody reads on paper. */
const LEAST_SCALE = 0.5
/** What capitals take beyond the width of a figure. */
const CAPITAL_WIDTH = 0.25
/** Other words may begin with an apostrophe of their own. */
const MARKED_TEXT = /^'\d[\d.,:/-]*$/
/** The format of cells in which all that is written stays a text. */
const TEXT_FORMAT = '@'
const ISO_DATE = 'yyyy-mm-dd'
const DECIMALS = /\.(\d+)$/
/** Of an amount: a bank that writes "750.5" means fifty cents. */
const CENTS = 2
const PLAIN_NUMBERS: NumberColumns = { points: new Set(), commas: new Set(), hasDecimalCommas: false }

export function blankXlsxBuffer(sheetName = 'Sheet1'): Promise<Uint8Array> {
  return xlsxBufferFromRows([], sheetName)
}

/**
 * From text with commas, as the assistant writes it: an apostrophe keeps the number of a clause from becoming another one, "2,3", and dates
 * as 2026-03-31 are shown as the user writes them.
 */
export function sheetCsvToXlsxBuffer(csv: string, sheetName = 'Sheet1', shortDate = ISO_DATE): Promise<Uint8Array> {
  const rows = parseCsv(csv, ',')
  const sample = sampleOf(rows)
  return xlsxBufferFromRows(rows, sheetName, {
    numbers: PLAIN_NUMBERS,
    hasMarkedTexts: true,
    shortDate,
    dates: dateWritingsOf(sample, undefined),
    widths: columnWidths(sample),
  })
}

/**
 * From a text of the user's. `shortDate` is how he writes dates: it tells days from months where the file does not. `locale` names months.
 * `onCut` hears when the text has more rows or columns than a sheet.
 */
export async function csvToXlsxBuffer(
  csv: string,
  sheetName = 'Sheet1',
  shortDate = '',
  locale = 'en',
  onCut: () => void = () => {},
): Promise<Uint8Array> {
  const { delimiter, content } = partCsv(csv)
  const rows = parseCsv(content, delimiter)
  if (rows.length === 0) throw new CodedError('no-rows', 'the text has no rows')
  if (rows.length > LAST_ROW + 1 || rows.some(fields => fields.length > LAST_COLUMN + 1)) onCut()
  const sample = sampleOf(rows)
  // As texts, amounts would add up to nothing, and "1.234" would be a little more than one.
  const numbers = numberColumnsOf(sample, delimiter, locale)
  const dates = dateWritingsOf(sample, numbers.hasDecimalCommas ? 'dmy' : dayAndMonthOf(shortDate))
  const areParted = sample.some(fields => fields.some((field, column) => numberIn(field, column, numbers)?.isParted))
  const words = wordWritingsOf(sample, valueWriting(locale, shortDate))
  const codes = codeColumns(sample, numbers, dates)
  return xlsxBufferFromRows(rows, sheetName, {
    numbers,
    dates,
    words,
    codes,
    areParted,
    widths: columnWidths(sample, numbers, MOST_WIDTH_IN_FILE),
  })
}

/** How the user's own file writes what it holds. */
interface FileWriting {
  numbers: NumberColumns
  /** By column. */
  dates: readonly (DateWriting | undefined)[]
  words?: readonly (WordWriting | undefined)[]
  /** Columns whose digits are no numbers. */
  codes?: ReadonlySet<number>
  /** "'2.3" is a text, as where it is typed. */
  hasMarkedTexts?: true
  /** The format of dates that are written as 2026-03-31. Without it they stay so. */
  shortDate?: string
  /** Thousands in large amounts. */
  areParted?: boolean
  widths: readonly (number | undefined)[]
}

function xlsxBufferFromRows(rows: readonly (readonly string[])[], name: string, writing?: FileWriting): Promise<Uint8Array> {
  const zip = new ZipArchive()
  const {
    dates = [],
    words = [],
    codes = new Set(),
    widths = [],
    numbers = PLAIN_NUMBERS,
    areParted = false,
    shortDate = ISO_DATE,
  } = writing ?? {}
  // No short date of a system: it would show dates in its own order.
  const styles = new StylesheetEditor(DEFAULT_STYLESHEET_XML, '')
  const known = new Map<string, number>()
  const styleOf = (numberFormat: string): number => {
    if (!known.has(numberFormat)) known.set(numberFormat, styles.resolveStyle(0, { numberFormat }))
    return known.get(numberFormat)!
  }
  const attributeOf = (format: string | undefined): string => (format === undefined ? '' : ` s="${styleOf(format)}"`)
  const valueXml = (address: string, value: string | number, format: string | undefined): string =>
    `<c r="${address}"${attributeOf(format)}><v>${value}</v></c>`
  const textXml = (address: string, text: string, numberFormat?: string): string => {
    // In one line, a house number and the code of the town below it would be one number.
    const style = text.includes('\n') ? ` s="${styles.resolveStyle(0, { numberFormat, wrapText: true })}"` : attributeOf(numberFormat)
    return `<c r="${address}"${style} t="inlineStr"><is><t xml:space="preserve">${escapeCellText(text)}</t></is></c>`
  }
  const cellXml = (address: string, field: string, column: number): string => {
    if (writing?.hasMarkedTexts && MARKED_TEXT.test(field)) return textXml(address, field.slice(1))
    if (codes.has(column)) return textXml(address, field, TEXT_FORMAT)
    const value = field.trim()
    const found = numberIn(value, column, numbers)
    if (found) return valueXml(address, found.number, formatOf(found, areParted))
    const date = (dates[column] && dateIn(value, dates[column])) ?? (words[column] && dateInWords(value, words[column])) ?? timeIn(value)
    if (date) return valueXml(address, date.serial, date.format === ISO_DATE ? shortDate : date.format)
    return textXml(address, field)
  }
  const columns = columnsXml(widths, column => (codes.has(column) ? styleOf(TEXT_FORMAT) : undefined))
  const count = Math.max(0, ...rows.slice(0, SAMPLE_ROWS).map(fields => fields.length))
  const page = pageXml(Array.from({ length: Math.min(count, LAST_COLUMN + 1) }, (_, at) => widths[at] ?? DEFAULT_WIDTH))
  const content = page.properties + buildSheetContent(rows, cellXml, columns) + page.setup
  for (const [path, text] of newWorkbookParts([{ name, content }], writing && styles.serialize())) zip.set(path, text)
  return zip.write()
}

/** Shows amounts with all their figures and their currency, as the file does: "1.377,70 €", not "1377,7". Clause 2.10 is not 2.1 either. */
function formatOf({ number, isParted, money, negative, hasPlus, percent }: FieldNumber, areParted: boolean): string | undefined {
  if (percent) return percent
  const decimals = DECIMALS.exec(number)?.[1]!.length ?? 0
  if (decimals !== CENTS && !isParted && !money) return undefined
  const digits = (areParted ? '#,##0' : '0') + (decimals > 0 ? `.${'0'.repeat(Math.max(decimals, CENTS))}` : '')
  const sign = (text: string): string => text && `"${text}"`
  const amount = money ? sign(money[0]) + digits + sign(money[1]) : digits
  if (hasPlus) return `+${amount};-${amount}`
  return negative ? `${amount};${negative[0]}${amount}${negative[1]}` : amount
}

/** Those with "01067" beside "20095": as a number, the second would be none of them, and what is typed below would lose its zeros. */
function codeColumns(
  rows: readonly (readonly string[])[],
  numbers: NumberColumns,
  dates: readonly (DateWriting | undefined)[],
): ReadonlySet<number> {
  const [codes, others] = [new Set<number>(), new Set<number>()]
  for (const fields of rows) {
    for (const [column, field] of fields.slice(0, LAST_COLUMN + 1).entries()) {
      if (/^0\d+$/.test(field)) codes.add(column)
      else if (!/^\d*$/.test(field) && (numberIn(field, column, numbers) || (dates[column] && dateIn(field, dates[column]))))
        others.add(column)
    }
  }
  return new Set([...codes].filter(column => !others.has(column)))
}

/** A text needs no width where nothing stands behind it, but numbers and dates do. */
function columnWidths(rows: readonly (readonly string[])[], numbers = PLAIN_NUMBERS, most = MOST_WIDTH): (number | undefined)[] {
  const widths: number[] = []
  for (const fields of rows) {
    for (const [column, field] of fields.slice(0, LAST_COLUMN + 1).entries()) {
      const isNumber = /^[-\d.,/:]+(?:[ T][\d:]+)?$/.test(field) || numberIn(field, column, numbers) !== undefined
      if (!isNumber && !fields[column + 1]) continue
      const width = isNumber ? field.length * FIGURE_WIDTH : field.length + CAPITAL_WIDTH * (field.match(/\p{Lu}/gu)?.length ?? 0)
      widths[column] = Math.max(widths[column] ?? 0, Math.ceil(width))
    }
  }
  return Array.from(widths, width => (width > USUAL_WIDTH ? Math.min(width + 1, most) : undefined))
}

function columnsXml(widths: readonly (number | undefined)[], styleOf: (column: number) => number | undefined): string {
  const columns = Array.from(widths, (width, column) => {
    const style = styleOf(column)
    if (width === undefined && style === undefined) return ''
    const size = width === undefined ? ` width="${DEFAULT_WIDTH}"` : ` width="${width}" bestFit="1" customWidth="1"`
    return `<col min="${column + 1}" max="${column + 1}"${size}${style === undefined ? '' : ` style="${style}"`}/>`
  })
  return columns.some(Boolean) ? `<cols>${columns.join('')}</cols>` : ''
}

/** Wide tables are printed on their side, and as small as it takes: nobody can set that in a text file. */
function pageXml(widths: readonly number[]): { properties: string; setup: string } {
  const width = widths.reduce((sum, one) => sum + one, 0)
  if (width <= PAGE_WIDTH) return { properties: '', setup: '' }
  const across = Math.ceil((width * LEAST_SCALE) / LANDSCAPE_WIDTH)
  return {
    properties: '<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>',
    setup: `<pageSetup orientation="landscape" fitToWidth="${across}" fitToHeight="0"/>`,
  }
}

/** What lies beyond the last row and column of a sheet is left out. */
function buildSheetContent(
  rows: readonly (readonly string[])[],
  cellXml: (address: string, field: string, column: number) => string,
  columns: string,
): string {
  const letters: string[] = []
  const rowTexts: string[] = []
  for (const [row, fields] of rows.slice(0, LAST_ROW + 1).entries()) {
    const cells: string[] = []
    for (const [column, field] of fields.slice(0, LAST_COLUMN + 1).entries()) {
      if (field === '') continue
      cells.push(cellXml(`${(letters[column] ??= columnToLetters(column))}${row + 1}`, field, column))
    }
    // At once: a sum of pieces would keep each of them in memory.
    if (cells.length > 0) rowTexts.push([`<row r="${row + 1}">`, ...cells, '</row>'].join(''))
  }
  const dimension = `A1:${columnToLetters(Math.max(letters.length - 1, 0))}${Math.min(Math.max(rows.length, 1), LAST_ROW + 1)}`
  return `<dimension ref="${dimension}"/>${columns}<sheetData>${rowTexts.join('')}</sheetData>`
}
