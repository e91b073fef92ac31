// The parts of a small workbook by their paths, for tests of what a save changes in them.

import { relationshipsXml, type RelationshipTexts } from './xlsx'

interface TestSheet {
  rows?: string
  /** After the rows. */
  after?: string
  rels?: string
}

/** Sheets get the parts sheet1.xml, sheet2.xml and so on, and the relationships rId1, rId2 and so on. */
export function testWorkbook(sheets: Record<string, TestSheet>, workbook = '', parts: Record<string, string> = {}): Record<string, string> {
  const names = Object.keys(sheets)
  const entries: Record<string, string> = {
    '[Content_Types].xml': `<Types>${names.map((_, at) => `<Override PartName="/xl/worksheets/sheet${at + 1}.xml"/>`).join('')}</Types>`,
    'xl/workbook.xml': `<workbook><bookViews><workbookView activeTab="0"/></bookViews><sheets>${names
      .map((name, at) => `<sheet name="${name.replaceAll('&', '&amp;')}" sheetId="${at + 1}" r:id="rId${at + 1}"/>`)
      .join('')}</sheets>${workbook}</workbook>`,
    'xl/_rels/workbook.xml.rels': relationshipsXml(
      ...names.map((_, at): RelationshipTexts => [`rId${at + 1}`, 'worksheet', `worksheets/sheet${at + 1}.xml`]),
    ),
  }
  Object.values(sheets).forEach(({ rows = '', after = '', rels }, at) => {
    entries[`xl/worksheets/sheet${at + 1}.xml`] = `<worksheet><sheetData>${rows}</sheetData>${after}</worksheet>`
    if (rels) entries[`xl/worksheets/_rels/sheet${at + 1}.xml.rels`] = rels
  })
  return { ...entries, ...parts }
}

/** A row with one formula. */
export function formulaRow(address: string, formula: string): string {
  return `<row r="${/\d+/.exec(address)![0]}"><c r="${address}"><f>${formula}</f></c></row>`
}
