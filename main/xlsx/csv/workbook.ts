// New workbooks of one sheet: blank, or from a text of separated fields.

import { ZipArchive } from '../../files/zip'
import { LAST_COLUMN, LAST_ROW } from '../contract'
import { columnToLetters, escapeCellText, newWorkbookParts } from '../package'
import { hasDecimalCommas, isNumericCell, parseCsv, sniffDelimiter, withDecimalPoint } from './parse-csv'

export function blankXlsxBuffer(sheetName = 'Sheet1'): Promise<Uint8Array> {
  return xlsxBufferFromRows([], sheetName)
}

/** From text with commas, as pages write it. */
export function sheetCsvToXlsxBuffer(csv: string, sheetName = 'Sheet1'): Promise<Uint8Array> {
  return xlsxBufferFromRows(parseCsv(csv, ','), sheetName)
}

/** From a text of the user's. */
export async function csvToXlsxBuffer(csv: string, sheetName = 'Sheet1'): Promise<Uint8Array> {
  const delimiter = sniffDelimiter(csv)
  const rows = parseCsv(csv, delimiter)
  if (rows.length === 0) throw new Error('The CSV file has no data rows.')
  // As texts, amounts would add up to nothing, and "1.234" would be a little more than one.
  const isEuropean = hasDecimalCommas(rows, delimiter)
  return xlsxBufferFromRows(isEuropean ? rows.map(fields => fields.map(withDecimalPoint)) : rows, sheetName)
}

function xlsxBufferFromRows(rows: readonly (readonly string[])[], name: string): Promise<Uint8Array> {
  const zip = new ZipArchive()
  for (const [path, text] of newWorkbookParts([{ name, content: buildSheetContent(rows) }])) zip.set(path, text)
  return zip.write()
}

/** What lies beyond the last row and column of a sheet is left out. */
function buildSheetContent(rows: readonly (readonly string[])[]): string {
  const letters: string[] = []
  const rowTexts: string[] = []
  for (const [row, fields] of rows.slice(0, LAST_ROW + 1).entries()) {
    let cells = ''
    for (const [column, field] of fields.slice(0, LAST_COLUMN + 1).entries()) {
      if (field === '') continue
      const address = `${(letters[column] ??= columnToLetters(column))}${row + 1}`
      cells += isNumericCell(field)
        ? `<c r="${address}"><v>${field}</v></c>`
        : `<c r="${address}" t="inlineStr"><is><t xml:space="preserve">${escapeCellText(field)}</t></is></c>`
    }
    if (cells) rowTexts.push(`<row r="${row + 1}">${cells}</row>`)
  }
  const dimension = `A1:${columnToLetters(Math.max(letters.length - 1, 0))}${Math.min(Math.max(rows.length, 1), LAST_ROW + 1)}`
  return `<dimension ref="${dimension}"/><sheetData>${rowTexts.join('')}</sheetData>`
}
