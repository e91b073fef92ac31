// Workbooks for the checks: written cell by cell, and changed by the system's own engine.

import { escapeXmlText } from '../../main/office-graphics/xml'
import { ZipArchive } from '../../main/files/zip'
import { SHEET_NS, applyPlan, archiveSource } from '../../main/office-graphics/package'
import { WORKBOOK_FEATURES } from '../../main/xlsx/features'
import { planCellEditsToXlsx, type WorkbookChanges } from '../../main/xlsx/package'
import { buildXlsx, relationshipsXml } from '../../test/fakes/xlsx'

/** A number, a text, "=" and a formula, or a whole `f` element. */
export type CellText = string | number

export interface SheetText {
  /** Row by row from the first cell. Undefined for no cell. */
  rows: readonly (readonly (CellText | undefined)[])[]
  /** Elements behind the rows. */
  after?: string
  /** The table's first row holds the names of the columns. */
  table?: { name: string; ref: string; columns: readonly string[] }
}

export function workbookOf(sheets: Readonly<Record<string, SheetText>>, names: Readonly<Record<string, string>>): Promise<Uint8Array> {
  const parts: Record<string, string> = {}
  const contents = Object.entries(sheets).map(([name, { rows, after = '', table }], at) => {
    const data = `<sheetData>${rows.map(rowText).join('')}</sheetData>${after}`
    if (!table) return [name, data]
    const columns = table.columns.map((column, index) => `<tableColumn id="${index + 1}" name="${column}"/>`)
    parts[`xl/worksheets/_rels/sheet${at + 1}.xml.rels`] = relationshipsXml(['t', 'table', `../tables/table${at + 1}.xml`])
    parts[`xl/tables/table${at + 1}.xml`] =
      `<table xmlns="${SHEET_NS}" id="${at + 1}" name="${table.name}" displayName="${table.name}" ref="${table.ref}">` +
      `<autoFilter ref="${table.ref}"/><tableColumns count="${columns.length}">${columns.join('')}</tableColumns></table>`
    return [name, `${data}<tableParts count="1"><tablePart r:id="t"/></tableParts>`]
  })
  const defined = Object.entries(names).map(([name, formula]) => `<definedName name="${name}">${escapeXmlText(formula)}</definedName>`)
  const workbook = defined.length > 0 ? `<definedNames>${defined.join('')}</definedNames>` : ''
  return buildXlsx({ sheets: Object.fromEntries(contents) as Record<string, string>, workbook, parts })
}

export async function changedWorkbook(bytes: Uint8Array, changes: WorkbookChanges): Promise<Uint8Array> {
  const zip = ZipArchive.open(bytes)
  applyPlan(zip, await planCellEditsToXlsx(archiveSource(zip), changes, WORKBOOK_FEATURES))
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
