// The workbook inside a new chart: one sheet with the categories in column A and a column for each series.

import { ZipArchive } from '../../files/zip'
import { toBase64 } from '../base64'
import { escapeXmlText } from '../xml'
import type { ChartSeries } from './chart-model'
import { XML_DECL, xlsxColLetter } from './write-chart'

const SHEET_NAMESPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const SHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

const FIXED_PARTS = {
  '[Content_Types].xml':
    `<Types xmlns="${PACKAGE}/content-types">` +
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
    '<Default Extension="xml" ContentType="application/xml"/>' +
    `<Override PartName="/xl/workbook.xml" ContentType="${SHEET_TYPE}.sheet.main+xml"/>` +
    `<Override PartName="/xl/worksheets/sheet1.xml" ContentType="${SHEET_TYPE}.worksheet+xml"/>` +
    `<Override PartName="/xl/sharedStrings.xml" ContentType="${SHEET_TYPE}.sharedStrings+xml"/></Types>`,
  '_rels/.rels': relationshipsXml(['officeDocument', 'xl/workbook.xml']),
  'xl/workbook.xml':
    `<workbook xmlns="${SHEET_NAMESPACE}" xmlns:r="${RELATIONSHIPS}">` +
    '<sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>',
  'xl/_rels/workbook.xml.rels': relationshipsXml(['worksheet', 'worksheets/sheet1.xml'], ['sharedStrings', 'sharedStrings.xml']),
}

export async function buildChartWorkbookXlsxBase64(categories: readonly string[], series: readonly ChartSeries[]): Promise<string> {
  const strings = new SharedStrings()
  // The texts enter the table in reading order: the empty corner, the names, then the categories.
  const names = ['', ...series.map(({ name = '' }) => name)]
  const head = names.map((name, column) => textCell(column, 1, strings.indexOf(name))).join('')
  const rows = categories.map((category, index) => {
    const row = index + 2
    const numbers = series.map(({ values }, column) => {
      const value = values[index] ?? null
      return value === null ? '' : `<c r="${xlsxColLetter(column + 1)}${row}"><v>${value}</v></c>`
    })
    return `<row r="${row}">${textCell(0, row, strings.indexOf(category))}${numbers.join('')}</row>`
  })

  const archive = new ZipArchive()
  for (const [path, xml] of Object.entries({
    ...FIXED_PARTS,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${SHEET_NAMESPACE}"><sheetData><row r="1">${head}</row>${rows.join('')}</sheetData></worksheet>`,
    'xl/sharedStrings.xml': strings.toXml(),
  }))
    archive.set(path, XML_DECL + xml)
  return toBase64(await archive.write(6))
}

class SharedStrings {
  readonly #indexes = new Map<string, number>()

  indexOf(text: string): number {
    const index = this.#indexes.get(text) ?? this.#indexes.size
    this.#indexes.set(text, index)
    return index
  }

  toXml(): string {
    const items = Array.from(this.#indexes.keys(), text => `<si><t>${escapeXmlText(text)}</t></si>`)
    return `<sst xmlns="${SHEET_NAMESPACE}" count="${items.length}" uniqueCount="${items.length}">${items.join('')}</sst>`
  }
}

function textCell(column: number, row: number, index: number): string {
  return `<c r="${xlsxColLetter(column)}${row}" t="s"><v>${index}</v></c>`
}

function relationshipsXml(...targets: readonly (readonly [type: string, target: string])[]): string {
  const items = targets.map(
    ([type, target], index) => `<Relationship Id="rId${index + 1}" Type="${RELATIONSHIPS}/${type}" Target="${target}"/>`,
  )
  return `<Relationships xmlns="${PACKAGE}/relationships">${items.join('')}</Relationships>`
}
