// The workbook inside a new chart. Mostly it has one sheet, with the categories in column A and a column for each series.

import { ZipArchive } from '../../files/zip'
import { CONTENT_TYPES_PATH, R_NS, SHEET_NS, XML_DECLARATION, contentTypesXml, relationshipsXml } from '../../office-graphics/package'
import { editChild, element } from '../../office-graphics/markup'
import { escapeXmlText } from '../../office-graphics/xml'
import { readChartCells } from '../edit'
import { PARTS_ORDER, chartSettings, columnLetters, numberOf } from '../parts'

export interface WorkbookData {
  /** Numbers say where the points of a scatter chart stand. */
  categories: readonly (string | number)[]
  series: readonly { name?: string; values: readonly (number | null)[] }[]
}

interface WorkbookCell {
  row: number
  column: number
  value: string | number | null
}

const SHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
/** Names of sheets in other workbooks, or ones that no sheet can have. */
const NO_SHEET = /[[\]*?:/\\]|^$/

/** Not packed: the package that it becomes a part of does that. */
export function buildChartWorkbook({ categories, series }: WorkbookData): Uint8Array {
  // The texts enter the table in reading order: the empty corner, the names, then the categories.
  const names = ['', ...series.map(({ name = '' }) => name)]
  const rows = categories.map((category, index) => [category, ...series.map(({ values }) => values[index] ?? null)])
  const cells = [names, ...rows].flatMap((row, at) => row.map((value, column) => ({ row: at, column, value })))
  return workbookOf(new Map([['Sheet1', cells]]))
}

/** For a chart that comes from elsewhere: the cells that it names, where it names them. Nothing for one that names none. */
export function workbookOfChart(chartXml: string): Uint8Array | undefined {
  const sheets = new Map<string, WorkbookCell[]>()
  for (const { sheet, row, column, text, isNumber } of readChartCells(chartXml)) {
    if (NO_SHEET.test(sheet)) continue
    const cells = sheets.get(sheet) ?? []
    sheets.set(sheet, cells)
    cells.push({ row, column, value: isNumber ? numberOf(text) : text })
  }
  return sheets.size > 0 ? workbookOf(sheets) : undefined
}

/** `workbookId` is the relationship to the chart's workbook; without one it has none. */
export function withWorkbook(chartXml: string, workbookId: string | undefined): string {
  const data = workbookId && element('c:externalData', { 'xmlns:r': R_NS, 'r:id': workbookId }, chartSettings({ autoUpdate: 0 }))
  return editChild(chartXml, PARTS_ORDER, 'c:externalData', () => data)
}

function workbookOf(sheets: ReadonlyMap<string, readonly WorkbookCell[]>): Uint8Array {
  const strings = new SharedStrings()
  const paths = Array.from(sheets.keys(), (name, at) => ({ name, id: `rId${at + 1}`, path: `worksheets/sheet${at + 1}.xml` }))
  const contents = Array.from(sheets.values(), cells => sheetXml(cells, strings))
  const names = paths.map(({ name, id }, at) => element('sheet', { name, sheetId: at + 1, 'r:id': id }))
  const archive = new ZipArchive()
  for (const [path, xml] of Object.entries({
    [CONTENT_TYPES_PATH]: contentTypesXml({
      'xl/workbook.xml': `${SHEET_TYPE}.sheet.main+xml`,
      ...Object.fromEntries(paths.map(({ path: sheet }) => [`xl/${sheet}`, `${SHEET_TYPE}.worksheet+xml`])),
      'xl/sharedStrings.xml': `${SHEET_TYPE}.sharedStrings+xml`,
    }),
    '_rels/.rels': relationshipsXml([{ kind: 'officeDocument', target: 'xl/workbook.xml' }]),
    'xl/workbook.xml': `<workbook xmlns="${SHEET_NS}" xmlns:r="${R_NS}"><sheets>${names.join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationshipsXml([
      ...paths.map(({ path: target }) => ({ kind: 'worksheet', target })),
      { kind: 'sharedStrings', target: 'sharedStrings.xml' },
    ]),
    ...Object.fromEntries(paths.map(({ path: sheet }, at) => [`xl/${sheet}`, contents[at]!])),
    'xl/sharedStrings.xml': strings.toXml(),
  }))
    archive.set(path, `${XML_DECLARATION}\n${xml}`)
  return archive.writeStored()
}

/** Series may share cells. */
function sheetXml(cells: readonly WorkbookCell[], strings: SharedStrings): string {
  const rows = new Map<number, Map<number, WorkbookCell['value']>>()
  for (const { row, column, value } of cells.toSorted((one, other) => one.row - other.row || one.column - other.column)) {
    rows.set(row, (rows.get(row) ?? new Map<number, WorkbookCell['value']>()).set(column, value))
  }
  const written = Array.from(rows, ([row, values]) => {
    const inRow = Array.from(values, ([column, value]) =>
      value === null
        ? ''
        : typeof value === 'number'
          ? numberCell(column, row + 1, value)
          : textCell(column, row + 1, strings.indexOf(value)),
    )
    return `<row r="${row + 1}">${inRow.join('')}</row>`
  })
  return `<worksheet xmlns="${SHEET_NS}"><sheetData>${written.join('')}</sheetData></worksheet>`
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
