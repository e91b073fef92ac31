// Workbooks for the checks: written cell by cell, and changed by the system's own engine.

import { escapeXmlAttr, escapeXmlText } from '../../main/office-graphics/xml'
import { ZipArchive } from '../../main/files/zip'
import { planCellEditsToXlsx, type WorkbookChanges } from '../../main/xlsx/package'

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONSHIPS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'
const CONTENT_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml'

/** A number, a text, "=" and a formula, or a whole `f` element. */
export type CellText = string | number

export interface SheetText {
  /** Row by row from the first cell. Undefined for no cell. */
  rows: readonly (readonly (CellText | undefined)[])[]
  /** Elements behind the rows. */
  after?: string
  /** Its first row holds the names of the columns. */
  table?: { name: string; ref: string; columns: readonly string[] }
}

export async function workbookOf(
  sheets: Readonly<Record<string, SheetText>>,
  names: Readonly<Record<string, string>>,
): Promise<Uint8Array> {
  const zip = new ZipArchive()
  const overrides = [override('workbook', 'sheet.main')]
  const relationships: string[] = []
  for (const [at, { rows, after = '', table }] of Object.values(sheets).entries()) {
    const number = at + 1
    overrides.push(override(`worksheets/sheet${number}`, 'worksheet'))
    relationships.push(relationship(number, 'worksheet', `worksheets/sheet${number}.xml`))
    const tableParts = table ? '<tableParts count="1"><tablePart r:id="rId1"/></tableParts>' : ''
    zip.set(
      `xl/worksheets/sheet${number}.xml`,
      `<worksheet xmlns="${MAIN}" xmlns:r="${RELATIONSHIPS}"><sheetData>${rows.map(rowText).join('')}</sheetData>${after}${tableParts}</worksheet>`,
    )
    if (!table) continue
    const columns = table.columns.map((name, column) => `<tableColumn id="${column + 1}" name="${name}"/>`)
    overrides.push(override(`tables/table${number}`, 'table'))
    zip.set(`xl/worksheets/_rels/sheet${number}.xml.rels`, relationshipsOf([relationship(1, 'table', `../tables/table${number}.xml`)]))
    zip.set(
      `xl/tables/table${number}.xml`,
      `<table xmlns="${MAIN}" id="${number}" name="${table.name}" displayName="${table.name}" ref="${table.ref}"><autoFilter ref="${table.ref}"/><tableColumns count="${columns.length}">${columns.join('')}</tableColumns></table>`,
    )
  }
  const places = Object.keys(sheets).map((name, at) => `<sheet name="${escapeXmlAttr(name)}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`)
  const defined = Object.entries(names).map(([name, formula]) => `<definedName name="${name}">${escapeXmlText(formula)}</definedName>`)
  zip.set(
    'xl/workbook.xml',
    `<workbook xmlns="${MAIN}" xmlns:r="${RELATIONSHIPS}"><sheets>${places.join('')}</sheets><definedNames>${defined.join('')}</definedNames></workbook>`,
  )
  zip.set('xl/_rels/workbook.xml.rels', relationshipsOf(relationships))
  zip.set('_rels/.rels', relationshipsOf([relationship(1, 'officeDocument', 'xl/workbook.xml')]))
  zip.set(
    '[Content_Types].xml',
    `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>${overrides.join('')}</Types>`,
  )
  return zip.write()
}

export async function changedWorkbook(bytes: Uint8Array, changes: WorkbookChanges): Promise<Uint8Array> {
  const zip = ZipArchive.open(bytes)
  const plan = await planCellEditsToXlsx(
    {
      paths: async () => zip.entries().map(({ path }) => path),
      has: async path => zip.has(path),
      readText: async path => (await zip.text(path))!,
    },
    changes,
  )
  for (const path of plan.removedEntries) zip.remove(path)
  for (const [path, text] of [...plan.replaced, ...plan.added]) zip.set(path, text)
  return zip.write()
}

function rowText(cells: readonly (CellText | undefined)[], row: number): string {
  const texts = cells.map((content, column) => (content === undefined ? '' : cellText(`${'ABCDEFGHIJ'[column]}${row + 1}`, content)))
  return `<row r="${row + 1}">${texts.join('')}</row>`
}

function cellText(address: string, content: CellText): string {
  if (typeof content === 'number') return `<c r="${address}"><v>${content}</v></c>`
  if (content.startsWith('<f')) return `<c r="${address}">${content}</c>`
  if (content.startsWith('=')) return `<c r="${address}"><f>${escapeXmlText(content.slice(1))}</f></c>`
  return `<c r="${address}" t="inlineStr"><is><t>${escapeXmlText(content)}</t></is></c>`
}

function relationship(id: number, kind: string, target: string): string {
  return `<Relationship Id="rId${id}" Type="${RELATIONSHIPS}/${kind}" Target="${target}"/>`
}

function relationshipsOf(relationships: readonly string[]): string {
  return `<Relationships xmlns="${PACKAGE}/relationships">${relationships.join('')}</Relationships>`
}

function override(path: string, type: string): string {
  return `<Override PartName="/xl/${path}.xml" ContentType="${CONTENT_TYPE}.${type}+xml"/>`
}
