// New sheets, empty or copied from another. Their parts exist from the beginning of a save, so that its edits can reach them.

import { R_NS, SHEET_NS, XML_DECLARATION, type PackageEditor } from '../../../office-graphics/package'
import { indexAttr } from '../../../office-graphics/markup'
import { WORKBOOK_PATH } from '../workbook-parts'
import { copySheet } from './copied-sheet'
import { parseSheetElements } from './sheet-elements'
import type { AddedSheet, SheetPlan } from './sheet-plan'

const EMPTY_WORKSHEET = [
  `${XML_DECLARATION}\n<worksheet xmlns="${SHEET_NS}" xmlns:r="${R_NS}">`,
  '<dimension ref="A1"/><sheetViews><sheetView workbookViewId="0"/></sheetViews><sheetData/></worksheet>',
].join('')

/** Nobody else in the save may take these numbers. */
export async function allocateAddedSheets(editor: PackageEditor, additions: SheetPlan['additions']): Promise<AddedSheet[]> {
  if (additions.length === 0) return []
  const partNumbers = editor.paths().map(path => Number(/^xl\/worksheets\/sheet(\d{1,9})\.xml$/.exec(path)?.[1] ?? 0))
  const part = Math.max(0, ...partNumbers) + 1
  const sheets = parseSheetElements(await editor.readText(WORKBOOK_PATH))
  const sheetId = Math.max(0, ...sheets.map(({ xml }) => indexAttr(xml, 'sheetId') ?? 0)) + 1
  const relationship = (await editor.maxRelationshipId(WORKBOOK_PATH)) + 1
  return additions.map(({ name, sheetName = name }, at) => ({
    sheetName,
    name,
    path: `xl/worksheets/sheet${part + at}.xml`,
    sheetId: sheetId + at,
    relationshipId: `rId${relationship + at}`,
  }))
}

/** Copies are taken of sheets as they were saved, before any edit of this save. */
export async function seedAddedSheets(
  editor: PackageEditor,
  additions: SheetPlan['additions'],
  added: readonly AddedSheet[],
): Promise<void> {
  const stored = parseSheetElements(await editor.readText(WORKBOOK_PATH)).length
  for (const [at, sheet] of added.entries()) {
    const { sourceSheetName: source, tableNames = {} } = additions[at]!
    if (source === undefined) editor.add(sheet.path, EMPTY_WORKSHEET)
    else sheet.copies = await copySheet(editor, source, { ...sheet, tableNames, position: stored + at })
  }
}
