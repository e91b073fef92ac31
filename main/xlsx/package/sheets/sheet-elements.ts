// What the workbook part says: the list of sheets with the way from a name to its part, and the year from which dates count.

import { parseRelationships, relationshipIdOf, resolveRelTarget } from '../../../office-graphics/package'
import { decodeXmlEntities } from '../../../office-graphics/xml'
import { ElementFinder, firstTag, flagAttr, rawAttr, readRoot } from '../../../office-graphics/markup'
import { WORKBOOK_PATH, WORKBOOK_RELS_PATH } from '../workbook-parts'

export interface SheetElement {
  xml: string
  name: string
  hidden: boolean
  relationshipId?: string
}

/** In the order of the tabs. */
export function parseSheetElements(workbookXml: string): SheetElement[] {
  const sheets = readRoot(workbookXml)?.children.find(child => child.name === 'sheets')
  if (!sheets) return []
  return Array.from(new ElementFinder(workbookXml).all('sheet', sheets.contentFrom, sheets.contentTo)).flatMap(
    ({ from, contentFrom, to }) => {
      const tag = workbookXml.slice(from, contentFrom)
      const name = rawAttr(tag, 'name')
      if (name === undefined) return []
      const hidden = ['hidden', 'veryHidden'].includes(rawAttr(tag, 'state') ?? '')
      return [{ xml: workbookXml.slice(from, to), name: decodeXmlEntities(name), hidden, relationshipId: relationshipIdOf(tag) }]
    },
  )
}

/** Day 0 is 1 January 1904 then. */
export function countsFrom1904(workbookXml: string): boolean {
  return flagAttr(firstTag(workbookXml, 'workbookPr'), 'date1904')
}

export async function resolveWorksheetPath(reader: { readText(name: string): Promise<string> }, sheetName: string): Promise<string> {
  const sheet = parseSheetElements(await reader.readText(WORKBOOK_PATH)).find(({ name }) => name === sheetName)
  if (sheet?.relationshipId === undefined) throw new Error(`Sheet "${sheetName}" was not found in workbook.xml.`)
  const relationships = parseRelationships(await reader.readText(WORKBOOK_RELS_PATH))
  const relationship = relationships.find(({ id }) => id === sheet.relationshipId)
  if (!relationship?.target) throw new Error(`Relationship ${sheet.relationshipId} was not found.`)
  // Some programs count from the package's root without saying so.
  return resolveRelTarget(WORKBOOK_PATH, relationship.target.replace(/^xl\//, ''))
}
