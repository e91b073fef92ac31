// A text of separated fields, as rows of texts.

export interface CsvRow {
  /** As they stand in the file, with their quotes. */
  fields: string[]
  /** Empty at the end of a file that does not end with one. */
  lineEnd: string
}

const DELIMITERS = [',', ';', '\t']
/** In capitals and quotes as well. */
const SEPARATOR_LINE = /^"?sep=([^"\r\n])"?(?:\r\n|\r|\n|$)/i
/** In most of Europe and South America. */
const DECIMAL_COMMA = /(?<=\d),(?=\d)/g
const SAMPLE_LENGTH = 65_536
const SAMPLE_LINES = 20
const WHOLE_NUMBER_DIGITS = 15
const NUMBER_WITH_COMMA = /^-?(?:0|[1-9]\d*|[1-9]\d{0,2}(?:\.\d{3})+),\d+$/
const GROUPED_NUMBER = /^-?[1-9]\d{0,2}(?:\.\d{3})+$/
/** As banks write it in English, also in files of other countries. No other way of writing numbers has both signs in this order. */
const ENGLISH_AMOUNT = /^-?[1-9]\d{0,2}(?:,\d{3})+\.\d+$/
/** So many rows show how a file writes its numbers and dates. */
export const SAMPLE_ROWS = 1_000

/** Some files name their delimiter in a first line, "sep=;", which belongs to no row. */
export function partCsv(text: string): { delimiter: string; separatorLine: string; content: string } {
  const [separatorLine = '', delimiter] = SEPARATOR_LINE.exec(text) ?? []
  return { delimiter: delimiter ?? sniffDelimiter(text), separatorLine, content: text.slice(separatorLine.length) }
}

/** The one that comes most often in the first lines. Commas within numbers count only where there is no other. */
function sniffDelimiter(text: string): string {
  const counts = DELIMITERS.map(() => 0)
  for (const line of text.slice(0, SAMPLE_LENGTH).split(/\r?\n/, SAMPLE_LINES)) {
    let isQuoted = false
    for (const letter of line.replace(DECIMAL_COMMA, '')) {
      if (letter === '"') isQuoted = !isQuoted
      else if (!isQuoted && DELIMITERS.includes(letter)) counts[DELIMITERS.indexOf(letter)]!++
    }
  }
  return DELIMITERS[counts.indexOf(Math.max(...counts))]!
}

/** Rows at the end that hold nothing are left out. */
export function parseCsv(text: string, delimiter: string): string[][] {
  const rows = splitCsv(text, delimiter).map(({ fields }) => fields.map(fieldText))
  while (rows.at(-1)?.every(field => field === '')) rows.pop()
  return rows
}

/** Joined again, the rows are the text. */
export function splitCsv(text: string, delimiter: string): CsvRow[] {
  const rows: CsvRow[] = []
  let fields: string[] = []
  for (let from = 0; from < text.length || fields.length > 0;) {
    const to = fieldEnd(text, from, delimiter)
    fields.push(text.slice(from, to))
    from = to + 1
    if (text[to] === delimiter) continue
    const lineEnd = text.startsWith('\r\n', to) ? '\r\n' : (text[to] ?? '')
    rows.push({ fields, lineEnd })
    fields = []
    from = to + lineEnd.length
  }
  return rows
}

/** A quote counts at the beginning of a field only; the field may go on after the closing one. */
function fieldEnd(text: string, from: number, delimiter: string): number {
  let to = from
  if (text[from] === '"') {
    to = text.indexOf('"', from + 1)
    while (to >= 0 && text[to + 1] === '"') to = text.indexOf('"', to + 2)
    if (to < 0) return text.length
  }
  const stop = delimiter.charCodeAt(0)
  for (; to < text.length; to++) {
    const code = text.charCodeAt(to)
    if (code === stop || code === 10 || code === 13) break
  }
  return to
}

/** What the field says. */
export function fieldText(field: string): string {
  if (!field.startsWith('"')) return field
  const [quoted, text] = /^"((?:[^"]+|"")*)"?/.exec(field)!
  return text!.replaceAll('""', '"') + field.slice(quoted.length)
}

/**
 * Written as a program writes numbers: "007", "+1" and "1.234,50" are texts, and so are the long numbers of accounts and cases, which
 * would lose digits.
 */
export function isNumericCell(field: string): boolean {
  const match = /^-?(0|[1-9]\d*)(?:\.\d+)?(?:[eE][+-]?\d+)?$/.exec(field)
  return match !== null && match[1]!.length <= WHOLE_NUMBER_DIGITS && Number.isFinite(Number(field))
}

/** The columns of these first rows that write numbers as in most of Europe: "1.234,50". */
export function columnsWithDecimalCommas(sample: readonly (readonly string[])[], delimiter: string): ReadonlySet<number> {
  const columns = new Set<number>()
  if (delimiter === ',') return columns
  for (const fields of sample) for (const [column, field] of fields.entries()) if (NUMBER_WITH_COMMA.test(field)) columns.add(column)
  return columns
}

/** "1.234,50", in a column that writes numbers so. */
export function isGrouped(field: string): boolean {
  return field.includes('.') && (NUMBER_WITH_COMMA.test(field) || GROUPED_NUMBER.test(field))
}

/** "1,234.50". */
export function isEnglishAmount(field: string): boolean {
  return ENGLISH_AMOUNT.test(field)
}

/**
 * As a program writes numbers; undefined for a text. `withCommas` are the columns with decimal commas. Where there are some, points in
 * the others part neither thousands nor decimals: there stand tax numbers, telephones and articles.
 */
export function numberIn(field: string, column: number, withCommas: ReadonlySet<number>): string | undefined {
  const isEuropean = withCommas.has(column)
  if (!isEuropean && withCommas.size > 0 && field.includes('.')) return undefined
  const isWritten = isEuropean && (NUMBER_WITH_COMMA.test(field) || GROUPED_NUMBER.test(field))
  const plain = isEnglishAmount(field) ? field.replaceAll(',', '') : field
  const number = isWritten ? field.replaceAll('.', '').replace(',', '.') : plain
  return isNumericCell(number) ? number : undefined
}
