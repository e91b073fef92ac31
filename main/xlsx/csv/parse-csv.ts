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
/** So many rows show how a file writes its numbers and dates. */
export const SAMPLE_ROWS = 1_000

/** The first rows, without the blanks that only align their fields. */
export function sampleOf(rows: readonly (readonly string[])[]): string[][] {
  return rows.slice(0, SAMPLE_ROWS).map(fields => fields.map(field => field.trim()))
}

/** Some files name their delimiter in a first line, "sep=;", which belongs to no row. */
export function partCsv(text: string): { delimiter: string; separatorLine: string; content: string } {
  const [separatorLine = '', delimiter] = SEPARATOR_LINE.exec(text) ?? []
  return { delimiter: delimiter ?? sniffDelimiter(text), separatorLine, content: text.slice(separatorLine.length) }
}

/** The one that comes most often in the first lines. Commas within numbers count only where there is no other. */
function sniffDelimiter(text: string): string {
  const counts = DELIMITERS.map(() => 0)
  const lines = text.slice(0, SAMPLE_LENGTH).split(/\r?\n/, SAMPLE_LINES)
  for (const line of lines) {
    let isQuoted = false
    for (const letter of line.replace(DECIMAL_COMMA, '')) {
      if (letter === '"') isQuoted = !isQuoted
      else if (!isQuoted && DELIMITERS.includes(letter)) counts[DELIMITERS.indexOf(letter)]!++
    }
  }
  const most = Math.max(...counts)
  return most === 0 && isOneColumn(lines) ? ';' : DELIMITERS[counts.indexOf(most)]!
}

/** "Total" above "12,50" and "7,25": these commas part no fields, or the heading would have one, too. */
function isOneColumn([heading = '', ...others]: readonly string[]): boolean {
  const commas = others.map(line => line.split(',').length - 1)
  return heading.trim() !== '' && !heading.includes(',') && Math.max(...commas) === 1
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
