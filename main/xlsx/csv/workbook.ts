// New workbooks of one sheet: blank, or from a text of separated fields.

import { ZipArchive } from '../../files/zip'
import {
  CONTENT_TYPES_PATH,
  R_NS,
  SHEET_NS,
  XML_DECLARATION,
  contentTypesXml,
  relationshipsXml,
  relsPathFor,
} from '../../office-graphics/package'
import { escapeXmlAttr } from '../../office-graphics/xml'
import { LAST_COLUMN, LAST_ROW } from '../contract'
import { WORKBOOK_PATH, columnToLetters, escapeCellText } from '../package'
import { isNumericCell, parseCsv } from './parse-csv'

const DECLARATION = `${XML_DECLARATION}\n`
const SHEET_PATH = 'xl/worksheets/sheet1.xml'
const CONTENT = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

export function blankXlsxBuffer(sheetName = 'Sheet1'): Promise<Uint8Array> {
  return xlsxBufferFromRows([], sheetName)
}

/** From text with commas, as pages write it. */
export function sheetCsvToXlsxBuffer(csv: string, sheetName = 'Sheet1'): Promise<Uint8Array> {
  return xlsxBufferFromRows(parseCsv(csv, ','), sheetName)
}

/** From a text of the user's. */
export async function csvToXlsxBuffer(csv: string, sheetName = 'Sheet1'): Promise<Uint8Array> {
  const rows = parseCsv(csv)
  if (rows.length === 0) throw new Error('The CSV file has no data rows.')
  return xlsxBufferFromRows(rows, sheetName)
}

function xlsxBufferFromRows(rows: readonly (readonly string[])[], sheetName: string): Promise<Uint8Array> {
  const zip = new ZipArchive()
  zip.set(
    CONTENT_TYPES_PATH,
    DECLARATION + contentTypesXml({ [WORKBOOK_PATH]: `${CONTENT}.sheet.main+xml`, [SHEET_PATH]: `${CONTENT}.worksheet+xml` }),
  )
  zip.set('_rels/.rels', DECLARATION + relationshipsXml([{ id: 'rId1', kind: 'officeDocument', target: WORKBOOK_PATH }]))
  const sheet = `<sheet name="${escapeXmlAttr(sheetName)}" sheetId="1" r:id="rId1"/>`
  zip.set(WORKBOOK_PATH, `${DECLARATION}<workbook xmlns="${SHEET_NS}" xmlns:r="${R_NS}"><sheets>${sheet}</sheets></workbook>`)
  zip.set(relsPathFor(WORKBOOK_PATH), DECLARATION + relationshipsXml([{ id: 'rId1', kind: 'worksheet', target: 'worksheets/sheet1.xml' }]))
  zip.set(SHEET_PATH, buildWorksheetXml(rows))
  return zip.write()
}

/** What lies beyond the last row and column of a sheet is left out. */
function buildWorksheetXml(rows: readonly (readonly string[])[]): string {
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
  return `${DECLARATION}<worksheet xmlns="${SHEET_NS}"><dimension ref="${dimension}"/><sheetData>${rowTexts.join('')}</sheetData></worksheet>`
}
