// The workbook inside a new chart: one sheet with the categories in column A and a column for each series.

import { ZipArchive } from '../../files/zip'
import { CONTENT_TYPES_PATH, R_NS, SHEET_NS, XML_DECLARATION, contentTypesXml, relationshipsXml } from '../../office-graphics/package'
import { escapeXmlText } from '../../office-graphics/xml'
import { columnLetters } from '../parts'

export interface WorkbookData {
  /** Numbers say where the points of a scatter chart stand. */
  categories: readonly (string | number)[]
  series: readonly { name?: string; values: readonly (number | null)[] }[]
}

const SHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

const FIXED_PARTS = {
  [CONTENT_TYPES_PATH]: contentTypesXml({
    'xl/workbook.xml': `${SHEET_TYPE}.sheet.main+xml`,
    'xl/worksheets/sheet1.xml': `${SHEET_TYPE}.worksheet+xml`,
    'xl/sharedStrings.xml': `${SHEET_TYPE}.sharedStrings+xml`,
  }),
  '_rels/.rels': relationshipsXml([{ kind: 'officeDocument', target: 'xl/workbook.xml' }]),
  'xl/workbook.xml': `<workbook xmlns="${SHEET_NS}" xmlns:r="${R_NS}"><sheets><sheet name="Sheet1" sheetId="1" r:id="rId1"/></sheets></workbook>`,
  'xl/_rels/workbook.xml.rels': relationshipsXml([
    { kind: 'worksheet', target: 'worksheets/sheet1.xml' },
    { kind: 'sharedStrings', target: 'sharedStrings.xml' },
  ]),
}

/** Not packed: the package that it becomes a part of does that. */
export function buildChartWorkbook({ categories, series }: WorkbookData): Uint8Array {
  const strings = new SharedStrings()
  // The texts enter the table in reading order: the empty corner, the names, then the categories.
  const names = ['', ...series.map(({ name = '' }) => name)]
  const head = names.map((name, column) => textCell(column, 1, strings.indexOf(name))).join('')
  const rows = categories.map((category, index) => {
    const row = index + 2
    const label = typeof category === 'number' ? numberCell(0, row, category) : textCell(0, row, strings.indexOf(category))
    const numbers = series.map(({ values }, column) => {
      const value = values[index] ?? null
      return value === null ? '' : numberCell(column + 1, row, value)
    })
    return `<row r="${row}">${label}${numbers.join('')}</row>`
  })

  const archive = new ZipArchive()
  for (const [path, xml] of Object.entries({
    ...FIXED_PARTS,
    'xl/worksheets/sheet1.xml': `<worksheet xmlns="${SHEET_NS}"><sheetData><row r="1">${head}</row>${rows.join('')}</sheetData></worksheet>`,
    'xl/sharedStrings.xml': strings.toXml(),
  }))
    archive.set(path, `${XML_DECLARATION}\n${xml}`)
  return archive.writeStored()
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
    return `<sst xmlns="${SHEET_NS}" count="${items.length}" uniqueCount="${items.length}">${items.join('')}</sst>`
  }
}

function textCell(column: number, row: number, index: number): string {
  return `<c r="${columnLetters(column)}${row}" t="s"><v>${index}</v></c>`
}

function numberCell(column: number, row: number, value: number): string {
  return `<c r="${columnLetters(column)}${row}"><v>${value}</v></c>`
}
